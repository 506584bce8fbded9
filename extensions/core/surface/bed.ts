import type { Contexts } from '@/devices/extension/contexts';
import type { JobManifest } from '@/protocol/job-manifest';
import { FRAME_FILE, type MachineStatus } from '@/protocol/machine-commands';
import { PROCESSING_EVENT } from '@/protocol/processing';
import type { MachineConnection } from '../connection';
import { followJob, forgetMeasured, isMeasuredLast, noteJobOnMeasured } from './measured-here';

/** What machines call the job while they show the way round it. */
const FRAMING_ID = FRAME_FILE.replace(/\.\w+$/, '');

/** What lies on the bed of a machine, as far as its heights were measured: whoever makes something else has put that there. */
export class Bed {
  /** What the machine has made last, whoever has sent it. */
  lastJob = '';
  private isLastJobUntold = false;

  constructor(
    private readonly contexts: Contexts,
    private readonly snCode: () => string,
  ) {}

  follow(report: MachineStatus): void {
    // Whoever only shows the way round a job has changed nothing yet, but may have made a piece before, unheard. And a
    // machine that is told to begin may refuse.
    const job = report.taskId === FRAMING_ID ? report.lastJob : report.taskId;
    this.isLastJobUntold = job === undefined;
    if (job !== undefined && (report.status as string) !== PROCESSING_EVENT.BEFORE_START) this.note(job);
  }

  /**
   * Before somebody framed, another computer may have made a piece unheard. Where the firmware doesn't name it, the job that
   * the machine has got last does.
   */
  async ask(machine: MachineConnection): Promise<void> {
    if (!this.isLastJobUntold) return;
    const { name } = (await machine.storedJob().catch(() => undefined)) ?? {};
    if (name) this.note(name.replace(/\.\w+$/, ''));
  }

  private note(job: string): void {
    this.lastJob = job;
    followJob(this.snCode(), job);
  }

  /** The curved workpiece that something was made for, as its description says; nothing for all else. */
  async readMeasured(manifest: string): Promise<string | undefined> {
    const { fs } = this.contexts.deviceContext;
    if (!fs.isExists(manifest)) return undefined;
    return ((await fs.readJSON(manifest)) as Partial<JobManifest>).params?.measured;
  }

  /** Something else may lie there by now, also another computer's: the head would run into it. */
  isOther(measured: string | undefined): boolean {
    return measured !== undefined && !isMeasuredLast(measured, this.snCode());
  }

  /** What is made in any other way takes the place of a curved workpiece that was measured. */
  begin(job: string, measured: string | undefined): void {
    if (measured) noteJobOnMeasured(this.snCode(), job);
    else forgetMeasured(this.snCode());
  }
}
