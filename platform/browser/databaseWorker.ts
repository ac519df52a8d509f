import { mox } from '../../src/contracts/mox';
import { PromiseHolder } from '../../src/core/promiseHolder';
import type { ArgumentRecord } from '../bridge';
import type { CallDatabase } from '../sqlite/operations';
import type { StartupCache } from '../sqlite/startupCache';
import type { CacheMessage, CallFailure, WorkerAnswer, WorkerCall } from '../sqlite/workerMessages';
import { answerFromCache } from './answerFromCache';

/**
 * Whether this page was reloaded. A reloaded page does not use the stored answers of the last run, because a wrong
 * answer can be the reason for the reload. If the storage cannot be written, the wrong answer is still there, and the
 * page would be reloaded again and again.
 */
const wasLoadedAgain = performance.navigation.type === performance.navigation.TYPE_RELOAD;

function startWorker(): CallDatabase {
  const waiting = new Map<number, { call: WorkerCall['call']; holder: PromiseHolder<ArgumentRecord> }>();
  let calls = 0;
  let broken: CallFailure | undefined;
  let kept: StartupCache | undefined;

  const onMessage = ({ data }: MessageEvent<WorkerAnswer | CacheMessage>) => {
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
  // Called if the worker could not be started. All other errors come as answers.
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
    worker.postMessage({ id, call } satisfies WorkerCall);
    return holder.promise;
  };

  /**
   * Replaces a worker that still waits for the database engine. The new one loads the engine again and gets all open
   * calls.
   */
  const reloadEngine = () => {
    worker.terminate();
    broken = undefined;
    worker = follow(new Worker('browser/worker.js', { type: 'module', name: 'app' }));
    mox.databaseWorker = worker;
    for (const [id, { call }] of waiting) worker.postMessage({ id, call } satisfies WorkerCall);
  };
  return answerFromCache(
    callWorker,
    () => (wasLoadedAgain ? undefined : kept),
    () => location.reload(),
    reloadEngine,
  );
}

/**
 * Calls the databases. There is one worker for the whole page. The start page has already started it; on other pages,
 * it is started here.
 */
export const callDatabaseWorker: CallDatabase = startWorker();
