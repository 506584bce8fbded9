import { EventEmitter } from 'node:events';
import { writeSync } from 'node:fs';
import { access } from 'node:fs/promises';
import type { SerialPort } from 'serialport';
import type { MachineMessage } from '../machine-commands';
import { MessageStream } from '../message-stream';
import { MessageReader } from './message-reader';

const MACHINE_BAUD = 230_400;
const OPEN_TIMEOUT = 2000;
const LOSS_INTERVAL = 500;

interface PortEvents {
  /** Once for each opening, whoever closed it. */
  close: [reason?: Error | null];
  error: [Error];
}

/** A serial port with a machine behind it. It can be opened again after it was closed. */
export class MachinePort extends EventEmitter<PortEvents> {
  /** Lines, and the frames that answer framed commands. */
  readonly subject = new MessageStream<MachineMessage>();
  /** The frames alone. */
  readonly frames = new MessageStream<Buffer>();
  /** Frames that answer a file transfer. */
  readonly transfers = new MessageStream<Buffer>();
  private port: SerialPort | undefined;
  private opening: Promise<void> | undefined;
  private readonly reader = new MessageReader({
    line: text => this.subject.next(text),
    frame: frame => {
      this.frames.next(frame);
      this.subject.next(new Uint8Array(frame));
    },
    transfer: frame => this.transfers.next(frame),
  });

  constructor(
    readonly path: string,
    readonly baudRate = MACHINE_BAUD,
  ) {
    super();
  }

  get isOpen(): boolean {
    return this.port?.isOpen ?? false;
  }

  /** An open port counts as open at once. */
  open(): Promise<void> {
    if (this.isOpen) return Promise.resolve();
    this.opening ??= this.openNow().finally(() => (this.opening = undefined));
    return this.opening;
  }

  async close(): Promise<void> {
    await this.opening?.catch(() => {});
    const { port } = this;
    if (port?.isOpen) await new Promise<void>(resolve => port.close(() => resolve()));
  }

  /** A failed write is an "error" event; whoever waits for an answer hears by the time-out. */
  write(data: string | Uint8Array): void {
    if (!this.port?.isOpen) throw new Error(`The port ${this.path} is not open.`);
    this.port.write(typeof data === 'string' ? data : Buffer.from(data.buffer, data.byteOffset, data.length));
  }

  private async openNow(): Promise<void> {
    const { SerialPort } = await import('serialport');
    const port = new SerialPort({ path: this.path, baudRate: this.baudRate, lock: false, autoOpen: false });
    await new Promise<void>((resolve, reject) => {
      let isLate = false;
      const timer = setTimeout(() => {
        isLate = true;
        reject(new Error('ensure port open timeout.'));
      }, OPEN_TIMEOUT);
      port.open(error => {
        clearTimeout(timer);
        // Nobody would close it any more.
        if (isLate && !error) port.close(() => {});
        if (error) reject(error);
        else resolve();
      });
    });
    writeAtOnce(port);
    this.port = port;
    this.reader.reset();
    port.on('data', (bytes: Buffer) => this.reader.push(bytes));
    port.on('error', error => {
      console.error('=> serial port error', this.path, error);
      if (port.isOpen && this.listenerCount('error') > 0) this.emit('error', error);
    });
    const stopWatching = this.watchForLoss(port);
    port.once('close', (reason?: Error | null) => {
      stopWatching();
      this.reader.reset();
      if (this.port === port) this.port = undefined;
      this.emit('close', reason);
    });
    if (process.platform === 'darwin') await resetBoard(port);
  }

  /** An idle port isn't always told that its device has gone, but then its file has gone too. */
  private watchForLoss(port: SerialPort): () => void {
    if (process.platform === 'win32') return () => {};
    const timer = setInterval(async () => {
      const isThere = await access(this.path).then(
        () => true,
        () => false,
      );
      if (!isThere && port.isOpen) port.close(() => {});
    }, LOSS_INTERVAL);
    return () => clearInterval(timer);
  }
}

/**
 * The library writes in a thread, and all of them may be waiting for a slow disk when a machine is to be stopped. The
 * port itself never keeps anybody waiting: it takes what it has room for.
 */
const writeAtOnce = ({ port: binding }: SerialPort): void => {
  if (!binding || process.platform === 'win32') return;
  const writeRest = binding.write.bind(binding);
  binding.write = async (bytes: Buffer) => {
    let written = 0;
    try {
      written = writeSync((binding as unknown as { fd: number }).fd, bytes);
    } catch {
      // It is full, or gone: the library knows what to do.
    }
    if (written < bytes.length) await writeRest(bytes.subarray(written));
  };
};

/** Machines on a Mac wait for this pulse before they answer. */
const resetBoard = async (port: SerialPort): Promise<void> => {
  const set = (rts: boolean) => new Promise<void>(resolve => port.set({ dtr: false, rts }, () => resolve()));
  await set(true);
  await new Promise(resolve => setTimeout(resolve, 0.1));
  await set(false);
};
