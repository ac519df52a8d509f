/*
 * Decides whether a finished HTTP request has brought a usable answer. The checks go from the
 * outside inwards: transfer and HTTP status, media type, JSON, required members, and at last the
 * status that the back-end reports. Each step relies on the one before it, and a failure becomes a
 * WebServiceError that carries the description and parameters of the request.
 */
import { type RequestDescription, WebServiceError } from '../../core/errors';
import type { RequestOptions, ServerAnswer } from './client';
import type { HttpAnswer } from './transport';

/**
 * An answer in JSON may arrive as bytes too. A null response becomes an empty text.
 */
const toText = (response: HttpAnswer['response']): string =>
  response instanceof ArrayBuffer ? new TextDecoder().decode(response) : (response ?? '');

/** Returns the back-end's answer, or the bytes of a download. Throws a `WebServiceError` if the request has failed. */
export function readAnswer(
  answer: HttpAnswer,
  description: RequestDescription,
  params: object,
  options: RequestOptions,
): ServerAnswer | ArrayBuffer {
  const { outcome, readyState, status, statusText, contentType, response } = answer;
  const isSuccess = status >= 200 && status < 300;
  // An outcome other than "done" names the error itself. A completed request with status 404 gets
  // the type "status".
  if (outcome !== 'done' || !isSuccess)
    throw WebServiceError.createAjaxError(description, params, {
      type: outcome === 'done' ? 'status' : outcome,
      readyState,
      status,
      statusText,
      response: toText(response),
    });
  // Parameters are cut off, so "Application/JSON; charset=utf-8" becomes "application/json".
  const mediaType = contentType?.split(';')[0].trim().toLowerCase();
  // Bytes that are declared as JSON are no download but an answer, which may report an error, so
  // they are parsed below.
  if (response instanceof ArrayBuffer && mediaType !== 'application/json') return response;

  const fail = (error: unknown, text: string): never => {
    throw WebServiceError.createResponseError(description, params, {
      error,
      status,
      statusText,
      response: text,
    });
  };
  const text = toText(response);
  const parsed = parse(text, fail);
  // The text "null" is valid JSON, so the parsed value itself may be null.
  if (!parsed?.ResponseData) return fail("'ResponseData' missing in result", JSON.stringify(parsed));
  if (!parsed.ResponseData.StatusName) return fail("'StatusName' missing in result", text);
  checkStatus(parsed, description, params, options);
  return parsed;
}

function parse(text: string, fail: (error: unknown, text: string) => never): ServerAnswer | null {
  try {
    return JSON.parse(text);
  } catch (error) {
    return fail((error as Error).message, text);
  }
}

function checkStatus(
  { ResponseData }: ServerAnswer,
  description: RequestDescription,
  params: object,
  { challengeRequest }: RequestOptions,
): void {
  const { StatusName, StatusMsg, ServerData, AuthenticationError } = ResponseData;
  const isRefused = StatusName === 'AuthentificationError';
  // With challengeRequest, a refusal is passed on as an answer instead of being thrown.
  if (StatusName === 'OK' || (isRefused && challengeRequest)) return;
  const info = { statusName: StatusName, statusMessage: StatusMsg, serverData: ServerData };
  if (isRefused)
    throw WebServiceError.createAuthenticationError(description, params, {
      ...info,
      type: AuthenticationError,
    });
  throw WebServiceError.createServiceError(description, params, info);
}
