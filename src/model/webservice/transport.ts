/** An HTTP request, ready to be sent. */
export interface HttpRequest {
  readonly method: string;
  readonly url: string;
  readonly headers: Record<string, string>;
  readonly body?: string | Uint8Array<ArrayBuffer>;
  readonly responseType: 'text' | 'arraybuffer';
  /** How long the whole request may take, in milliseconds. */
  readonly timeout: number;
  /** Is notified of the numbers of sent and received bytes while the request runs. */
  readonly progress?: TransferProgress;
}

export interface TransferProgress {
  sent(bytes: number): void;
  allSent(): void;
  received(bytes: number): void;
  allReceived(): void;
}

export interface HttpAnswer {
  /** "done" if the whole answer has arrived, whatever its HTTP status. */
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
      // The address is invalid, for example because of a mistyped setting.
      outcome = 'error';
      finish();
    }
  });
