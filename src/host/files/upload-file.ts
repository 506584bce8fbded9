import { createReadStream } from 'node:fs';
import { stat } from 'node:fs/promises';
import { basename } from 'node:path';
import type { HttpAnswer, UploadRequest } from '@/protocol/file-requests';
import { whileAwake } from '@/protocol/while-awake';
import { send } from './http-client';
import { type Body, formOf } from './multipart-form';

type Progress = (loaded: number, total: number) => void;

const TEXT_LIMIT = 500 * 1024 * 1024;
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
  const count = async function* (body: Body, total: number) {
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
