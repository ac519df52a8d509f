import { mox } from '../../src/contracts/mox';
import { LONGEST_START } from '../../src/device/sqlite/patience';
import { findAnswer, type KeptAnswers } from '../sqlite/keptAnswers';
import type { CallDatabase } from '../sqlite/operations';
import type { CallFailure } from '../sqlite/workerMessages';

/** Milliseconds after which a failed download of the database engine is repeated. */
const PAUSE = 5000;

/**
 * Answers the queries of a start with the stored answers of the last run, before the database engine is loaded. At the
 * first other call, the same queries are sent to the database. All further calls wait until it has returned the same
 * answers.
 *
 * @param getKept returns the stored answers
 * @param startAnew reloads the page, because the database has changed or cannot be opened
 * @param loadAnew loads the database engine again. The page stays, with everything that the driver has entered
 */
export function answerEarly(
  callNow: CallDatabase,
  getKept: () => KeptAnswers | undefined,
  startAnew: () => void,
  loadAnew: () => void,
): CallDatabase {
  const early: { call: Parameters<CallDatabase>; text: string }[] = [];
  let confirmed: Promise<unknown> | undefined;
  let hasEnded = false;

  const findEarly = ([plugin, operation, args]: Parameters<CallDatabase>) => {
    const kept = getKept();
    if (plugin !== 'SQLite' || !kept || args?.name !== kept.name) return undefined;
    if (operation === 'open') return {};
    return operation === 'execute' ? findAnswer(kept, args) : undefined;
  };

  async function isRight(): Promise<boolean> {
    const comparing = early.map(async ({ call, text }) => {
      const answer = await callNow(...call);
      return call[1] === 'open' || JSON.stringify(answer) === text;
    });
    try {
      return (await Promise.all(comparing)).every(Boolean);
    } catch (error) {
      if (!(error as CallFailure).isMissing) return false;
      await new Promise((resolve) => setTimeout(resolve, PAUSE));
      loadAnew();
      return isRight();
    }
  }

  /** Shows a notice if the database engine takes too long. Returns a function that ends this. */
  function tellWhenLate(): () => void {
    let hide: (() => void) | undefined;
    const timer = setTimeout(() => {
      hide = mox.showSlowStart?.(() => {
        loadAnew();
        hide = tellWhenLate();
      });
    }, LONGEST_START);
    return () => {
      clearTimeout(timer);
      hide?.();
    };
  }

  async function confirm(): Promise<void> {
    const endWaiting = tellWhenLate();
    const canStay = await isRight();
    endWaiting();
    if (canStay) return;
    startAnew();
    await new Promise(() => undefined);
  }

  return async (...call) => {
    const answer = confirmed ? undefined : findEarly(call);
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
