import type { ServiceAnswer, ServiceRequest } from '@/protocol/services';
import { TaskQueue } from '../devices/task-queue';
import { follow } from './follow-redirects';
import { SilenceLimit } from './silence-limit';

const running = new Map<string, AbortController>();

/** No page can hold a longer text. What goes on has no end, and would fill the memory of whoever steers the machines. */
const LONGEST_ANSWER = 512 << 20;

/** From this size on answers come two at a time: until a page has one, it takes its size in memory several times. */
const LARGE = 8 << 20;
const largeAnswers = new TaskQueue(2);
/** Bytes a millisecond: a service can't answer before a slow line has brought it all of a large project. */
const SLOWEST_LINE = 64;
/** Whoever needs longer no longer keeps others waiting. */
const LONGEST_TURN = 30_000;

/** Gives the function that ends the turn. */
const takeTurn = () =>
  new Promise<() => void>(begin => {
    const turn = () =>
      new Promise<void>(end => {
        const limit = setTimeout(end, LONGEST_TURN);
        begin(() => {
          clearTimeout(limit);
          end();
        });
      });
    largeAnswers.push(turn);
  });

/** Lets go of each part once it is copied. */
function joinParts(parts: Uint8Array[], size: number): Uint8Array<ArrayBuffer> {
  const whole = new Uint8Array(size);
  for (let at = 0; parts.length;) {
    const part = parts.shift()!;
    whole.set(part, at);
    at += part.length;
  }
  return whole;
}

async function readAnswer(
  { body }: Response,
  longest: number,
  silence: SilenceLimit,
): Promise<Uint8Array<ArrayBuffer>> {
  const parts: Uint8Array[] = [];
  let size = 0;
  let endTurn: (() => void) | undefined;
  try {
    // Leaving this loop early closes the connection.
    for await (const part of (body ?? []) as AsyncIterable<Uint8Array>) {
      // On a slow line photos take minutes, and all of them come.
      silence.noteSign();
      if ((size += part.length) > longest) throw new Error('The answer is too long.');
      parts.push(part);
      if (size <= LARGE || endTurn) continue;
      // The rest waits on the other side, which can't help it that others come first.
      silence.end();
      endTurn = await takeTurn();
      silence.begin();
    }
    return joinParts(parts, size);
  } finally {
    endTurn?.();
  }
}

/** Asks an online service for a page, which couldn't read the answer itself. Failures are answers, too. */
export async function sendServiceRequest(request: ServiceRequest, longest = LONGEST_ANSWER): Promise<ServiceAnswer> {
  const { id, url, method, headers, body, timeout = 0 } = request;
  if (!/^https?:\/\//i.test(url)) return { failure: { code: 'ERR_NETWORK', message: 'Network Error' } };
  const controller = new AbortController();
  const patience = timeout && timeout + (body?.length ?? 0) / SLOWEST_LINE;
  const silence = new SilenceLimit(patience, () => controller.abort());
  running.set(id, controller);
  try {
    const { signal } = controller;
    const response = await follow(new URL(url), { method, headers: new Headers(headers), body, signal });
    const answer = await readAnswer(response, longest, silence);
    return { status: response.status, headers: Object.fromEntries(response.headers), body: answer };
  } catch {
    if (silence.isExceeded) return { failure: { code: 'ECONNABORTED', message: `timeout of ${timeout}ms exceeded` } };
    if (controller.signal.aborted) return { failure: { code: 'ERR_CANCELED', message: 'canceled' } };
    return { failure: { code: 'ERR_NETWORK', message: 'Network Error' } };
  } finally {
    silence.end();
    running.delete(id);
  }
}

export function cancelServiceRequest(id: string): void {
  running.get(id)?.abort();
}
