import { mox } from '../../src/contracts/mox';
import { START_TIMEOUT } from '../../src/device/sqlite/timeouts';
import type { CallDatabase } from '../sqlite/operations';
import { findCachedAnswer, type StartupCache } from '../sqlite/startupCache';
import type { CallFailure } from '../sqlite/workerMessages';

/** Milliseconds after which a failed download of the database engine is repeated. */
const PAUSE = 5000;

/**
 * Answers the queries of a start with the stored answers of the last run, so that the first page does not wait for the
 * database engine. The first query without a stored answer has to wait, as well as all later calls: the database first
 * runs the earlier queries, too, and must return the same answers to them.
 *
 * @param getKept returns the stored answers
 * @param reloadPage reloads the page, because the database has changed or cannot be opened
 * @param reloadEngine loads the database engine again. The page stays, with everything that the driver has entered
 */
export function answerFromCache(
  callNow: CallDatabase,
  getKept: () => StartupCache | undefined,
  reloadPage: () => void,
  reloadEngine: () => void,
): CallDatabase {
  const early: { call: Parameters<CallDatabase>; text: string }[] = [];
  let confirmed: Promise<unknown> | undefined;
  let hasEnded = false;

  const findStoredAnswer = ([plugin, operation, args]: Parameters<CallDatabase>) => {
    const kept = getKept();
    if (plugin !== 'SQLite' || !kept || args?.name !== kept.name) return undefined;
    if (operation === 'open') return {};
    return operation === 'execute' ? findCachedAnswer(kept, args) : undefined;
  };

  async function areAnswersRight(): Promise<boolean> {
    const comparing = early.map(async ({ call, text }) => {
      const answer = await callNow(...call);
      return call[1] === 'open' || JSON.stringify(answer) === text;
    });
    try {
      return (await Promise.all(comparing)).every(Boolean);
    } catch (error) {
      if (!(error as CallFailure).isMissing) return false;
      await new Promise((resolve) => setTimeout(resolve, PAUSE));
      reloadEngine();
      return areAnswersRight();
    }
  }

  /**
   * Shows a notice if the database engine takes too long. Returns a function that removes the notice, or prevents it if
   * it is not shown yet.
   */
  function showNoticeIfLate(): () => void {
    let hide: (() => void) | undefined;
    const timer = setTimeout(() => {
      hide = mox.showSlowStart?.(() => {
        reloadEngine();
        hide = showNoticeIfLate();
      });
    }, START_TIMEOUT);
    return () => {
      clearTimeout(timer);
      hide?.();
    };
  }

  async function confirm(): Promise<void> {
    const endWaiting = showNoticeIfLate();
    const canStay = await areAnswersRight();
    endWaiting();
    if (canStay) return;
    reloadPage();
    await new Promise(() => undefined);
  }

  return async (...call) => {
    const answer = confirmed ? undefined : findStoredAnswer(call);
    if (answer) {
      // Stored as text, because the app may change the answer that it gets.
      early.push({ call, text: JSON.stringify(answer) });
      return answer;
    }
    confirmed ??= confirm();
    await confirmed;
    if (mox.hasStarted && !hasEnded) {
      hasEnded = true;
      callNow('SQLite', 'endStart').catch(() => undefined);
    }
    return callNow(...call);
  };
}
