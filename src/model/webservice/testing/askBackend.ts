import { startTestBackend } from './startTestBackend';

/** Lets the back-end answer the only request of the call. Returns the result of the call, and the request. */
export async function askBackend<T>(call: () => Promise<T>, operation?: string, answer: object = {}) {
  const backend = await startTestBackend();
  if (operation) backend.prepare(operation, { answer });
  const result = await call();
  const [{ operation: asked, parameters }] = backend.requests;
  const { RequestBasisData, ...body } = parameters;
  return { result, asked, body };
}
