/*
 * Writes answers to HTTP requests: a bare status, a file with caching and byte ranges, or a held
 * answer from its stream. Both kinds of body end in `sendStream`, which ties the life of the
 * source to that of the response. Callers may set the content type and cache rule before
 * `sendFile`, which then keeps them.
 */
import { createHash } from 'node:crypto';
import type { IncomingMessage, ServerResponse } from 'node:http';
import type { Readable } from 'node:stream';
import { openServedFile } from './files/served-file';
import type { HeldAnswer } from './held-answer';
import { mediaType } from './media-types';

/** A question of the browser, and where the answer goes. */
export interface Exchange {
  pathname: string;
  search: string;
  searchParams: URLSearchParams;
  request: IncomingMessage;
  response: ServerResponse;
}

/** Ends without content. */
export const sendStatus = (response: ServerResponse, status: number): void => void response.writeHead(status).end();

const sendStream = (stream: Readable, response: ServerResponse, onEnd = () => {}) => {
  // The headers may be out already, so a failed read can only break the connection.
  stream.on('error', () => response.destroy());
  // `close` comes after a complete answer as well as after a broken one, so the source is released
  // and `onEnd` runs either way.
  response.on('close', () => {
    stream.destroy();
    onEnd();
  });
  stream.pipe(response);
};

/** A file, or the part of it that the page wants; nothing when the page has it already. */
export async function sendFile(file: string, request: IncomingMessage, response: ServerResponse): Promise<void> {
  const info = await openServedFile(file);
  if (!info) return sendStatus(response, 404);
  // Built from size and modification time, so the file needn't be read to answer 304.
  const tag = `"${createHash('sha1').update(`${info.size} ${info.mtimeMs}`).digest('hex')}"`;
  response.setHeader('ETag', tag);
  if (request.headers['if-none-match'] === tag) return sendStatus(response, 304);
  if (!response.hasHeader('Content-Type')) response.setHeader('Content-Type', mediaType(file));
  // Asked again each time, but with its compiled code kept by the browser.
  if (!response.hasHeader('Cache-Control')) response.setHeader('Cache-Control', 'no-cache');
  response.setHeader('Accept-Ranges', 'bytes');
  // Only a single range with a start counts; `bytes=-500` or a list gets the whole file.
  const range = /^bytes=(\d+)-(\d*)$/.exec(request.headers.range ?? '');
  const start = range ? Number(range[1]) : 0;
  // Both ends are inclusive. Of 1000 bytes, `bytes=900-` gives 900 to 999, a length of 100. An
  // empty file has the end -1: without a range the length is 0, with one the answer is 416.
  const end = Math.min(range?.[2] ? Number(range[2]) : Infinity, info.size - 1);
  if (range && start > end) return void response.writeHead(416, { 'Content-Range': `bytes */${info.size}` }).end();
  response.setHeader('Content-Length', end - start + 1);
  if (range) response.writeHead(206, { 'Content-Range': `bytes ${start}-${end}/${info.size}` });
  if (request.method === 'HEAD' || info.size === 0) return void response.end();
  sendStream(info.read({ start, end }), response);
}

export function sendHeldAnswer(answer: HeldAnswer, response: ServerResponse): void {
  response.setHeader('Cache-Control', 'no-store');
  response.setHeader('Content-Length', answer.size);
  // The answer is dropped once the response closes, even if the page left halfway.
  sendStream(answer.stream(), response, () => answer.drop());
}
