/** Runs the databases of the page, away from its script thread. */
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

/** Missing in a preview, whose databases end with its page. */
const answerFile = page.name === 'preview' ? undefined : openAnswerFile();
// Whoever asks for a database hears of the failure.
answerFile?.catch(() => undefined);

let databases: Promise<CallDatabase> | undefined;
let isLoaded = false;

/** The browser compiles the engine while it loads the rest. */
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
 * A start that finds all its answers here has its first page a quarter sooner when the engine does not work beside it. It
 * opens with the next question.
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
        // The next start asks the database itself.
        if (isLoaded) (await answerFile?.catch(() => undefined))?.forget();
        answer({ id, error: isLoaded ? { message } : { message, isMissing: true } });
      },
    );
};
