import { calcFileCheckSum, transferFrameOf } from '../../src/host/devices/byte-frames';
import { FileWriter } from './file-writer';
import type { SimulatedMachine } from './machine';

const [HEAD, BLOCK] = [1, 2];
const [DONE, FAILED] = [0, 1];

/** Takes files that come in frames over the serial port, block after block. */
export class FileReceiver {
  /** Frames that came, repeated ones too. */
  blocks = 0;
  private file: FileWriter | undefined;
  private size = 0;
  private expected = '';
  private sum = [0, 0, 0, 0];

  constructor(
    private readonly machine: SimulatedMachine,
    private readonly send: (frame: Buffer) => void,
  ) {}

  take(frame: Buffer): void {
    const payload = frame.subarray(4, -2);
    const command = payload[3];
    const data = payload.subarray(6);
    const isRight =
      payload.readUInt16LE(4) === data.length &&
      (command === HEAD ? this.begin(data) : command === BLOCK && this.takeBlock(data));
    const answer = transferFrameOf(Buffer.from([...payload.subarray(0, 4), 1, 0, isRight ? DONE : FAILED]));
    if (this.machine.faults.badChecksum) answer[answer.length - 2] ^= 1;
    this.send(answer);
  }

  dispose(): void {
    this.file?.end();
    this.file = undefined;
  }

  private begin(data: Buffer): boolean {
    this.dispose();
    this.size = data.readUInt32LE(1);
    this.expected = data.toString('hex', 5, 9);
    this.sum = [0, 0, 0, 0];
    this.file = new FileWriter(this.machine.folder, data.toString('utf8', 9));
    return true;
  }

  private takeBlock(data: Buffer): boolean {
    this.blocks++;
    const [offset, bytes] = [data.readUInt32LE(0), data.subarray(4)];
    // It was answered before, but the answer got lost.
    if (!this.file || offset < this.file.size) return offset + bytes.length <= (this.file?.size ?? this.size);
    if (offset !== this.file.size) return false;
    this.file.write(bytes);
    calcFileCheckSum(bytes, this.sum);
    if (this.file.size < this.size) return true;
    const { file } = this;
    this.file = undefined;
    if (Buffer.from(this.sum).toString('hex') !== this.expected) {
      file.end();
      return false;
    }
    this.machine.keep(file);
    return true;
  }
}
