import { open } from 'node:fs/promises';
import { basename } from 'node:path';
import { dataPath } from '../../files/data-paths';
import { calcFileCheckSum, len2Bytes, longToBytes, transferFrameOf } from '../byte-frames';
import { FramedSerialProtocol } from './framed-serial-protocol';
import type { MachinePort } from './machine-port';

export interface UploadRequest {
  /** Set when the machine takes a job line by line. */
  type?: unknown;
  data?: {
    /** Path below the data folder; for a framing run the G-code itself. */
    gcode?: string;
    name?: string;
  };
  isWalkBorder?: boolean;
  /** The file of a job that goes line by line. */
  name?: string;
  headCode?: string;
  tailCode?: string;
}

export type Progress = (fraction: number) => void;

const MAX_CHUNK_SIZE = 16_384;
/** A full block takes most of a second on its way, and no order to the machine can overtake it. */
const SHORT_CHUNK_SIZE = 1024;
/** A machine reports at least once a second while it works. */
const AT_WORK = 2000;
const READ_SIZE = 1 << 20;
const [FILE_TRANSFER_ID, FILE_DEVICE_ID, FILE_TRANSFER_SERVICE_ID] = [1, 1, 94];
const FILE_TRANSFER_HEAD = 0;
const [FILE_TRANSFER_CMD_HEAD, FILE_TRANSFER_CMD_BLOCK] = [1, 2];
/** Where an answer says whether it went well. */
const RESULT = 10;
const FAILED = 1;

/** Fills the buffer from a place of the content; gives how much was there. */
type Read = (buffer: Buffer, position: number) => Promise<number>;

/** Sends a whole file, which the machine keeps. Only one block of it is ever in memory. */
export class F3F4FileTransfer extends FramedSerialProtocol {
  private isCancelled = false;
  private lastReport = -Infinity;

  constructor(port: MachinePort) {
    super(port, port.transfers);
  }

  /** Takes effect after the block that is on its way. */
  cancel(): void {
    this.isCancelled = true;
  }

  async uploadFile({ data = {}, isWalkBorder }: UploadRequest, onProgress?: Progress): Promise<void> {
    const { gcode, name = 'tmp.gcode' } = data;
    if (!gcode) throw new Error('There is nothing to send.');
    if (isWalkBorder) {
      const text = Buffer.from(gcode);
      return this.sendContent(async (buffer, position) => text.copy(buffer, 0, position), name, onProgress);
    }
    const file = await open(dataPath(gcode));
    try {
      const read: Read = async (buffer, position) => (await file.read(buffer, 0, buffer.length, position)).bytesRead;
      await this.sendContent(read, name, onProgress);
    } finally {
      await file.close();
    }
  }

  protected parseResponseData(frame: Buffer): Buffer {
    return frame.subarray(RESULT, -2);
  }

  protected checkResponseData(data: Buffer): boolean {
    return data.length > 0 && data[0] !== FAILED;
  }

  /** Who works while it gets a file, because somebody has pressed its button, must be stoppable at any moment. */
  private get chunkSize(): number {
    return performance.now() - this.lastReport < AT_WORK ? SHORT_CHUNK_SIZE : MAX_CHUNK_SIZE;
  }

  private async sendContent(read: Read, name: string, onProgress?: Progress): Promise<void> {
    const stopListening = this.port.subject.subscribe(message => {
      if (typeof message === 'string') this.lastReport = performance.now();
    });
    try {
      await this.sendBlocks(read, name, onProgress);
    } finally {
      stopListening();
    }
  }

  private async sendBlocks(read: Read, name: string, onProgress?: Progress): Promise<void> {
    const { size, sum } = await this.measure(read);
    const head = [FILE_TRANSFER_HEAD, ...longToBytes(size).reverse(), ...sum, ...Buffer.from(basename(name))];
    await this.sendFrameData(this.frameOf(FILE_TRANSFER_CMD_HEAD, Buffer.from(head)));
    const block = Buffer.allocUnsafe(MAX_CHUNK_SIZE + 4);
    let position = 0;
    do {
      this.checkCancelled();
      const length = await read(block.subarray(4, 4 + this.chunkSize), position);
      if (length === 0 && size > 0) throw new Error('The file has changed while it was sent.');
      block.writeUInt32LE(position, 0);
      await this.sendFrameData(this.frameOf(FILE_TRANSFER_CMD_BLOCK, block.subarray(0, length + 4)));
      position += length;
      onProgress?.(size === 0 ? 1 : position / size);
    } while (position < size);
    this.checkCancelled();
  }

  private async measure(read: Read): Promise<{ size: number; sum: number[] }> {
    const piece = Buffer.allocUnsafe(READ_SIZE);
    const sum = [0, 0, 0, 0];
    let size = 0;
    for (let length = -1; length !== 0; size += length) {
      this.checkCancelled();
      length = await read(piece, size);
      calcFileCheckSum(piece.subarray(0, length), sum);
    }
    return { size, sum };
  }

  private frameOf(command: number, data: Uint8Array): Buffer {
    const head = [FILE_TRANSFER_ID, FILE_DEVICE_ID, FILE_TRANSFER_SERVICE_ID, command, ...len2Bytes(data.length)];
    return transferFrameOf(Buffer.concat([Buffer.from(head), data]));
  }

  private checkCancelled(): void {
    if (this.isCancelled) throw new Error('cancel upload');
  }
}
