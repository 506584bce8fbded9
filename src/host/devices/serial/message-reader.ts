import { BYTE_FRAME, checkSumBytes, isMatchF0F7, TRANSFER_FRAME } from '../byte-frames';

export interface MessageHearer {
  /** Without its line feed. */
  line(text: string): void;
  /** From F0 to F7. */
  frame(frame: Buffer): void;
  /** From F3 to F4. */
  transfer(frame: Buffer): void;
}

/** Instead of a frame's end: there is no frame, or its end isn't there yet. */
const NONE = 0;
const OPEN = -1;
/** What is left of a frame that was cut off would hide the line behind it. */
const noise = /^[\0-\x08\x0e-\x1f\x7f\ufffd]+/;
const withoutNoise = (line: string): string =>
  line.charCodeAt(0) > 0x1f && line < '\x7f' ? line : line.replace(noise, '');

/** Nobody sends lines this long; what does is no machine. */
const LONGEST_LINE = 1 << 20;
const EMPTY = Buffer.alloc(0);

const transferEnd = (data: Buffer, at: number): number => {
  if (data.length - at < 4) return OPEN;
  const [sum, low, high] = [data[at + 1], data[at + 2], data[at + 3]];
  if (sum !== ((TRANSFER_FRAME.head + low + high) & 0xff)) return NONE;
  const end = at + 6 + low + (high << 8);
  if (data.length < end) return OPEN;
  const payloadSum = checkSumBytes(data.subarray(at + 4, end - 2)) & 0xff;
  return data[end - 1] === TRANSFER_FRAME.tail && data[end - 2] === payloadSum ? end : NONE;
};

const frameEnd = (data: Buffer, at: number): number => {
  for (let end = at + 1; end < data.length; end++) {
    const byte = data[end];
    if (byte === BYTE_FRAME.tail) return isMatchF0F7(data.subarray(at, end + 1), data[end - 1]) ? end + 1 : NONE;
    if (byte > 0x7f) return NONE;
  }
  return OPEN;
};

/** Where the frame ends that begins here. */
const endOfFrame = (data: Buffer, at: number): number => {
  if (data[at] === TRANSFER_FRAME.head) return transferEnd(data, at);
  return data[at] === BYTE_FRAME.head ? frameEnd(data, at) : NONE;
};

/**
 * Makes messages of a machine's bytes, which come in any pieces: lines, and frames that may stand in the middle of a
 * line. A piece's frames are heard before its lines. What turns out to be no frame is text.
 */
export class MessageReader {
  private text: Buffer = EMPTY;
  /** From the head of a frame whose end isn't there yet. */
  private open: Buffer = EMPTY;
  private openSince = 0;
  private timer: NodeJS.Timeout | undefined;

  constructor(
    private readonly hearer: MessageHearer,
    /** Milliseconds of silence after which a frame whose rest doesn't come was text; at the latest five times as long. */
    private readonly patience = 50,
  ) {}

  push(chunk: Buffer): void {
    clearTimeout(this.timer);
    this.read(this.open.length ? Buffer.concat([this.open, chunk]) : chunk, this.open.length > 0);
  }

  /** Forgets what has begun. */
  reset(): void {
    clearTimeout(this.timer);
    this.text = this.open = EMPTY;
  }

  private read(data: Buffer, wasOpen: boolean, from = 0): void {
    const text = [this.text];
    let done = 0;
    this.open = EMPTY;
    for (let at = from; at < data.length;) {
      const end = endOfFrame(data, at);
      if (end === NONE) {
        at++;
        continue;
      }
      text.push(data.subarray(done, at));
      if (end === OPEN) this.wait(data.subarray(at), wasOpen && at === 0);
      else this.hear(data.subarray(at, end));
      at = done = end === OPEN ? data.length : end;
    }
    text.push(data.subarray(done));
    this.text = Buffer.concat(text);
    this.splitLines();
  }

  private hear(frame: Buffer): void {
    if (frame[0] === TRANSFER_FRAME.head) this.hearer.transfer(frame);
    else this.hearer.frame(frame);
  }

  private splitLines(): void {
    let start = 0;
    for (let end = this.text.indexOf(10); end !== -1; end = this.text.indexOf(10, start)) {
      this.hearer.line(withoutNoise(this.text.toString('utf8', start, end)));
      start = end + 1;
    }
    this.text = this.text.length - start > LONGEST_LINE ? EMPTY : this.text.subarray(start);
  }

  private wait(open: Buffer, isSame: boolean): void {
    this.open = Buffer.from(open);
    if (!isSame) this.openSince = performance.now();
    const rest = this.openSince + 5 * this.patience - performance.now();
    const due = performance.now() + Math.min(this.patience, rest);
    const giveUp = () => {
      const broken = this.open;
      // An answer to a file transfer that was cut off holds no line.
      const isTransfer = broken.length >= 4 && broken[0] === TRANSFER_FRAME.head && !broken.includes(10);
      if (isTransfer) this.open = EMPTY;
      else this.read(broken, false, 1);
    };
    // When the process itself was busy, the rest may wait to be read.
    const judge = () => {
      if (performance.now() - due > this.patience / 2) this.timer = setTimeout(giveUp, this.patience);
      else giveUp();
    };
    this.timer = setTimeout(judge, Math.max(0, due - performance.now()));
  }
}
