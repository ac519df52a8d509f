import type { IncomingMessage, ServerResponse } from 'node:http';
import { buffer } from 'node:stream/consumers';
import { promisify } from 'node:util';
import { gunzip } from 'node:zlib';
import type { CheckFileWriter } from './checkFileWriter';
import { Devices } from './devices';
import { Dispatcher } from './dispatcher';
import { Mailbox } from './mailbox';
import type { MessageFileWriter } from './messageFileWriter';
import type { BackendState, Operation, ServiceRequest } from './operation';
import { openOperations } from './operations';
import { Refusal } from './refusal';
import { Reports } from './reports';
import type { TourFileWriter } from './tourFileWriter';
import type { TrackFileWriter } from './trackFileWriter';

/** An answer that a test prepares, to replace the answer of the operation. */
export interface PreparedAnswer {
  /** Refuses the request with this status. */
  statusName?: string;
  message?: string;
  details?: object;
  /** Answers with this HTTP status, without running the operation. */
  httpStatus?: number;
  /** Answers with this text instead of a record, like a login page or a proxy. */
  page?: string;
  /**
   * Runs the operation, but the app gets no complete answer: the app waits for ever, or the connection is closed before
   * or within the answer.
   */
  lost?: 'silent' | 'closed' | 'half';
  /** The content of the answer without its envelope. */
  answer?: object;
}

const envelope = (statusName: string, message = '', details: object = {}) => ({
  ResponseData: {
    StatusName: statusName,
    StatusMsg: message,
    ServerData: { DateTime: new Date().toISOString(), Version: '1' },
    ...details,
  },
});

async function readParameters(request: IncomingMessage, query: URLSearchParams): Promise<unknown> {
  if (request.method === 'GET') return Object.fromEntries(query);
  const body = await buffer(request);
  const text = request.headers['content-encoding'] === 'gzip' ? await promisify(gunzip)(body) : body;
  return JSON.parse(text.toString());
}

/** Answers the requests of the app. */
export class Services {
  /** All received requests, in the order of their arrival. */
  readonly requests: ServiceRequest[] = [];
  private readonly prepared: { operation: string; answer: PreparedAnswer; times: number }[] = [];
  /** The answers by the id of their request. A repeated request has the same id and gets the same answer. */
  private readonly known = new Map<string, Promise<object>>();

  readonly state: BackendState;

  /** @param isOpen whether every device gets answers, even if it does not authenticate */
  constructor(
    private readonly operations: Record<string, Operation>,
    private readonly log: (line: string) => void,
    private readonly isOpen: boolean,
    received: {
      checks?: CheckFileWriter;
      messages?: MessageFileWriter;
      tours?: TourFileWriter;
      tracks?: TrackFileWriter;
    } = {},
  ) {
    const dispatcher = new Dispatcher();
    this.state = {
      devices: new Devices(),
      dispatcher,
      reports: new Reports(dispatcher, received.tours),
      mailbox: new Mailbox(received.messages),
      entries: {},
      refusals: new Map(),
      log,
      vehicleChecks: [],
      checkFileWriter: received.checks,
      trackFileWriter: received.tracks,
    };
  }

  /**
   * Prepares the answer to the next requests of an operation. Answers that were prepared earlier are used first.
   *
   * @param operation a method without a service means this method of every service
   */
  prepare(operation: string, answer: PreparedAnswer, times = 1): void {
    this.prepared.push({ operation, answer, times });
  }

  async respond(operation: string, url: URL, request: IncomingMessage, response: ServerResponse) {
    let parameters: unknown;
    try {
      parameters = await readParameters(request, url.searchParams);
    } catch (error) {
      this.log(`${operation}: the request cannot be read: ${error}`);
      response.writeHead(400).end();
      return;
    }
    const received = { operation, parameters, headers: request.headers };
    this.requests.push(received);

    const prepared = this.takePrepared(operation) ?? {};
    const { httpStatus, page } = prepared;
    if (httpStatus || page !== undefined) {
      response.writeHead(httpStatus ?? 200, { 'content-type': 'text/html' }).end(page);
      return;
    }
    const text = JSON.stringify(await this.answer(received, prepared));
    if (prepared.lost === 'silent') return;
    if (prepared.lost === 'closed') {
      response.destroy();
      return;
    }
    response.writeHead(200, {
      'content-type': 'application/json',
      'content-length': Buffer.byteLength(text),
    });
    if (prepared.lost === 'half') response.write(text.slice(0, text.length / 2), () => response.destroy());
    else response.end(text);
  }

  private takePrepared(operation: string): PreparedAnswer | undefined {
    const isMeant = (name: string) => name === operation || operation.endsWith(`/${name}`);
    const next = this.prepared.find((entry) => entry.times > 0 && isMeant(entry.operation));
    if (next) next.times -= 1;
    return next?.answer;
  }

  private async answer(request: ServiceRequest, prepared: PreparedAnswer): Promise<object> {
    if (prepared.answer) return { ...envelope('OK'), ...prepared.answer };
    try {
      if (prepared.statusName) throw new Refusal(prepared.statusName, prepared.message, prepared.details);
      if (!this.isOpen && !openOperations.has(request.operation))
        this.state.devices.check(request.headers.authorization?.replace(/^Bearer /, ''));
      return { ...envelope('OK'), ...(await this.carryOutOnce(request)) };
    } catch (error) {
      if (error instanceof Refusal) {
        const reason = [error.statusName, error.message].filter(Boolean).join(', ');
        this.state.refusals.set(request.operation, reason);
        this.log(`${request.operation}: refused: ${reason}`);
        return envelope(error.statusName, error.message, error.details);
      }
      this.log(`${request.operation}: ${error instanceof Error ? error.stack : error}`);
      return envelope('InternalError', 'The back-end failed');
    }
  }

  private carryOutOnce(request: ServiceRequest): Promise<object> {
    const id = request.parameters?.RequestBasisData?.UniqueRequestId;
    if (!id) return this.carryOut(request);
    const known = this.known.get(id) ?? this.carryOut(request);
    this.known.set(id, known);
    // A failed request is forgotten, so that the device can send it again.
    known.catch(() => this.known.delete(id));
    return known;
  }

  private async carryOut(request: ServiceRequest): Promise<object> {
    const run = this.operations[request.operation];
    if (run) return run(request, this.state);
    throw new Refusal('UnknownOperation', 'The development back-end does not know it');
  }
}
