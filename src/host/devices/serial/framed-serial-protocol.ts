import { setTimeout as pause } from 'node:timers/promises';
import type { MessageStream } from '../message-stream';
import type { MachinePort } from './machine-port';

export interface SendOptions {
  /** Attempts in all; 0 counts as one. */
  maxTry?: number;
  tryDelay?: number;
  timeout?: number;
}

/** Runs something until it succeeds; the last failure counts. */
export const retry = async <T>(run: () => Promise<T>, maxTry: number, delay: number): Promise<T> => {
  for (let attempt = 1; ; attempt++) {
    try {
      return await run();
    } catch (error) {
      if (attempt >= maxTry) throw error;
      await pause(delay);
    }
  }
};

/** A conversation in frames, each answered before the next one is sent. */
export abstract class FramedSerialProtocol {
  static readonly SEND_FAILED_MAX_RETRY = 3;
  static readonly SEND_FAILED_RETRY_DELAY = 1000;
  static readonly SEND_TIMEOUT = 1000;

  constructor(
    protected readonly port: MachinePort,
    protected readonly frames: MessageStream<Buffer>,
  ) {}

  /** What an answer holds for the caller. */
  protected abstract parseResponseData(frame: Buffer): Buffer;
  protected abstract checkResponseData(data: Buffer): boolean;

  protected async send(frame: Buffer, { timeout = FramedSerialProtocol.SEND_TIMEOUT }: SendOptions = {}) {
    this.checkOpen();
    const answer = this.frames.first(() => true, timeout, 'send data timeout.');
    this.port.write(frame);
    const data = this.parseResponseData(await answer);
    if (!this.checkResponseData(data)) throw new Error('response data is invalid.');
    return data;
  }

  protected sendFrameData<Options extends SendOptions>(frame: Buffer, options?: Options): Promise<Buffer> {
    const { maxTry = FramedSerialProtocol.SEND_FAILED_MAX_RETRY, tryDelay } = options ?? {};
    return retry(() => this.send(frame, options), maxTry, tryDelay ?? FramedSerialProtocol.SEND_FAILED_RETRY_DELAY);
  }

  /** The first line but "ok" must contain the command. */
  protected async writeCmdAndWaitForResponse(cmd: string, timeout = 1000): Promise<string> {
    const isLine = (message: string | Uint8Array) => typeof message === 'string' && message.trim() !== 'ok';
    this.checkOpen();
    const answer = this.port.subject.first(isLine, timeout, 'writeDataAndWaitForResponse');
    this.port.write(`${cmd}\n`);
    const line = (await answer) as string;
    if (!line.includes(cmd)) throw new Error('reject writeDataAndWaitForResponse');
    return line;
  }

  protected writeCmdAndWaitForResponseWithRetry(
    cmd: string,
    { maxTry = 3, delay = 1000, timeout = 1000 } = {},
  ): Promise<string> {
    return retry(() => this.writeCmdAndWaitForResponse(cmd, timeout), maxTry, delay);
  }

  /** Asked before anyone waits for an answer that can't come. */
  protected checkOpen(): void {
    if (!this.port.isOpen) throw new Error(`The port ${this.port.path} is not open.`);
  }
}
