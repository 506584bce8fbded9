import { useMessage } from 'naive-ui';
import { ref } from 'vue';
import { cancelQuestion } from '@/processing/job/headers/cancel-question';
import { type CancelAnswer, restAfterChange } from '@/processing/job/headers/stop-job';
import { PROCESSING_EVENT } from '@/protocol/processing';
import type { TaskRecord } from '@/protocol/tasks';
import { t } from '@/texts';
import { useKvxDialog } from '@/ui';
import * as orders from './task-orders';

const {
  START_PROCESS,
  PAUSE_PROCESS,
  BEFORE_START,
  DISCONNECT,
  WAIT_PRINT,
  RIP_FILE,
  TRANSFERRING,
  PRINTING,
  PAUSED,
  WAIT_START,
} = PROCESSING_EVENT;

interface Action {
  states: unknown[];
  icon: 'device-cancel-task' | 'device-pause-task' | 'device-goon' | 'device-moveout';
  label: string;
  run: (task: TaskRecord) => unknown;
  isCancel?: boolean;
}

interface TaskList {
  tasks: () => readonly TaskRecord[];
  /** It names the job in a question: another row may have come under the hand that pressed. */
  titleOf(task: TaskRecord): string;
  onQuestion(isOpen: boolean): void;
  /** A job goes on, and its screens come. */
  onContinue(): void;
  onGiveUp(id: string): void;
}

/** The buttons of jobs that go on. */
export function useTaskActions({ tasks, titleOf, onQuestion, onContinue, onGiveUp }: TaskList) {
  const messages = useMessage();
  /** Jobs that are being cancelled. A machine that doesn't answer keeps no other one from being stopped. */
  const cancelled = ref(new Set<string>());

  const ask = (task: TaskRecord) =>
    new Promise<CancelAnswer>(resolve => {
      onQuestion(true);
      const dialog = useKvxDialog().warning({
        title: titleOf(task),
        ...cancelQuestion(task.currentStatus === START_PROCESS, resolve),
        onAfterLeave() {
          onQuestion(false);
          dialog.destroy();
        },
      });
    });

  /** Now: a record stays as it was when its row was pressed. */
  const statusOf = ({ id }: TaskRecord) => tasks().find(task => task.id === id)?.currentStatus;

  async function cancel(task: TaskRecord): Promise<void> {
    cancelled.value.add(task.id);
    try {
      if (!task.isTjTask) await orders.cancelJob(task, { status: () => statusOf(task), ask: () => ask(task) });
      else if ((await ask(task)) === 'cancel') await orders.cancelPrint(task);
    } finally {
      cancelled.value.delete(task.id);
    }
  }

  async function goOn(task: TaskRecord): Promise<void> {
    if (await orders.isOtherMachineBusy(task)) {
      messages.info(t('device.calderpyke.processing_tips.other_ready_tip'));
      return;
    }
    await orders.continueJob(task);
    onContinue();
    await orders.showJob(task);
  }

  const printStates = [WAIT_PRINT, RIP_FILE, TRANSFERRING, PRINTING, PAUSED, WAIT_START];
  const actions: Action[] = [
    {
      states: [PAUSE_PROCESS, BEFORE_START, START_PROCESS, ...printStates],
      icon: 'device-cancel-task',
      label: 'device.process.cancel_task',
      run: cancel,
      isCancel: true,
    },
    { states: [START_PROCESS], icon: 'device-pause-task', label: 'device.process.pause', run: orders.pauseJob },
    { states: [PAUSE_PROCESS], icon: 'device-goon', label: 'device.process.continue_task', run: goOn },
    {
      states: [DISCONNECT],
      icon: 'device-moveout',
      label: 'device.process.remove',
      run: ({ id }) => onGiveUp(id),
    },
    { states: [PRINTING], icon: 'device-pause-task', label: 'device.process.pause', run: orders.pausePrint },
    { states: [PAUSED], icon: 'device-goon', label: 'device.process.continue', run: orders.startPrint },
    { states: [WAIT_START], icon: 'device-goon', label: 'device.process.start_processing', run: orders.startPrint },
  ];

  /** The machine may be gone, and its project's tab, too. */
  async function run(work: () => Promise<unknown>): Promise<void> {
    try {
      await work();
    } catch (error) {
      orders.logFailure(error);
      messages.error(t('device.job.no_answer'));
    }
  }

  /**
   * Rows come, go and change: what lights the beam may take the place of another job's Pause, and "Remove" that of Stop as
   * the machine is lost.
   */
  const mayGoOn = restAfterChange(() =>
    tasks()
      .map(({ id, currentStatus }) => id + currentStatus)
      .join(),
  );
  function act({ icon, run: begin }: Action, task: TaskRecord, press: MouseEvent): void {
    const isBrake = icon === 'device-cancel-task' || icon === 'device-pause-task';
    if (!isBrake && !mayGoOn(press)) return;
    void run(async () => begin(task));
  }

  return {
    run,
    act,
    actionsOf: ({ currentStatus }: TaskRecord) => actions.filter(({ states }) => states.includes(currentStatus)),
    isBeingCancelled: ({ id }: TaskRecord) => cancelled.value.has(id),
  };
}
