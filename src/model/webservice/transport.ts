/** An HTTP request, ready to be sent. */
export interface HttpRequest {
  readonly method: string;
  readonly url: string;
  readonly headers: Record<string, string>;
  readonly body?: string | Uint8Array<ArrayBuffer>;
  readonly responseType: 'text' | 'arraybuffer';
  /** Milliseconds for all of it. */
  readonly timeout: number;
  /** Is told of both ways while the request runs. */
  readonly progress?: TransferProgress;
}

export interface TransferProgress {
  sent(bytes: number): void;
  allSent(): void;
  received(bytes: number): void;
  allReceived(): void;
}

export interface HttpAnswer {
  /** Only a request that was answered in full is "done", whatever its status. */
  outcome: 'done' | 'error' | 'timeout' | 'abort';
  readyState: number;
  status: number;
  statusText: string;
  contentType?: string | null;
  response: string | ArrayBuffer | null;
}

/** Sends one request. The promise always resolves. */
export type Transport = (request: HttpRequest) => Promise<HttpAnswer>;

export const sendFromPage: Transport = (request) =>
  new Promise((resolve) => {
    const { progress } = request;
    const xhr = new XMLHttpRequest();
    let outcome: HttpAnswer['outcome'] = 'done';
    const finish = () =>
      resolve({
        outcome,
        readyState: xhr.readyState,
        status: xhr.status,
        statusText: xhr.statusText,
        contentType: xhr.getResponseHeader('Content-Type'),
        response: xhr.response,
      });
    for (const failure of ['error', 'timeout', 'abort'] as const)
      xhr.addEventListener(failure, () => {
        outcome = failure;
      });
    xhr.addEventListener('loadend', finish);
    xhr.addEventListener('progress', ({ loaded }) => progress?.received(loaded));
    xhr.addEventListener('load', () => progress?.allReceived());
    xhr.upload.addEventListener('progress', ({ loaded }) => progress?.sent(loaded));
    xhr.upload.addEventListener('load', () => progress?.allSent());
    try {
      xhr.open(request.method, request.url);
      for (const [name, value] of Object.entries(request.headers)) xhr.setRequestHeader(name, value);
      xhr.responseType = request.responseType;
      xhr.timeout = request.timeout;
      xhr.send(request.body);
    } catch {
      // An address that is none, such as a mistyped setting.
      outcome = 'error';
      finish();
    }
  });
