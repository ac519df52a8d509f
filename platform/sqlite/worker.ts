/** Runs the databases in a worker, so that they do not block the page. */
import engineFile from '@sqlite.org/sqlite-wasm/sqlite3.wasm?url';
import { AnswerFile } from './answerFile';
import { takeLock } from './exclusiveUse';
import type { CallDatabase } from './operations';
import type { Answer, Offer, Question } from './workerMessages';

const page = globalThis as unknown as Worker & { name: string };

async function openAnswerFile(): Promise<AnswerFile> {
  await takeLock();
  return AnswerFile.open();
}

/** The stored answers. Undefined in a preview, whose databases are only in memory. */
const answerFile = page.name === 'preview' ? undefined : openAnswerFile();
// The app gets the error when it calls a database.
answerFile?.catch(() => undefined);

let databases: Promise<CallDatabase> | undefined;
let isLoaded = false;

/**
 * Loads the database engine and opens the databases. The browser compiles the engine while it loads the other scripts.
 */
function openDatabases(): Promise<CallDatabase> {
  if (databases) return databases;
  const engine = WebAssembly.compileStreaming(fetch(engineFile));
  databases = import('./privateDatabases').then(({ openPrivateDatabases, openPreviewDatabases }) =>
    answerFile ? openPrivateDatabases(engine, answerFile, page.name) : openPreviewDatabases(engine),
  );
  Promise.all([engine, databases]).then(
    () => {
      isLoaded = true;
    },
    () => undefined,
  );
  return databases;
}

/**
 * Sends the stored answers of the last run to the page. If they are complete, the engine is only loaded at the next
 * call, because the first page would otherwise take a third longer.
 */
async function offerAnswers(): Promise<void> {
  const { kept } = (await answerFile) ?? {};
  if (kept) page.postMessage({ kept } satisfies Offer);
  if (!kept?.isComplete) openDatabases();
}

if (page.name === 'app') offerAnswers().catch(openDatabases);
else openDatabases();

page.onmessage = ({ data: { id, call } }: MessageEvent<Question>) => {
  const answer = (message: Answer) => {
    const { result } = message;
    page.postMessage(message, result instanceof Uint8Array ? [result.buffer] : []);
  };
  openDatabases()
    .then((callNow) => callNow(...call))
    .then(
      (result) => answer({ id, result }),
      async ({ message }) => {
        // After an error, the next start reads the database itself.
        if (isLoaded) (await answerFile?.catch(() => undefined))?.forget();
        answer({ id, error: isLoaded ? { message } : { message, isMissing: true } });
      },
    );
};
