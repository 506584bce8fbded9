import { useIntervalFn } from '@vueuse/core';
import { cloneDeep } from 'lodash-es';
import { computed, ref, shallowRef, watch } from 'vue';
import { gtmProcessingTask } from '@/platform/analytics/application-events';
import { delay } from '@/platform/async';
import { commonViewManager, CommonViewScenes } from '@/platform/common-view-manager';
import { logger } from '@/platform/logger';
import { postMessageToMain } from '@/platform/view-messages';
import { PROCESSING_EVENT } from '@/protocol/processing';
import { MAX_HISTORY_TASKS, type TaskRecord } from '@/protocol/tasks';
import { PROJECT_VIEW_EVENT } from '@/protocol/view-events';
import { useCommonStore } from '../stores/common-store';
import { processingTasks as manager } from './instance';

const GIVEN_UP_AFTER = 30 * 60_000;
const LEAVE_TIME = 200;

/** The lists behind the task button, and whether their panel is open. */
export function useTaskList() {
  const common = useCommonStore();
  const processingTasks = shallowRef<TaskRecord[]>([]);
  const historyTasks = shallowRef<TaskRecord[]>([]);
  const isShown = ref(false);
  manager.watch(lists => {
    processingTasks.value = cloneDeep(lists.processingTasks);
    historyTasks.value = cloneDeep(lists.historyTasks.slice(0, MAX_HISTORY_TASKS));
  });

  function setTaskToHistory(id: string): void {
    const task = processingTasks.value.find(candidate => candidate.id === id);
    if (!task) return;
    void manager.setCurrentTaskToHistory(id);
    const { projectId, extInstanceId } = task;
    postMessageToMain(PROJECT_VIEW_EVENT.SetTaskToHistory, { projectId, extInstanceId, taskId: id }).catch(logger.warn);
  }

  /** Jobs whose machine stays away are given up. */
  const seenConnected = new Map<string, number>();
  useIntervalFn(() => {
    const now = performance.now();
    for (const { id, currentStatus } of processingTasks.value) {
      const last = seenConnected.get(id);
      const isLost = currentStatus === PROCESSING_EVENT.DISCONNECT;
      if (last === undefined || !isLost) seenConnected.set(id, now);
      else if (now - last >= GIVEN_UP_AFTER) setTaskToHistory(id);
    }
  }, 1000);

  const cover = (visible: boolean) =>
    commonViewManager.toggleCommonViewByScene({ key: CommonViewScenes.TaskManagement, visible });

  async function toggle(visible: boolean): Promise<void> {
    if (visible === isShown.value) return;
    isShown.value = visible;
    common.taskListViewVisible = visible;
    gtmProcessingTask({ ids: processingTasks.value.map(({ id }) => id) });
    // The strip has room for the panel before it opens, and until it has gone.
    if (!visible) await delay(LEAVE_TIME);
    if (isShown.value === visible) cover(visible);
  }
  watch(
    () => common.taskListViewVisible,
    visible => void toggle(visible),
  );

  return {
    processingTasks,
    historyTasks,
    count: computed(() => processingTasks.value.length),
    isShown,
    toggle,
    setTaskToHistory,
  };
}
