import { type RequestDescription, WebServiceError } from '../../core/errors';
import { deployment } from '../../settings/deployment';
import type { Transport } from './transport';

const TIMEOUT = 120_000;

/** The data with which a device without an agent is set up. */
export interface StagingInfo {
  /** Token with which the back-end accepts the key of the device. */
  stagingToken: string;
  deviceNo: string;
  config?: Record<string, unknown>;
}

/**
 * The central service for all back-ends. By the PIN, it finds the device and the back-end to which the device belongs.
 */
const lookup: RequestDescription = {
  httpMethod: 'POST',
  serviceName: 'Qore/Staging',
  methodName: 'GetInfo',
};

/**
 * Finds the data of a device by its PIN. The request contains nothing else, because the device is not registered yet.
 */
export async function findStagingInfo(pin: string, send: Transport): Promise<StagingInfo> {
  const params = { pin };
  const { outcome, readyState, status, statusText, response } = await send({
    method: lookup.httpMethod,
    url: `${deployment.stagingUrl}/${lookup.serviceName}/${lookup.methodName}`,
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify(params),
    responseType: 'text',
    timeout: TIMEOUT,
  });
  if (outcome !== 'done')
    throw WebServiceError.createAjaxError(lookup, params, {
      type: outcome,
      readyState,
      status,
      statusText,
      response,
    });
  if (status < 200 || status > 299)
    throw WebServiceError.createServiceError(lookup, params, {
      statusName: String(status),
      statusMessage: `${statusText}: ${response}`,
      serverData: {},
    });
  try {
    const { stagingToken = '', deviceNo = '', config } = JSON.parse(response as string);
    return { stagingToken, deviceNo, config };
  } catch (error) {
    const info = { error: (error as Error).message, status, statusText, response };
    throw WebServiceError.createResponseError(lookup, params, info);
  }
}
