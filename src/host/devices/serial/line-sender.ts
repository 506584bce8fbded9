import { createReadStream } from 'node:fs';
import { access } from 'node:fs/promises';
import { dataPath } from '../../files/data-paths';
import { countLinesInFile } from '../../files/gcode-files';
import type { MachineMessage } from '../machine-commands';
import type { Progress, UploadRequest } from './file-transfer';
import type { MachinePort } from './machine-port';

/** Lines that a machine takes at once. */
const MAX_LENGTH = 30;

/** What a machine says when it has carried a line out. */
export const isConfirmation = (message: MachineMessage): boolean => message === 'ok' || message === 'ok\r';

const linesOf = (text: string) => (text === '' ? [] : text.split('\n'));

/** A file's lines, many at a time. */
async function* linesOfFile(path: string): AsyncGenerator<string[]> {
  let rest = '';
  for await (const part of createReadStream(path, 'utf8') as AsyncIterable<string>) {
    const lines = (rest + part).split(/\r?\n/);
    rest = lines.pop()!;
    yield lines;
  }
  if (rest) yield [rest];
}

async function* batchesOf(...sources: (string[][] | AsyncGenerator<string[]>)[]): AsyncGenerator<string[]> {
  let batch: string[] = [];
  for (const source of sources) {
    for await (const lines of source) {
      for (const line of lines) {
        if (batch.push(line) < MAX_LENGTH) continue;
        yield batch;
        batch = [];
      }
    }
  }
  if (batch.length > 0) yield batch;
}

/**
 * Streams a job line by line to a machine that keeps no files. A machine answers "ok" when a line has been carried out,
 * which may take minutes: so a batch waits without limit, until it is answered, stopped, or the port has closed.
 */
export class GcodeLineSender {
  sending = false;
  /** Why the running job has ended early. */
  private end: Error | undefined;
  private onEnd = () => {};

  constructor(private readonly port: MachinePort) {}

  /** Ends the job at once: what the machine hasn't got yet never goes out. */
  close(): void {
    this.endWith('cancel upload');
  }

  async uploadFile(request: UploadRequest, onProgress?: Progress): Promise<void> {
    if (this.sending) throw new Error('A job is already being sent.');
    if (!request.name) throw new Error('The job has no name.');
    const path = dataPath(request.name);
    const onClose = () => this.endWith('The machine was disconnected.');
    this.sending = true;
    this.end = undefined;
    this.port.once('close', onClose);
    try {
      await access(path);
      const { headCode = '', tailCode = '' } = request;
      const [head, tail] = [linesOf(headCode), linesOf(tailCode)];
      const total = head.length + (await countLinesInFile(path)) + tail.length;
      let done = 0;
      const onDone = () => onProgress?.(Math.min(1, ++done / total));
      for await (const batch of batchesOf([head], linesOfFile(path), [tail])) await this.sendBatch(batch, onDone);
    } finally {
      this.port.off('close', onClose);
      this.sending = false;
    }
  }

  private endWith(reason: string): void {
    this.end ??= new Error(reason);
    this.onEnd();
  }

  private async sendBatch(lines: string[], onDone: () => void): Promise<void> {
    let open = lines.length;
    let stopListening = () => {};
    try {
      await new Promise<void>((resolve, reject) => {
        if (this.end) throw this.end;
        this.onEnd = () => reject(this.end);
        stopListening = this.port.subject.subscribe(message => {
          if (!isConfirmation(message)) return;
          onDone();
          if (--open === 0) resolve();
        });
        this.port.write(`${lines.join('\n')}\n`);
      });
    } finally {
      this.onEnd = () => {};
      stopListening();
    }
  }
}
