import { randomBytes } from 'node:crypto';
import { Readable } from 'node:stream';

/** Between two pieces the host does other things. */
const PIECE = 256 * 1024;
/** Whoever hasn't fetched an answer by then never will. */
const KEPT = 60_000;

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

/** A name under which a page may fetch it, once. */
export const offerAnswer = (answer: HeldAnswer): string => {
  const name = randomBytes(24).toString('hex');
  offered.set(name, answer);
  setTimeout(() => takeAnswer(name)?.drop(), KEPT).unref();
  return name;
};

export const takeAnswer = (name: string): HeldAnswer | undefined => {
  const answer = offered.get(name);
  offered.delete(name);
  return answer;
};
