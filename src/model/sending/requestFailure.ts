import { PlatformError, SQLError, WebServiceError } from '../../core/errors';
import { api } from '../webservice/api';

/** Said by whatever stands before the back-end, or of the device: any other request would hear the same. */
const SAID_TO_ALL = [401, 403, 408, 429, 502, 503, 504];

/** The back-end is out of reach, or lets nobody in. Any other request would fail as well, and none is to blame. */
export function failsForAll(error: unknown): boolean {
  if (!(error instanceof WebServiceError)) return false;
  const { request, info } = error;
  // A request that did not come to its turn fails with the attempt to prove who is asking.
  if (error.isLockedError() || request.serviceName === api.Auth.Heartbeat.serviceName) return true;
  if (!error.isAjaxError()) return false;
  return info.type !== 'status' || !info.status || SAID_TO_ALL.includes(info.status);
}

/** A full storage or a plugin that fails says nothing of what the back-end thinks. */
export const failsOnDevice = (error: unknown): boolean =>
  error instanceof PlatformError || error instanceof SQLError;

/** The back-end has received the same request before, and has not finished it. */
export const isInProgress = (error: unknown): boolean =>
  error instanceof WebServiceError && error.info.statusName === 'UniqueRequestInProgress';

/** The back-end has answered that it does not do what was asked. */
export const isDenied = (error: unknown): error is WebServiceError =>
  error instanceof WebServiceError && error.isServiceError() && !isInProgress(error);

/** The same, and it would do so again. One that fails inside may do it a moment later. */
export const isRefusal = (error: unknown): boolean =>
  isDenied(error) && error.info.statusName !== 'InternalError';

/**
 * Nobody knows whether the back-end has done what was asked: its answer could not be read, or lacked what was needed of it.
 * Under another id it would be done twice.
 *
 * @param wasSent what else failed did so after the answer
 */
export const mayBeDone = (error: unknown, wasSent: boolean): boolean =>
  error instanceof WebServiceError ? error.isResponseError() || isInProgress(error) : wasSent;

/** A server has failed at the request, and nobody knows whether the back-end had done it by then. */
export const isOutcomeOpen = (error: unknown): boolean =>
  error instanceof WebServiceError && error.isAjaxError() && error.info.status! >= 500;
