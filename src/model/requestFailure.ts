import { WebServiceError } from '../core/errors';
import { api } from './webservice/api';
import { IncompleteAnswerError } from './webservice/task/wsqTask';

/** The back-end has read the request and says that it will never take it. */
const REFUSING = [400, 413, 415, 422];
/** Said of a request that will never be taken, and by a back-end that is ill. */
const AMBIGUOUS = [404, 409, 500];

const hasStatus = (error: unknown, statuses: number[]): boolean =>
  error instanceof WebServiceError && error.isAjaxError() && statuses.includes(error.info.status ?? 0);

/** The back-end does not take this request. While it still works on the same one, it has not refused it. */
export const isRefusal = (error: unknown): boolean =>
  error instanceof IncompleteAnswerError ||
  hasStatus(error, REFUSING) ||
  (error instanceof WebServiceError &&
    error.isServiceError() &&
    error.info.statusName !== 'UniqueRequestInProgress');

/**
 * Whether this is a refusal depends on how the back-end answers others: when it works and accepts the device, the
 * request itself is to blame. A `TypeError` comes from stored or received data that lacks what the task reads.
 */
export const isDoubtful = (error: unknown): boolean =>
  error instanceof TypeError ||
  hasStatus(error, AMBIGUOUS) ||
  (error instanceof WebServiceError &&
    error.isAuthenticationError() &&
    error.request.serviceName !== api.Auth.Heartbeat.serviceName);
