import { mox } from '../../src/contracts/mox';
import { PromiseHolder } from '../../src/core/promiseHolder';
import type { ArgumentRecord } from '../bridge';
import type { KeptAnswers } from '../sqlite/keptAnswers';
import type { CallDatabase } from '../sqlite/operations';
import type { Answer, Offer, Question } from '../sqlite/workerMessages';
import { answerEarly } from './earlyAnswers';

/**
 * This page may have begun anew because of what the last run has kept. Where the storage cannot be written any more, that
 * is still there, and the next page would do the same.
 */
const wasLoadedAgain = performance.navigation.type === performance.navigation.TYPE_RELOAD;

function startWorker(): CallDatabase {
  const waiting = new Map<number, PromiseHolder<ArgumentRecord>>();
  let calls = 0;
  let broken: { message: string } | undefined;
  let kept: KeptAnswers | undefined;

  const worker =
    mox.databaseWorker ?? new Worker(new URL('../sqlite/worker.ts', import.meta.url), { type: 'module' });
  worker.onmessage = ({ data }: MessageEvent<Answer | Offer>) => {
    if ('kept' in data) {
      kept = data.kept;
      return;
    }
    const { id, result, error } = data;
    const holder = waiting.get(id);
    waiting.delete(id);
    if (error) holder?.reject(error);
    else holder?.resolve(result);
  };
  // The worker answers its own failures; this one never came to life.
  worker.onerror = ({ message }) => {
    broken = { message: message || 'The database could not be started' };
    for (const holder of waiting.values()) holder.reject(broken);
    waiting.clear();
  };
  const { failure, early } = mox.databaseWorker ?? {};
  if (failure) worker.onerror(failure);
  if (early) worker.onmessage(early);

  const callWorker: CallDatabase = (...call) => {
    if (broken) return Promise.reject(broken);
    const holder = new PromiseHolder<ArgumentRecord>();
    const id = calls++;
    waiting.set(id, holder);
    worker.postMessage({ id, call } satisfies Question);
    return holder.promise;
  };
  return answerEarly(
    callWorker,
    () => (wasLoadedAgain ? undefined : kept),
    () => location.reload(),
  );
}

/** One worker serves the whole page. The start page has started it; other pages do so here. */
export const callDatabaseWorker: CallDatabase = startWorker();
