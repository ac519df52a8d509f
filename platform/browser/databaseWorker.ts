import { mox } from '../../src/contracts/mox';
import { PromiseHolder } from '../../src/core/promiseHolder';
import type { ArgumentRecord } from '../bridge';
import type { KeptAnswers } from '../sqlite/keptAnswers';
import type { CallDatabase } from '../sqlite/operations';
import type { Answer, CallFailure, Offer, Question } from '../sqlite/workerMessages';
import { answerEarly } from './earlyAnswers';

/**
 * This page may have begun anew because of what the last run has kept. Where the storage cannot be written any more, that
 * is still there, and the next page would do the same.
 */
const wasLoadedAgain = performance.navigation.type === performance.navigation.TYPE_RELOAD;

function startWorker(): CallDatabase {
  const waiting = new Map<number, { call: Question['call']; holder: PromiseHolder<ArgumentRecord> }>();
  let calls = 0;
  let broken: CallFailure | undefined;
  let kept: KeptAnswers | undefined;

  const onMessage = ({ data }: MessageEvent<Answer | Offer>) => {
    if ('kept' in data) {
      kept = data.kept;
      return;
    }
    const { id, result, error } = data;
    const { holder } = waiting.get(id) ?? {};
    waiting.delete(id);
    if (error) holder?.reject(error);
    else holder?.resolve(result);
  };
  // The worker answers its own failures; this one never came to life.
  const onError = ({ message }: ErrorEvent) => {
    broken = { message: message || 'The database could not be started', isMissing: true };
    for (const { holder } of waiting.values()) holder.reject(broken);
    waiting.clear();
  };
  const follow = (followed: Worker) => Object.assign(followed, { onmessage: onMessage, onerror: onError });

  let worker = follow(
    mox.databaseWorker ?? new Worker(new URL('../sqlite/worker.ts', import.meta.url), { type: 'module' }),
  );
  const { failure, early } = mox.databaseWorker ?? {};
  if (failure) onError(failure);
  if (early) onMessage(early);

  const callWorker: CallDatabase = (...call) => {
    if (broken) return Promise.reject(broken);
    const holder = new PromiseHolder<ArgumentRecord>();
    const id = calls++;
    waiting.set(id, { call, holder });
    worker.postMessage({ id, call } satisfies Question);
    return holder.promise;
  };

  /** For a worker that waits for its engine: another one asks for it again, and answers what waits. */
  const loadAnew = () => {
    worker.terminate();
    broken = undefined;
    worker = follow(new Worker('browser/worker.js', { type: 'module', name: 'app' }));
    mox.databaseWorker = worker;
    for (const [id, { call }] of waiting) worker.postMessage({ id, call } satisfies Question);
  };
  return answerEarly(
    callWorker,
    () => (wasLoadedAgain ? undefined : kept),
    () => location.reload(),
    loadAnew,
  );
}

/** One worker serves the whole page. The start page has started it; other pages do so here. */
export const callDatabaseWorker: CallDatabase = startWorker();
