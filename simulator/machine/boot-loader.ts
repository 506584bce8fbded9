import { crc32 } from 'node:zlib';
import { byte2ToShort, MAIN_BOARD } from '../../src/host/devices/byte-frames';
import type { SimulatedMachine } from './machine';

const SERVICE = 97;
const numberOf = (groups: Uint8Array) => byte2ToShort([...groups].reverse()) >>> 0;

/** The boards of a machine while they get new firmware. */
export class BootLoader {
  /** Text commands of an update, in the order in which they came. */
  readonly steps: string[] = [];
  private runsApplication = true;
  /** The main board has no firmware: nobody answers for the machine, also after it was switched off and on. */
  isSilent = false;
  private image: number[] = [];
  private length = 0;
  private sum = 0;

  constructor(
    private readonly machine: SimulatedMachine,
    private readonly send: (payload: number[]) => void,
  ) {}

  /** Lines that only concern updates; nothing for any other. */
  answer(line: string): string | undefined {
    if (!/^(M222|M22|M108|M842|M849)( |$)/.test(line)) return undefined;
    this.steps.push(line);
    return line === 'M222' ? 'M222 S1' : line;
  }

  take(payload: Uint8Array): void {
    const [board = 0, service, command = 0] = payload;
    if (service === 16) return this.send([board, this.runsApplication ? 1 : 0, 3]);
    this.send([board, 21, 15]);
    if (service === 17) return this.restart();
    if (service !== SERVICE) return;
    if (command === 5) {
      this.runsApplication = false;
      this.isSilent = board === MAIN_BOARD;
    }
    if (command === 7) this.takeFile(payload);
    const rest = command === 7 ? [...payload.subarray(3, 5)] : [command === 8 && this.isWhole ? 1 : 0];
    this.send([board, SERVICE, command, ...rest]);
  }

  private get isWhole(): boolean {
    return this.image.length === this.length && crc32(Buffer.from(this.image)) === this.sum;
  }

  private takeFile(payload: Uint8Array): void {
    const block = numberOf(payload.subarray(3, 5));
    if (block === 0 && payload.length === 15) {
      this.image = [];
      this.length = numberOf(payload.subarray(5, 10));
      this.sum = numberOf(payload.subarray(10, 15));
      return;
    }
    for (let at = 7; at < payload.length; at += 2) this.image.push(payload[at] | (payload[at + 1] << 7));
  }

  private restart(): void {
    if (!this.isWhole) return;
    this.machine.install(Uint8Array.from(this.image));
    this.runsApplication = true;
    this.isSilent = false;
  }
}
