/*
 * Performs a request with `fetch` and turns whatever happens into an `HttpAnswer`, so a failure
 * becomes an outcome and not a rejection.
 */
import type { HttpAnswer, Transport } from '../transport';

/** Sends the app's requests in tests without a browser. */
export const sendFromNode: Transport = async ({
  method,
  url,
  headers,
  body,
  timeout,
  responseType,
  progress,
}) => {
  const answer: HttpAnswer = { outcome: 'done', readyState: 1, status: 0, statusText: '', response: null };
  try {
    // The signal stays in force while the body is read, so `timeout` covers the whole request.
    const response = await fetch(url, { method, headers, body, signal: AbortSignal.timeout(timeout) });
    progress?.sent(body?.length ?? 0);
    progress?.allSent();
    const bytes = await response.arrayBuffer();
    progress?.received(bytes.byteLength);
    progress?.allReceived();
    return {
      ...answer,
      readyState: 4,
      status: response.status,
      statusText: response.statusText,
      contentType: response.headers.get('content-type'),
      response: responseType === 'text' ? new TextDecoder().decode(bytes) : bytes,
    };
  } catch (error) {
    // `AbortSignal.timeout` rejects with an error of this name; anything else counts as "error".
    const isLate = (error as Error).name === 'TimeoutError';
    return { ...answer, outcome: isLate ? 'timeout' : 'error' };
  }
};
