import { randomBytes } from 'node:crypto';
import { Readable } from 'node:stream';
import type { RequestContext } from './request-server';

/** Between two pieces the host does other things. */
const PIECE = 256 * 1024;

/** A large answer to a page. It lies in another process, encoded, and only passes the host. */
export class HeldAnswer {
  constructor(
    readonly size: number,
    private readonly read: (start: number, end: number) => Promise<Uint8Array>,
    /** Lets go of it; whoever takes the answer calls this once. */
    readonly drop: () => void,
  ) {}

  stream(): Readable {
    return Readable.from(this.pieces(), { objectMode: false });
  }

  private async *pieces() {
    for (let start = 0; start < this.size; start += PIECE)
      yield await this.read(start, Math.min(start + PIECE, this.size));
  }
}

const offered = new Map<string, HeldAnswer>();

/**
 * A name under which a page may fetch it, once. It waits as long as the page is there: on a slow computer, the photos of a
 * project take minutes to come, some at a time, and one that was gone by its turn would count as lost.
 */
export const offerAnswer = (answer: HeldAnswer, page: Pick<RequestContext, 'onGone'>): string => {
  const name = randomBytes(24).toString('hex');
  offered.set(name, answer);
  page.onGone(() => takeAnswer(name)?.drop());
  return name;
};

export const takeAnswer = (name: string): HeldAnswer | undefined => {
  const answer = offered.get(name);
  offered.delete(name);
  return answer;
};
