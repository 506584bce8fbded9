import type { MachineStatus } from '../../src/protocol/machine-commands';

export type MachineState = MachineStatus['status'];

/** How long a machine shows that a job has ended before it is free again. */
const SHOWN = 1000;
const REPORT = 500;

/** What the machine is doing, and who hears of it. */
export class WorkState {
  status: MachineStatus = { status: 'IDLE', progress: 0, taskId: '', time: 0 };
  /** Brings its progress up to date. */
  measure?: () => void;
  private run = 0;
  private told = 0;
  private free: NodeJS.Timeout | undefined;
  private reports: NodeJS.Timeout | undefined;

  constructor(private readonly report: () => void) {}

  isAt(...states: MachineState[]): boolean {
    return states.includes(this.status.status);
  }

  /** Gives the number by which a run knows that it is still wanted. */
  begin(status: MachineState, taskId: string): number {
    const { taskId: before, lastJob = before } = this.status;
    this.status = { status, taskId, progress: 0, time: 0, ...(status === 'FRAME_WORKING' && { lastJob }) };
    this.rest();
    // Also in the middle of a long move.
    this.reports = setInterval(() => this.isAt('START_PROCESS', 'FRAME_WORKING') && this.measure?.(), REPORT).unref();
    this.tell();
    return ++this.run;
  }

  isRunning(run: number): boolean {
    return this.run === run;
  }

  set(status: MachineState): void {
    if (this.status.status === status) return;
    this.status = { ...this.status, status };
    this.tell();
  }

  progress(progress: number, time: number): void {
    Object.assign(this.status, { progress: Math.min(1, progress), time: Math.round(time * 10) / 10 });
    this.tellSometimes();
  }

  end(status: MachineState): void {
    this.run++;
    if (status === 'FINISH_PROCESS') this.status.progress = 1;
    this.set(status);
    this.rest();
    if (status !== 'IDLE' && status !== 'SLEEP') this.free = setTimeout(() => this.set('IDLE'), SHOWN).unref();
  }

  dispose(): void {
    this.rest();
  }

  private rest(): void {
    clearTimeout(this.free);
    clearInterval(this.reports);
  }

  private tellSometimes(): void {
    if (performance.now() - this.told >= REPORT) this.tell();
  }

  private tell(): void {
    this.told = performance.now();
    this.report();
  }
}
