import type { MachineStatus, Print } from '../../src/protocol/machine-commands';
import type { KeptFile } from './file-writer';

/** How many ended prints a printer remembers. */
const REMEMBERED = 10;

/** What a printer has been told to print: one after the other, each by itself. */
export class PrintQueue {
  private entries: (Print & { file: KeptFile })[] = [];

  get list(): Print[] {
    return this.entries.map(({ file: _, ...print }) => print);
  }

  add(file: KeptFile, taskId: string): void {
    this.entries.push({ file, taskId, status: 'WAIT_PRINT', time: 0 });
  }

  get next(): { file: KeptFile; taskId: string } | undefined {
    return this.entries.find(({ status }) => status === 'WAIT_PRINT');
  }

  /** The print that is being worked on has changed. */
  follow({ status, taskId, time }: MachineStatus): void {
    const states = {
      START_PROCESS: 'PRINTING',
      PAUSE_PROCESS: 'PAUSED',
      CANCEL_PROCESS: 'CANCEL_PROCESS',
      FINISH_PROCESS: 'FINISH_PROCESS',
    } as const;
    if (!(status in states)) return;
    const state = states[status as keyof typeof states];
    const hasEnded = state === 'CANCEL_PROCESS' || state === 'FINISH_PROCESS';
    // The same one may wait to be printed once more, and hasn't ended then.
    const isMeant = (entry: Print) =>
      entry.taskId === taskId && !entry.ended && !(hasEnded && entry.status === 'WAIT_PRINT');
    const print = this.entries.find(isMeant);
    if (!print) return;
    Object.assign(print, { status: state, time, ...(hasEnded && { ended: Date.now() }) });
    this.forget();
  }

  withdraw(taskId: string): void {
    const print = this.entries.find(entry => entry.taskId === taskId && entry.status === 'WAIT_PRINT');
    if (print) Object.assign(print, { status: 'CANCEL_PROCESS', ended: Date.now() });
  }

  clear(): void {
    this.entries = [];
  }

  private forget(): void {
    const ended = this.entries.filter(entry => entry.ended);
    const old = new Set(ended.slice(0, -REMEMBERED));
    this.entries = this.entries.filter(entry => !old.has(entry));
  }
}
