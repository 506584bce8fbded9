/*
 * Keeps tasks until the guide is over and then runs those of the connected machine. Tasks of other
 * machines stay in the list for a later call.
 */
import { shallowRef } from 'vue';
import { delay } from '@/platform/async';
import { logger } from '@/platform/logger';
import { neighbours } from '@/project/neighbours';

interface AfterGuideTask {
  taskName: string;
  snCode: string;
  task: () => unknown;
}

const TASK_DELAY = 200;

/** What has to wait until nobody is led through the page, each for one machine. */
export function useAfterGuide() {
  const afterGuideTasks = shallowRef<AfterGuideTask[]>([]);

  function setAfterGuideTask(taskName: string, snCode: string, task: () => unknown): void {
    // Name and serial code together identify a task; a second one with the same pair is dropped
    // and the first stays.
    if (!afterGuideTasks.value.some(one => one.taskName === taskName && one.snCode === snCode))
      afterGuideTasks.value = [...afterGuideTasks.value, { taskName, snCode, task }];
  }

  async function runAfterGuideTasks(): Promise<void> {
    const snCode = neighbours.device.ext?.deviceInfo.snCode ?? '';
    const due = afterGuideTasks.value.filter(task => task.snCode === snCode);
    // Due tasks leave the list before the delay, so a second call in the meantime doesn't run them
    // again.
    afterGuideTasks.value = afterGuideTasks.value.filter(task => !due.includes(task));
    await Promise.all(
      due.map(async ({ task, taskName }) => {
        await delay(TASK_DELAY);
        try {
          await task();
        } catch (error) {
          // Caught for each task, so one failure neither stops the others nor rejects the whole
          // call.
          logger.error('=> after guide', taskName, error);
        }
      }),
    );
  }

  return { afterGuideTasks, setAfterGuideTask, runAfterGuideTasks };
}
