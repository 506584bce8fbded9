import { NetworkSide, SerialSide, SimulatedMachine, type ModelName } from '../../../simulator/machine';
import { COMMAND } from '../../../src/protocol/machine-commands';

/** So slow that no job ends by itself. */
const SLOW = 0.001;

/** A machine and the way to it. */
export abstract class Site {
  readonly machine: SimulatedMachine;
  /** Prints that somebody has ended. */
  readonly ended = new Set<string>();

  constructor(
    readonly name: string,
    readonly model: ModelName,
  ) {
    this.machine = new SimulatedMachine({ speed: SLOW, name, model });
  }

  abstract readonly address: string;
  abstract readonly type: 'SERIAL' | 'WIFI';
  abstract cut(): Promise<unknown>;
  abstract mend(): Promise<unknown>;
  abstract dispose(): Promise<unknown>;

  get isPrinter(): boolean {
    return this.model === 'KM410';
  }
  get isAtWork(): boolean {
    return this.machine.work.isAt('START_PROCESS', 'PAUSE_PROCESS');
  }
  /** With a job that it got from another computer. */
  async beginElsewhere(): Promise<void> {
    const way = async function* () {
      yield Buffer.from('G1X100F600S50\n');
    };
    await this.machine.store(`theirs-${Date.now()}.gcode`, way());
    this.machine.answer(COMMAND.start);
  }
  /** The job that it works on, or has worked on last. */
  get job(): string {
    return this.machine.work.status.taskId;
  }
  /** What its own button would begin. */
  get kept(): string {
    return this.machine.job?.name.replace(/\.\w+$/, '') ?? '';
  }
  get waiting(): string[] {
    return (this.machine.prints?.list ?? []).filter(({ status }) => status === 'WAIT_PRINT').map(one => one.taskId);
  }
  /** What nobody may change who means another machine. */
  get summary(): string {
    const { status } = this.machine.work.status;
    if (status === 'FRAME_WORKING') return status;
    return this.isAtWork ? [status, this.job, ...this.waiting].join(' ') : 'at rest';
  }
}

export class CableSite extends Site {
  readonly side = new SerialSide(this.machine);
  readonly address = this.side.path;
  readonly type = 'SERIAL';
  cut = () => this.side.unplug();
  mend = () => this.side.plug();
  dispose = () => this.side.dispose();
}
export class NetworkSite extends Site {
  readonly type = 'WIFI';
  readonly side: NetworkSide;
  constructor(
    name: string,
    model: ModelName,
    readonly address: string,
  ) {
    super(name, model);
    this.side = new NetworkSide(this.machine, address);
  }
  /** It comes back by itself. */
  cut = async () => this.side.cutOff();
  mend = async () => {};
  dispose = () => this.side.close();
}
