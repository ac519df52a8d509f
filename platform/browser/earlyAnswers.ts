import { mox } from '../../src/contracts/mox';
import { LONGEST_START } from '../../src/device/sqlite/patience';
import { findAnswer, type KeptAnswers } from '../sqlite/keptAnswers';
import type { CallDatabase } from '../sqlite/operations';
import type { CallFailure } from '../sqlite/workerMessages';

/** In milliseconds, before the engine is asked for again, when the network has refused it. */
const PAUSE = 5000;

/**
 * Answers what a start reads from what the last run has kept, until something else is asked. Then the database hears those
 * questions too, and nothing else before its answers are the same.
 *
 * @param startAnew ends the page: its start rests on a database that is another one now or cannot be opened
 * @param loadAnew asks the network once more for the engine. What the driver types meanwhile stays on his page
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

  /** Gives what ends it. */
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
      // The app may change what it gets.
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
