import { request as requestHttp } from 'node:http';
import { request as requestHttps } from 'node:https';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import type { HttpAnswer, HttpRequest } from '@/protocol/file-requests';
import { type Body, formOf } from './multipart-form';
import { toBytes, type Content } from './write-file';

/** As much as a machine may say at once over its socket. Whoever says more is none. */
const LONGEST_ANSWER = 64 << 20;

interface Sending {
  url: string;
  method: string;
  headers: Record<string, string | number>;
  body?: Body;
  timeout?: number;
  signal?: AbortSignal;
}

const parse = (text: string) => {
  try {
    return JSON.parse(text) as unknown;
  } catch {
    return text;
  }
};

/** An answer outside 200 to 299 is a failure that carries it as `response`. */
export const send = ({ url, method, headers, body, timeout = 0, signal }: Sending): Promise<HttpAnswer> =>
  new Promise((resolve, reject) => {
    const start = new URL(url).protocol === 'https:' ? requestHttps : requestHttp;
    const request = start(url, { method, headers }, async response => {
      try {
        const chunks: Buffer[] = [];
        let size = 0;
        for await (const chunk of response as AsyncIterable<Buffer>) {
          if ((size += chunk.length) > LONGEST_ANSWER) throw new Error('The answer is too long.');
          chunks.push(chunk);
        }
        const text = Buffer.concat(chunks).toString();
        const { statusCode: status = 0, statusMessage: statusText = '' } = response;
        const answer = { status, statusText, headers: response.headers as Record<string, string>, data: parse(text) };
        if (status >= 200 && status < 300) resolve(answer);
        else reject(Object.assign(new Error(`Request failed with status code ${status}`), { response: answer }));
      } catch (error) {
        reject(error);
      }
    });
    const limit = setTimeout(
      () => request.destroy(new Error(`timeout of ${timeout}ms exceeded`)),
      timeout || 2 ** 31 - 1,
    );
    request.on('error', reject).on('close', () => clearTimeout(limit));
    const abort = () => {
      reject(signal?.reason);
      // Closed in the usual way, the system would still deliver what it holds of a file.
      if (start === requestHttp) request.socket?.resetAndDestroy();
      request.destroy();
    };
    if (signal?.aborted) return abort();
    signal?.addEventListener('abort', abort, { once: true });
    // A machine may answer before it has read everything; what went wrong then shows in the request itself.
    if (body) pipeline(Readable.from(body), request).catch(reject);
    else request.end();
  });

const isContent = (data: unknown): data is Content =>
  typeof data === 'string' || data instanceof ArrayBuffer || ArrayBuffer.isView(data);

export const request = ({ url, method = 'get', params = {}, headers = {}, data, form, timeout }: HttpRequest) => {
  const address = new URL(url);
  for (const [name, value] of Object.entries(params)) {
    if (value !== undefined && value !== null) {
      address.searchParams.append(name, typeof value === 'object' ? JSON.stringify(value) : String(value));
    }
  }
  const sending: Sending = { url: address.href, method: method.toUpperCase(), headers: { ...headers }, timeout };
  if (form) {
    const parts = form.map(part => {
      const bytes = toBytes(part.content);
      return { ...part, length: bytes.length, content: () => [bytes] };
    });
    const { headers: own, body } = formOf(parts);
    Object.assign(sending, { body, headers: { ...headers, ...own } });
  } else if (data !== undefined && data !== null && sending.method !== 'GET') {
    const bytes = isContent(data) ? toBytes(data) : Buffer.from(JSON.stringify(data));
    sending.headers = {
      'Content-Type': isContent(data) ? 'application/octet-stream' : 'application/json',
      ...headers,
      'Content-Length': bytes.length,
    };
    sending.body = [bytes];
  }
  return send(sending);
};
