import { startTestBackend } from './startTestBackend';

/** Has the back-end answer the one request that the call makes, and gives that, too. */
export async function askBackend<T>(call: () => Promise<T>, operation?: string, answer: object = {}) {
  const backend = await startTestBackend();
  if (operation) backend.prepare(operation, { answer });
  const result = await call();
  const [{ operation: asked, parameters }] = backend.requests;
  const { RequestBasisData, ...body } = parameters;
  return { result, asked, body };
}
