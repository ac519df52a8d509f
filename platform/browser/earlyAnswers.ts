import { mox } from '../../src/contracts/mox';
import { findAnswer, type KeptAnswers } from '../sqlite/keptAnswers';
import type { CallDatabase } from '../sqlite/operations';

/**
 * Answers what a start reads from what the last run has kept, until something else is asked. Then the database hears those
 * questions too, and nothing else before its answers are the same.
 *
 * @param startAnew ends the page: its start rests on a database that is another one now or cannot be opened
 */
export function answerEarly(
  callNow: CallDatabase,
  getKept: () => KeptAnswers | undefined,
  startAnew: () => void,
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

  async function confirm(): Promise<void> {
    const isRight = await Promise.all(
      early.map(async ({ call, text }) => {
        const answer = await callNow(...call);
        return call[1] === 'open' || JSON.stringify(answer) === text;
      }),
    ).catch(() => [false]);
    if (isRight.every(Boolean)) return;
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
