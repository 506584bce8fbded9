import type { ServiceAnswer, ServiceRequest } from '@/protocol/services';
import { TaskQueue } from '../devices/task-queue';

const running = new Map<string, AbortController>();

/** No page can hold a longer text. What goes on has no end, and would fill the memory of whoever steers the machines. */
const LONGEST_ANSWER = 512 << 20;

/** From this size on answers come two at a time: until a page has one, it takes its size in memory several times. */
const LARGE = 8 << 20;
const largeAnswers = new TaskQueue(2);
/** Whoever needs longer no longer keeps others waiting. */
const LONGEST_TURN = 30_000;

/** Gives the function that ends the turn. */
const takeTurn = () =>
  new Promise<() => void>(begin =>
    largeAnswers.push(
      () =>
        new Promise<void>(end => {
          const timer = setTimeout(end, LONGEST_TURN);
          begin(() => {
            clearTimeout(timer);
            end();
          });
        }),
    ),
  );

/** `waitForTurn`: the rest of a large answer waits on the other side. */
async function readAnswer(
  { body }: Response,
  longest: number,
  noteSign: () => void,
  waitForTurn: () => Promise<() => void>,
): Promise<Uint8Array<ArrayBuffer>> {
  const parts: Uint8Array[] = [];
  let size = 0;
  let endTurn: (() => void) | undefined;
  try {
    // Leaving this loop early closes the connection.
    for await (const part of (body ?? []) as AsyncIterable<Uint8Array>) {
      noteSign();
      if ((size += part.length) > longest) throw new Error('The answer is too long.');
      parts.push(part);
      if (size > LARGE) endTurn ??= await waitForTurn();
    }
    const answer = new Uint8Array(size);
    for (let at = 0; parts.length;) {
      const part = parts.shift()!;
      answer.set(part, at);
      at += part.length;
    }
    return answer;
  } finally {
    endTurn?.();
  }
}

const MOST_REDIRECTS = 20;
const REDIRECTS = new Set([301, 302, 303, 307, 308]);
/** What a stranger may hear as well: the others may hold the user's login. */
const HARMLESS = new Set(['accept', 'content-type']);

/** The same service, or the same one behind a safer connection. */
const isSameService = (from: URL, to: URL) =>
  from.host === to.host && (from.protocol === to.protocol || to.protocol === 'https:');

/** Goes where the service sends us; by itself, `fetch` would take the user's login along to anybody. */
async function follow(url: URL, request: RequestInit & { headers: Headers }, redirects = 0): Promise<Response> {
  const response = await fetch(url, { ...request, redirect: 'manual' });
  const place = REDIRECTS.has(response.status) && response.headers.get('location');
  if (!place) return response;
  await response.body?.cancel();
  const next = new URL(place, url);
  if (redirects === MOST_REDIRECTS || !/^https?:$/.test(next.protocol)) throw new Error(`No answer at ${url.href}`);
  const headers = new Headers([...request.headers].filter(([name]) => isSameService(url, next) || HARMLESS.has(name)));
  const keepsBody = response.status >= 307 || request.method === 'GET' || request.method === 'HEAD';
  if (keepsBody) return follow(next, { ...request, headers }, redirects + 1);
  headers.delete('content-type');
  return follow(next, { ...request, headers, method: 'GET', body: undefined }, redirects + 1);
}

/** Asks an online service for a page, which couldn't read the answer itself. Failures are answers, too. */
export async function sendServiceRequest(request: ServiceRequest, longest = LONGEST_ANSWER): Promise<ServiceAnswer> {
  const { id, url, method, headers, body, timeout = 0 } = request;
  if (!/^https?:\/\//i.test(url)) return { failure: { code: 'ERR_NETWORK', message: 'Network Error' } };
  const controller = new AbortController();
  let isLate = false;
  const expire = () => {
    isLate = true;
    controller.abort();
  };
  let timer: NodeJS.Timeout | undefined;
  const beginWaiting = () => {
    if (timeout > 0) timer = setTimeout(expire, timeout);
  };
  /** On a slow line photos take minutes, and all of them come. */
  const noteSign = () => void timer?.refresh();
  /** The other side can't help it that others come first. */
  const waitForTurn = async () => {
    clearTimeout(timer);
    const end = await takeTurn();
    beginWaiting();
    return end;
  };
  beginWaiting();
  running.set(id, controller);
  try {
    const { signal } = controller;
    const response = await follow(new URL(url), { method, headers: new Headers(headers), body, signal });
    const answer = await readAnswer(response, longest, noteSign, waitForTurn);
    return { status: response.status, headers: Object.fromEntries(response.headers), body: answer };
  } catch {
    if (isLate) return { failure: { code: 'ECONNABORTED', message: `timeout of ${timeout}ms exceeded` } };
    if (controller.signal.aborted) return { failure: { code: 'ERR_CANCELED', message: 'canceled' } };
    return { failure: { code: 'ERR_NETWORK', message: 'Network Error' } };
  } finally {
    clearTimeout(timer);
    running.delete(id);
  }
}

export function cancelServiceRequest(id: string): void {
  running.get(id)?.abort();
}
