import { nextTick, ref, watch, type Ref } from 'vue';
import { PROCESSING_EVENT, PROCESSING_STEP_NAMES } from '@/protocol/processing';
import { hasOwnJob, machine, processStatusOf } from '../machine';
import { useProcessingStore } from './processing-store';

const { BEFORE_START, CANCEL_PROCESS, FINISH_PROCESS, START_PROCESS, PAUSE_PROCESS } = PROCESSING_EVENT;
/** Any of these means that the machine has the job. */
const JOB_STATES: unknown[] = [BEFORE_START, START_PROCESS, PAUSE_PROCESS, CANCEL_PROCESS, FINISH_PROCESS];
const ENDED: unknown[] = [CANCEL_PROCESS, FINISH_PROCESS];

const fitView = () => window.postMessage({ type: 'fitToObject' }, location.origin);

/** What the machine is doing with the job, as the screens show it. */
export function useProcessStatus(isCurrentTask: () => boolean, isVisible: () => boolean): Ref<PROCESSING_EVENT> {
  const store = useProcessingStore();
  const status = ref<PROCESSING_EVENT>(BEFORE_START);
  const read = () => processStatusOf(machine.ext, machine.info.currentStatus) ?? status.value;
  const isReminded = () => Boolean(machine.ext?.reactiveData.processing.pressButtonRemindVisible);

  watch([() => machine.info.currentStatus, () => machine.info.taskId], async () => {
    const { ext } = machine;
    if (!ext || !(isCurrentTask() || isVisible()) || !hasOwnJob(ext)) return;
    ext.updateReactiveData('processing.pressButtonRemindVisible', false);
    const now = read();
    // A machine that rests again says no longer how its job has ended.
    if (!ENDED.includes(status.value) || JOB_STATES.includes(now)) status.value = now;
    if (status.value === BEFORE_START) fitView();
    // A machine may begin before the whole file is there: it has to be stoppable from then on. How the job before this
    // one has ended says nothing: a machine that is lost now has no job.
    if (store.currentState.stepName === PROCESSING_STEP_NAMES.UPLOAD && JOB_STATES.includes(now))
      store.enterProcessing(ext);
    if (!ENDED.includes(status.value) || ext.noResetTaskId) return;
    const { instanceId } = machine;
    await nextTick();
    store.updateTaskId(instanceId, '');
  });
  watch(isReminded, isShown => isShown && (status.value = BEFORE_START));
  watch(status, now => {
    const { ext } = machine;
    const { stepName, totalTime = -1 } = store.currentState;
    if (ENDED.includes(now) && ext && !ext.isInProcessing && isVisible() && !stepName)
      Object.assign(store.data[machine.instanceId] ?? {}, { hasGenerateTotalTime: totalTime });
    if (now === START_PROCESS || now === FINISH_PROCESS) fitView();
  });
  // A job that has just arrived, or whose screens open again: what the machine says now counts.
  watch(
    () => [isVisible(), store.currentState.stepName],
    () => {
      if (!isVisible() || store.currentState.stepName !== PROCESSING_STEP_NAMES.PROCESSING || !isCurrentTask()) return;
      const now = read();
      status.value = isReminded() || !JOB_STATES.includes(now) ? BEFORE_START : now;
    },
  );
  return status;
}
