import { isPlainObject } from 'lodash-es';
import { COMMON_VIEW_EVENT } from '@/protocol/view-events';
import { logger } from '../logger';
import { postMessageToMain } from '../view-messages';
import { getDomain, getLocalUToken } from './environment';
import { buildUrl, sendHttp, TransportError, type HttpConfig } from './http';

export const ResponseCode = { Success: 0, ExpiredToken: 20101 } as const;

/** How the maker's services answer. */
export interface Envelope<Data = any> {
  code: number;
  data: Data;
  msg?: string;
  /** The same in answers of the older file service. */
  message?: string;
}

const JSON_TYPE = 'application/json;charset=UTF-8';
const ENVELOPE_IS_RESULT = '/device/machineInfo';
const isEnvelope = (body: unknown): body is Envelope => isPlainObject(body) && 'code' in (body as object);

const tokenOf = (headers: Record<string, string> = {}) =>
  Object.entries(headers).find(([name]) => name.toLowerCase() === 'utoken')?.[1];

/** The login that asked has run out: the tab bar logs the user out, unless it is somebody else by now. */
export function noticeLogout(body: unknown, { headers }: HttpConfig): void {
  if (!isEnvelope(body) || body.code !== ResponseCode.ExpiredToken) return;
  const token = tokenOf(headers);
  if (!token || token !== getLocalUToken()) return;
  postMessageToMain(COMMON_VIEW_EVENT.Logout, { origin: location.origin }).catch((error: unknown) =>
    logger.error('=> logout notice', error),
  );
}

export interface ShortRequest extends HttpConfig {
  /** The method, unless `method` is given. */
  type?: string;
  transformResult?: (result: any) => unknown;
}

/** For quick questions: three seconds, the unwrapped payload, no log-out notice. */
export async function request<Result = any>(config: ShortRequest): Promise<Result> {
  const { url = '', type = 'get', transformResult, ...rest } = config;
  const id = Date.now();
  const address = buildUrl({ ...rest, url });
  const asPlain = (value: unknown) => (isPlainObject(value) ? value : '');
  logger.debug('=> request', address, asPlain(rest.data), id);
  try {
    const { data: body } = await sendHttp({ timeout: 3000, method: type, ...rest, url });
    logger.debug('=> response result', address, asPlain(body), id);
    const result = isEnvelope(body) && url !== ENVELOPE_IS_RESULT ? unwrap(body) : body;
    return (transformResult ? transformResult(result) : result) as Result;
  } catch (error) {
    logger.error('=> request', address, error, id);
    throw error instanceof TransportError ? withoutName(error) : error;
  }
}

function unwrap(body: Envelope): unknown {
  if (body.code === ResponseCode.Success) return body.data;
  // Callers read the service's code and text from the rejected answer.
  throw body;
}

const withoutName = ({ message, code, response }: TransportError) => ({ message, code, response });

/** The whole answer, whatever its code. */
export const serviceClient = {
  get: <Data = any>(url: string, options?: HttpConfig) => callService<Data>('get', url, options),
  patch: <Data = any>(url: string, data?: unknown, options?: HttpConfig) =>
    callService<Data>('patch', url, { data, ...options }),
  delete: <Data = any>(url: string, options?: HttpConfig) => callService<Data>('delete', url, options),
};

async function callService<Data>(method: string, url: string, options: HttpConfig = {}): Promise<Envelope<Data>> {
  try {
    const { data: body } = await sendHttp<Envelope<Data>>({
      baseURL: getDomain().domain.url,
      timeout: 60000,
      headers: { 'content-type': JSON_TYPE },
      ...options,
      method,
      url,
    });
    noticeLogout(body, options);
    return body;
  } catch (error) {
    console.error('axios error', error, (error as Error).message, (error as TransportError).response);
    throw error;
  }
}

/** One request to the maker's services; gives the payload, or rejects with the whole answer. */
export async function requestOnce<Result = any>(config: HttpConfig): Promise<Result> {
  const reply = await sendHttp<unknown>({ timeout: 60000, ...config });
  const { data: body, headers } = reply;
  const isBinary = headers['content-type']?.includes('application/octet-stream');
  if (config.responseType === 'blob' && isBinary) return body as Result;
  const answer = body instanceof Blob ? await readEnvelope(body) : body;
  if (isEnvelope(answer) && answer.code === ResponseCode.Success) return answer.data as Result;
  noticeLogout(answer, config);
  // Callers read the code and the text of what they catch: an empty answer or a provider's sign-in page has neither.
  if (typeof answer !== 'object' || answer === null)
    throw new TransportError('The service gave no answer that can be read.', 'ERR_BAD_RESPONSE', reply);
  throw answer;
}

const readEnvelope = async (body: Blob): Promise<unknown> => {
  try {
    return JSON.parse(await body.text()) as unknown;
  } catch {
    return body;
  }
};
