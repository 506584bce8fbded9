import type { Contexts } from '@/devices/extension/contexts';
import type { TaskRecord } from '@/protocol/tasks';
import { PROCESSING_EVENT } from '@/protocol/processing';
import type { Print } from '@/protocol/machine-commands';

/** One print is one piece of film here. */
const ONE_FRAME = { frameIndex: 1, printNum: 1 };
/** This printer has no heater that would still be at work. */
const HEATED = { heatStatus: 2 };

const dateOf = (moment: number) =>
  new Date(moment).toLocaleString(undefined, { dateStyle: 'short', timeStyle: 'short' });

/**
 * Keeps the application's list of jobs true to what the printer says of its prints. Every page with this printer does
 * so: the one that began a print may have been closed.
 */
export class PrintList {
  private told = new Map<string, string>();

  constructor(private readonly contexts: Contexts) {}

  async add(record: TaskRecord): Promise<void> {
    const { postMessageToMain, commonEventNames } = this.contexts.deviceContext;
    const { WAIT_PRINT: currentStatus } = PROCESSING_EVENT;
    const place = { index: 1, total: 1, timeUse: 0, countTime: false };
    await postMessageToMain(commonEventNames.AddDTTask, { ...record, ...place, currentStatus, isTjTask: true });
  }

  async follow(prints: Print[]): Promise<void> {
    const waiting = prints.filter(({ status }) => status === PROCESSING_EVENT.WAIT_PRINT);
    const records = prints.map(print => ({
      id: print.taskId,
      currentStatus: print.status,
      timeUse: Math.floor(print.time) * 1000,
      ...ONE_FRAME,
      ...(waiting.includes(print) && { index: waiting.indexOf(print) + 1, total: waiting.length }),
      ...(print.ended && { finishTime: dateOf(print.ended), ...HEATED }),
    }));
    const before = this.told;
    this.told = new Map(records.map(record => [record.id, JSON.stringify(record)]));
    await this.update(records.filter(({ id }) => before.get(id) !== this.told.get(id)));
  }

  /** The printer knows nothing of it any more. */
  async drop(id: string): Promise<void> {
    if (this.told.has(id)) return;
    const { CANCEL_PROCESS: currentStatus } = PROCESSING_EVENT;
    await this.update([{ id, currentStatus, finishTime: dateOf(Date.now()) }]);
  }

  private async update(records: TaskRecord[]): Promise<void> {
    const { postMessageToMain, commonEventNames } = this.contexts.deviceContext;
    if (records.length) await postMessageToMain(commonEventNames.UpdateDTTasks, records);
  }
}
