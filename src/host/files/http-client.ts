import { createReadStream } from 'node:fs';
import { stat } from 'node:fs/promises';
import { request as requestHttp } from 'node:http';
import { request as requestHttps } from 'node:https';
import { basename } from 'node:path';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import type { HttpAnswer, HttpRequest, UploadRequest } from '@/protocol/file-requests';
import { whileAwake } from '@/protocol/while-awake';
import { toBytes, type Content } from './write-file';

type Progress = (loaded: number, total: number) => void;

const TEXT_LIMIT = 500 * 1024 * 1024;
/** As much as a machine may say at once over its socket. Whoever says more is none. */
const LONGEST_ANSWER = 64 << 20;

interface Sending {
  url: string;
  method: string;
  headers: Record<string, string | number>;
  body?: Iterable<Buffer> | AsyncIterable<Buffer>;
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
const send = ({ url, method, headers, body, timeout = 0, signal }: Sending): Promise<HttpAnswer> =>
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

interface FormPart {
  name: string;
  length: number;
  content: () => Iterable<Buffer> | AsyncIterable<Buffer>;
  filename?: string;
  type?: string;
}

const quote = (text: string) => text.replaceAll('"', '%22').replaceAll(/\r|\n/g, ' ');

/** A multipart form with its true length, streamed. */
const formOf = (parts: FormPart[]) => {
  const boundary = `----loomwork${Math.random().toString(36).slice(2)}${Date.now().toString(36)}`;
  const heads = parts.map(({ name, filename, type }) => {
    const file = filename === undefined ? '' : `; filename="${quote(filename)}"`;
    const kind = type ? `Content-Type: ${type}\r\n` : '';
    return Buffer.from(`--${boundary}\r\nContent-Disposition: form-data; name="${quote(name)}"${file}\r\n${kind}\r\n`);
  });
  const end = Buffer.from(`--${boundary}--\r\n`);
  const length = parts.reduce((sum, part, index) => sum + heads[index].length + part.length + 2, end.length);
  const body = async function* () {
    for (const [index, part] of parts.entries()) {
      yield heads[index];
      yield* part.content();
      yield Buffer.from('\r\n');
    }
    yield end;
  };
  return {
    headers: { 'Content-Type': `multipart/form-data; boundary=${boundary}`, 'Content-Length': length },
    body: body(),
  };
};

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

/**
 * Sends a file to a machine without ever holding it in memory. When the computer sleeps, the rest never comes: somebody
 * else may work there by then, and new firmware would end that.
 */
export const upload = (request: UploadRequest, onProgress: Progress, signal?: AbortSignal): Promise<HttpAnswer> => {
  const sleep = new AbortController();
  const either = signal ? AbortSignal.any([signal, sleep.signal]) : sleep.signal;
  return whileAwake(
    () => sendToMachine(request, onProgress, either),
    reason => sleep.abort(reason),
  );
};

const sendToMachine = async (
  { url, path, mode, content, headCode = '', tailCode = '' }: UploadRequest,
  onProgress: Progress,
  signal: AbortSignal,
): Promise<HttpAnswer> => {
  const { size } = await stat(path);
  const file = () => createReadStream(path, { highWaterMark: 1 << 20 }) as AsyncIterable<Buffer>;
  const count = async function* (body: Iterable<Buffer> | AsyncIterable<Buffer>, total: number) {
    let loaded = 0;
    for await (const chunk of body) {
      yield chunk;
      onProgress((loaded += chunk.length), total);
    }
  };
  if (mode === 'formData') {
    const [head, tail] = [Buffer.from(headCode), Buffer.from(tailCode)];
    const joined = async function* () {
      yield head;
      yield* file();
      yield tail;
    };
    const length = head.length + size + tail.length;
    const type = 'application/octet-stream';
    const form = formOf([{ name: 'file', filename: basename(path), type, length, content: joined }]);
    const body = count(form.body, form.headers['Content-Length']);
    return send({ url, method: 'POST', headers: form.headers, body, signal });
  }
  const isText = mode === 'text' && size <= TEXT_LIMIT;
  const text = isText && content ? Buffer.from(content) : undefined;
  const total = text?.length ?? size;
  const headers = { 'Content-Type': isText ? 'text/plain' : 'application/octet-stream', 'Content-Length': total };
  return send({ url, method: 'POST', headers, body: count(text ? [text] : file(), total), signal });
};
