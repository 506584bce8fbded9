import type { Contexts } from '@/devices/extension/contexts';
import type { TaskRecord } from '@/protocol/tasks';
import { PROCESSING_EVENT } from '@/protocol/processing';
import type { Print } from '@/protocol/machine-commands';

/** What the list of jobs can't hear from the printer: prints that it doesn't have yet, or never got. */
export class PrintList {
  private known = new Set<string>();

  constructor(private readonly contexts: Contexts) {}

  async add(record: TaskRecord): Promise<void> {
    const { postMessageToMain, commonEventNames } = this.contexts.deviceContext;
    const { WAIT_PRINT: currentStatus } = PROCESSING_EVENT;
    const place = { index: 1, total: 1, timeUse: 0, countTime: false };
    await postMessageToMain(commonEventNames.AddDTTask, { ...record, ...place, currentStatus, isTjTask: true });
  }

  follow(prints: Print[]): void {
    this.known = new Set(prints.map(({ taskId }) => taskId));
  }

  /** The printer knows nothing of it. */
  async drop(id: string): Promise<void> {
    if (this.known.has(id)) return;
    const { postMessageToMain, commonEventNames } = this.contexts.deviceContext;
    const finishTime = new Date().toISOString();
    const { CANCEL_PROCESS: currentStatus } = PROCESSING_EVENT;
    await postMessageToMain(commonEventNames.UpdateDTTasks, [{ id, currentStatus, finishTime }]);
  }
}
