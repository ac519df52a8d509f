/** Runs the databases of the page, away from its script thread. The browser compiles the engine while it loads the rest. */
import engineFile from '@sqlite.org/sqlite-wasm/sqlite3.wasm?url';
import type { Answer, Question } from './workerMessages';

const page = globalThis as unknown as Worker & { name: string };

const engine = WebAssembly.compileStreaming(fetch(engineFile));
// Whoever asks for a database hears of the failure.
engine.catch(() => undefined);
const callDatabase = import('./privateDatabases').then(({ openPrivateDatabases }) =>
  openPrivateDatabases(engine, page.name),
);

page.onmessage = ({ data: { id, call } }: MessageEvent<Question>) => {
  const answer = (message: Answer) => {
    const { result } = message;
    page.postMessage(message, result instanceof Uint8Array ? [result.buffer] : []);
  };
  callDatabase
    .then((callNow) => callNow(...call))
    .then(
      (result) => answer({ id, result }),
      ({ message }) => answer({ id, error: { message } }),
    );
};
