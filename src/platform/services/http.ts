/*
 * Carries a page's HTTP requests over the RPC client to the host and gives back decoded replies. A
 * config is turned into an address, lower-case headers and a body of text or bytes; the exchange
 * then yields either an answer or a failure record, and the answer's bytes are decoded as the
 * caller asked. Failure records and statuses outside 200 to 299 are thrown as a `TransportError`,
 * so a returned reply always has a successful status.
 */
import { CANCEL_SERVICE_REQUEST, SERVICE_REQUEST, type ServiceAnswer, type ServiceRequest } from '@/protocol/services';
import { pageGlobals } from '../get-bridge';

export interface HttpConfig {
  url?: string;
  baseURL?: string;
  method?: string;
  headers?: Record<string, string>;
  params?: Record<string, unknown>;
  /** Writes `params` where the service wants them otherwise. */
  paramsSerializer?: (params: Record<string, unknown>) => string;
  /** Sent as JSON unless it is text, bytes or a form. */
  data?: unknown;
  responseType?: 'json' | 'blob' | 'arraybuffer' | 'text';
  timeout?: number;
  signal?: AbortSignal;
}

export interface HttpReply<Data = any> {
  status: number;
  headers: Record<string, string>;
  data: Data;
}

/** No usable answer came: the network, a time-out, a cancel or a refusing server. */
export class TransportError extends Error {
  override name = 'TransportError';

  constructor(
    message: string,
    readonly code: string,
    readonly response?: HttpReply,
  ) {
    super(message);
  }
}

/**
 * An address with its own scheme ignores `baseURL`. Otherwise the slashes where the two meet are
 * reduced to one: `base/` and `/x` give `base/x`. A query that the address already has is extended
 * with `&`.
 */
export function buildUrl({ baseURL = '', url = '', params, paramsSerializer }: HttpConfig): string {
  const isWhole = /^[a-z][\w+.-]*:/i.test(url);
  const address = isWhole || !baseURL ? url : `${baseURL.replace(/\/+$/, '')}/${url.replace(/^\/+/, '')}`;
  const query = params && (paramsSerializer ?? toQuery)(params);
  return query ? `${address}${address.includes('?') ? '&' : '?'}${query}` : address;
}

/**
 * Null and undefined are left out, arrays repeat their key and objects become JSON: `{a: [1, 2],
 * b: null}` gives `a=1&a=2`.
 */
const toQuery = (params: Record<string, unknown>) =>
  Object.entries(params)
    .filter(([, value]) => value !== undefined && value !== null)
    .flatMap(([key, value]) => [value].flat().map(item => [key, toParameter(item)]))
    .map(pair => pair.map(encodeURIComponent).join('='))
    .join('&');

const toParameter = (value: unknown) => (typeof value === 'object' ? JSON.stringify(value) : String(value));

/** Sends through the host, since a page can't read the answers of other origins. */
export async function sendHttp<Data = any>(config: HttpConfig): Promise<HttpReply<Data>> {
  const { timeout = 0, signal, responseType } = config;
  const { body, type } = await toBody(config.data);
  // Lower-casing the caller's names lets a given `Content-Type` replace the derived one instead of
  // standing beside it.
  const headers = { ...(type ? { 'content-type': type } : undefined), ...lowerCaseNames(config.headers) };
  const request: ServiceRequest = {
    id: crypto.randomUUID(),
    url: buildUrl(config),
    method: (config.method ?? 'get').toUpperCase(),
    headers,
    body,
    timeout,
  };
  const answer = await exchange(request, signal);
  if ('failure' in answer) throw new TransportError(answer.failure.message, answer.failure.code);
  const reply = { status: answer.status, headers: answer.headers, data: readBody(answer, responseType) as Data };
  // The body is decoded before the status is judged, so the error below can carry the service's
  // own explanation. Status 404 gives `ERR_BAD_REQUEST`, 502 gives `ERR_BAD_RESPONSE`.
  if (answer.status >= 200 && answer.status < 300) return reply;
  const code = answer.status < 500 ? 'ERR_BAD_REQUEST' : 'ERR_BAD_RESPONSE';
  throw new TransportError(`Request failed with status code ${answer.status}`, code, reply);
}

async function exchange(request: ServiceRequest, signal?: AbortSignal): Promise<ServiceAnswer> {
  const canceled: ServiceAnswer = { failure: { code: 'ERR_CANCELED', message: 'canceled' } };
  if (signal?.aborted) return canceled;
  const rpc = pageGlobals.$rpcClient;
  // An address that is still relative, as when no base is configured, ends here as a network error
  // and never reaches the host.
  if (!rpc || !request.url.startsWith('http')) return { failure: { code: 'ERR_NETWORK', message: 'Network Error' } };
  return new Promise((resolve, reject) => {
    // Settles the promise at once instead of waiting for the host. An answer that comes later has
    // no effect, since a promise settles once.
    const cancel = () => {
      resolve(canceled);
      void rpc.invoke(CANCEL_SERVICE_REQUEST, request.id);
    };
    signal?.addEventListener('abort', cancel, { once: true });
    rpc
      .invoke(SERVICE_REQUEST, request)
      .then(resolve, reject)
      .finally(() => signal?.removeEventListener('abort', cancel));
  });
}

/**
 * Text and bytes come back without a type, so their sender has to name one in the headers.
 */
async function toBody(data: unknown): Promise<{ body?: string | Uint8Array<ArrayBuffer>; type?: string }> {
  if (data === undefined || data === null) return {};
  if (typeof data === 'string') return { body: data };
  if (data instanceof Uint8Array) return { body: data as Uint8Array<ArrayBuffer> };
  if (data instanceof ArrayBuffer) return { body: new Uint8Array(data) };
  if (data instanceof Blob || data instanceof FormData || data instanceof URLSearchParams) {
    // `Response` does the encoding. Body and type must come from the same object, because a form's
    // content type names the boundary used in its bytes.
    const encoded = new Response(data);
    return {
      body: new Uint8Array(await encoded.arrayBuffer()),
      type: encoded.headers.get('content-type') ?? undefined,
    };
  }
  return { body: JSON.stringify(data), type: 'application/json;charset=UTF-8' };
}

const lowerCaseNames = (headers: Record<string, string> = {}) =>
  Object.fromEntries(Object.entries(headers).map(([name, value]) => [name.toLowerCase(), value]));

function readBody({ headers, body }: Extract<ServiceAnswer, { status: number }>, type: HttpConfig['responseType']) {
  if (type === 'blob') return new Blob([body], { type: headers['content-type'] ?? '' });
  if (type === 'arraybuffer') return body.buffer;
  const text = new TextDecoder().decode(body);
  if (type === 'text') return text;
  // Text that isn't JSON is handed over as it is, so an empty body gives an empty string rather
  // than an error.
  try {
    return JSON.parse(text) as unknown;
  } catch {
    return text;
  }
}
