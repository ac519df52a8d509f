import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ErrorHandler, MOXError } from './errorHandler';
import { PlatformError, SQLError, WebServiceError, WebServiceErrorType } from './errors';

const request = { httpMethod: 'POST', serviceName: 'VehicleCheck/json', methodName: 'SetResult' };

beforeEach(() => void vi.spyOn(console, 'error').mockImplementation(() => {}));
afterEach(() => vi.restoreAllMocks());

test('an error is counted and reported once, even if it is passed in several times', () => {
  const handler = new ErrorHandler();
  const records: MOXError[] = [];
  handler.onError((record) => records.push(record));
  const error = new TypeError('broken');
  handler.notifyError(error);
  handler.notifyError(MOXError.fromError(error, 'unhandledrejection'));
  handler.notifyError(MOXError.fromGlobalError('Uncaught broken', 'app.js', 3, 4, error));
  expect(records).toHaveLength(1);
  expect(records[0]).toMatchObject({ detectionSource: 'error', description: 'TypeError', message: 'broken' });
  expect(handler.getErrorCount()).toBe(1);
});

test('expected failures and those of the database are not reported', () => {
  const handler = new ErrorHandler();
  handler.onError(() => expect.unreachable());
  handler.notifyError(WebServiceError.createLockedError(request, {}));
  handler.notifyError(new PlatformError('no camera'));
  handler.notifyError(new SQLError('disk full'));
  handler.notifyError(undefined);
  expect(handler.getErrorCount()).toBe(0);
});

test('an error of the web view without an error object keeps its text and place', () => {
  expect(MOXError.fromGlobalError('Script error.', 'app.js', 3)).toMatchObject({
    detectionSource: 'onerror',
    description: '',
    message: 'Script error.',
    sourcefile: 'app.js',
    lineno: 3,
    colno: 0,
  });
});

test('a web service error contains its operation and its type', () => {
  expect(WebServiceError.createAjaxError(request, {}, {}).message).toBe('SetResult: AJAX_ERROR');
  expect(new WebServiceError(9 as WebServiceErrorType, request, {}).toTypeString()).toBe('UNKNOWN_ERROR');
});

test('a handler for web service errors throws all others again', () => {
  const handle = WebServiceError.catch((error) => error.type);
  expect(handle(WebServiceError.createServiceError(request, {}, {}))).toBe(WebServiceErrorType.ServiceError);
  expect(() => handle(new PlatformError('no camera'))).toThrow('no camera');
});
