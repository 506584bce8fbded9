import { createReadStream } from 'node:fs';
import { access } from 'node:fs/promises';
import { createInterface } from 'node:readline';
import { dataPath } from '../../files/data-paths';
import { fileHelper } from '../../files/file-helper';
import type { Progress, UploadRequest } from './file-transfer';
import type { MachinePort } from './machine-port';

/** Lines that a machine takes at once. */
const MAX_LENGTH = 30;

const linesOf = (text: string) => (text === '' ? [] : text.split('\n'));

/**
 * Streams a job line by line to a machine that keeps no files. A machine answers "ok" when a line has been carried out,
 * which may take minutes: so a batch waits without limit, until it is answered, stopped, or the port has closed.
 */
export class GcodeLineSender {
  isSending = false;
  /** Why the running job has ended early. */
  private end: Error | undefined;
  private onEnd = () => {};

  constructor(private readonly port: MachinePort) {}

  /** Ends the job at once: what the machine hasn't got yet never goes out. */
  close(): void {
    this.endWith('cancel upload');
  }

  async uploadFile(request: UploadRequest, onProgress?: Progress): Promise<void> {
    if (this.isSending) throw new Error('A job is already being sent.');
    if (!request.name) throw new Error('The job has no name.');
    const path = dataPath(request.name);
    const onClose = () => this.endWith('The machine was disconnected.');
    this.isSending = true;
    this.end = undefined;
    this.port.once('close', onClose);
    try {
      await access(path);
      const { headCode = '', tailCode = '' } = request;
      const [head, tail] = [linesOf(headCode), linesOf(tailCode)];
      const total = head.length + (await fileHelper.countLinesInFile(path)) + tail.length;
      let done = 0;
      const onDone = () => onProgress?.(Math.min(1, ++done / total));
      let batch: string[] = [];
      for await (const line of this.lines(head, path, tail)) {
        batch.push(line);
        if (batch.length < MAX_LENGTH) continue;
        await this.sendBatch(batch, onDone);
        batch = [];
      }
      if (batch.length > 0) await this.sendBatch(batch, onDone);
    } finally {
      this.port.off('close', onClose);
      this.isSending = false;
    }
  }

  private endWith(reason: string): void {
    this.end ??= new Error(reason);
    this.onEnd();
  }

  private async *lines(head: string[], path: string, tail: string[]): AsyncGenerator<string> {
    yield* head;
    const input = createReadStream(path);
    try {
      yield* createInterface({ input, crlfDelay: Infinity });
    } finally {
      input.destroy();
    }
    yield* tail;
  }

  private async sendBatch(lines: string[], onDone: () => void): Promise<void> {
    let open = lines.length;
    let stopListening = () => {};
    try {
      await new Promise<void>((resolve, reject) => {
        if (this.end) throw this.end;
        this.onEnd = () => reject(this.end);
        stopListening = this.port.subject.subscribe(message => {
          if (typeof message !== 'string' || message.replace(/[\r\n]/g, '') !== 'ok') return;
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
