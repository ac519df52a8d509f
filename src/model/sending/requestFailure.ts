import { PlatformError, SQLError, WebServiceError } from '../../core/errors';
import { api } from '../webservice/api';

/** HTTP statuses that come from a proxy or concern the whole device. Any other request would get the same status. */
const GENERAL_ERROR_STATUSES = [401, 403, 408, 429, 502, 503, 504];

/** Whether any other request would fail as well, because the back-end is out of reach or rejects the device. */
export function failsForAll(error: unknown): boolean {
  if (!(error instanceof WebServiceError)) return false;
  const { request, info } = error;
  // Before a request, the device or the user may have to authenticate with another request of this service. If that
  // fails, any other request would fail as well.
  if (error.isLockedError() || request.serviceName === api.Auth.Heartbeat.serviceName) return true;
  if (!error.isAjaxError()) return false;
  return info.type !== 'status' || !info.status || GENERAL_ERROR_STATUSES.includes(info.status);
}

/** Whether the device itself has failed, for example because its storage is full. The back-end has refused nothing. */
export const failsOnDevice = (error: unknown): boolean =>
  error instanceof PlatformError || error instanceof SQLError;

/** Whether the back-end has received the same request before, and has not finished it. */
export const isInProgress = (error: unknown): boolean =>
  error instanceof WebServiceError && error.info.statusName === 'UniqueRequestInProgress';

/** Whether the back-end has answered that it does not accept the request. */
export const isRefusal = (error: unknown): error is WebServiceError =>
  error instanceof WebServiceError && error.isServiceError() && !isInProgress(error);

/** Whether the back-end has refused the request for good. After an internal error, it may accept it a moment later. */
export const isFinalRefusal = (error: unknown): boolean =>
  isRefusal(error) && error.info.statusName !== 'InternalError';

/**
 * Whether the back-end may have processed a failed request: it is still working on it, or its answer was unreadable or
 * incomplete. If the request were sent again with another id, the back-end could process it twice.
 *
 * @param wasSent whether the request was sent. An error other than a `WebServiceError` then comes from reading the
 * answer
 */
export const mayBeProcessed = (error: unknown, wasSent: boolean): boolean =>
  error instanceof WebServiceError ? error.isResponseError() || isInProgress(error) : wasSent;

/** Whether a server has failed, so that nobody knows if the back-end has processed the request. */
export const isOutcomeOpen = (error: unknown): boolean =>
  error instanceof WebServiceError && error.isAjaxError() && error.info.status! >= 500;
