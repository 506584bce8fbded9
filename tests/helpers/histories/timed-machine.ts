import { COMMAND } from '@/protocol/machine-commands';
import type { KeptFile } from '../../../simulator/machine/file-writer';
import { SimulatedMachine } from '../../../simulator/machine/machine';

const STEP = 500;

/** Its jobs take as many seconds as their files have lines. */
export class TimedMachine extends SimulatedMachine {
  protected override async run({ lines }: KeptFile, run: number, isFrame: boolean): Promise<void> {
    const { work } = this;
    for (let done = 0; isFrame || done < lines;) {
      await new Promise(goOn => setTimeout(goOn, STEP));
      if (!work.isRunning(run)) return;
      if (!isFrame && !work.isAt('START_PROCESS')) continue;
      if (!isFrame) done += STEP / 1000;
      work.progress(isFrame ? 0 : done / lines, done);
    }
    work.end('FINISH_PROCESS');
  }

  /** It knows its last file, and nothing else. */
  startAnew(): void {
    this.prints?.clear();
    this.answer(COMMAND.stop);
    this.work.begin('IDLE', '');
  }
}
