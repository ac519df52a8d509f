import { startTestBackend } from './startTestBackend';

/**
 * Calls a function that sends exactly one request, which a test back-end answers. Returns the result of the function,
 * and the request.
 */
export async function askBackend<T>(call: () => Promise<T>, operation?: string, answer: object = {}) {
  const backend = await startTestBackend();
  if (operation) backend.prepare(operation, { answer });
  const result = await call();
  const [{ operation: asked, parameters }] = backend.requests;
  const { RequestBasisData, ...body } = parameters;
  return { result, asked, body };
}
