/*
 * Lets a package read and steer the job through the processing store, which another feature
 * supplies and which may be absent. Calls then do nothing and the total time reads 0. Some methods
 * act on the current job, others on the record of the machine that is passed in.
 */
import type { DeviceExtension } from '@/project/device-extension';
import { neighbours } from '@/project/neighbours';

/**
 * Looked up anew at each call, so a store that is supplied later is still found.
 */
const store = () => neighbours.job.useProcessingStore?.();

/** The job that is prepared or made, and its clock. */
export const job = {
  get processingStore() {
    return store();
  },
  get generateTotalTime(): number {
    return store()?.currentState.hasGenerateTotalTime ?? 0;
  },

  startJob: async () => neighbours.job.start?.(),
  calculateGcode: (options = { isExportGcode: false }) => store()?.calculateGcode(options),
  uploadGcode: (options?: { autoStart?: boolean }) => store()?.uploadGcode(options),
  callProcessing: (instanceId: string, taskId: string) => store()?.callProcessing(instanceId, taskId),
  updateStepName: (step: string) => store()?.updateStepName(step),
  resetProcessingState(force = false): void {
    // Unless forced, a reset happens just in the step PROCESSING, so a job in preparation is kept.
    if (force || store()?.currentState.stepName === 'PROCESSING') store()?.reset();
  },
  updateBuildParams(_params: unknown): void {},

  updateTotalTime(time: number, calculating?: boolean, reset?: boolean): void {
    const jobs = store();
    if (reset && jobs) {
      // The old clock is stopped and cleared before the new time is set below; the other way round
      // the reset could wipe it.
      jobs.pauseTimer();
      jobs.resetTimer();
      jobs.resetTimeUse();
      jobs.resetHasGenerateTotalTime();
    }
    jobs?.updateTotalTime(time, calculating);
  },
  changeProcessTime({ instanceId }: DeviceExtension, time: number): void {
    const record = store()?.data[instanceId];
    if (record) record.hasGenerateTotalTime = time;
  },
  resetTimer({ instanceId }: DeviceExtension): void {
    const record = store()?.data[instanceId];
    if (!record) return;
    record.timer?.reset();
    record.timer = null;
  },
  correctTime: async (ext: DeviceExtension) => neighbours.device.correctTime?.(ext),
};
