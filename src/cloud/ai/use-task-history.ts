import { computed, ref } from 'vue';
import { deepCopy } from '@/canvas/model/deep-copy';
import { logger } from '@/platform/logger';
import { getLocalUToken } from '@/platform/services/environment';
import { getHistory, getHistoryStatus, historyPageSize } from './ai-service';
import { historyStatusMap, type HistoryTask } from './panel-types';

const { line, pending, success, fail } = historyStatusMap;
const isRunning = ({ status }: Pick<HistoryTask, 'status'>) => status === line || status === pending;
const countPages = (tasks: number) => Math.max(1, Math.ceil(tasks / historyPageSize));

const uniqueListById = <Item extends { id: unknown }>(list: readonly Item[]): Item[] => [
  ...new Map(list.map(item => [item.id, item])).values(),
];

interface Surroundings {
  /** Whose tasks are listed unless told. */
  findScene: () => string;
  /** What has failed was given back. */
  initUserCredits: () => Promise<void>;
}

/** The pictures that the user has had made, page by page, and those that are being made. */
export function useTaskHistory({ findScene, initUserCredits }: Surroundings) {
  /** Tasks that are still followed. */
  const loopList = ref<string[]>([]);
  /** Tasks begun here since the history was last loaded anew. */
  const curCreateList = ref<string[]>([]);
  const historyList = ref<HistoryTask[]>([]);
  const historyLoading = ref(false);
  const historyPage = ref(1);
  const historyTotalPage = ref(1);
  const historyTotalCount = ref(0);

  async function getHistoryList({ scene, isFresh = false }: { scene?: string; isFresh?: boolean } = {}): Promise<void> {
    if (historyLoading.value) return;
    if (isFresh) {
      historyPage.value = historyTotalPage.value = 1;
      historyList.value = [];
      curCreateList.value = [];
    }
    if (historyPage.value > historyTotalPage.value) return;
    historyLoading.value = true;
    const page = historyPage.value;
    const token = getLocalUToken();
    const isOthers = () => token !== getLocalUToken();
    try {
      const { data } = await getHistory({
        scene: scene ?? findScene(),
        page_number: page,
        page_size: historyPageSize,
      });
      if (isOthers()) return;
      historyTotalCount.value = data.totalCount;
      historyTotalPage.value = countPages(data.totalCount);
      historyList.value = uniqueListById([...historyList.value, ...(data.list as HistoryTask[])]);
      loopList.value = historyList.value.filter(isRunning).map(({ id }) => id);
      // A task that was begun meanwhile has set it anew.
      historyPage.value = page + 1;
    } catch (error) {
      logger.error('=> AI history', error);
    } finally {
      historyLoading.value = false;
      // Whoever has signed in meanwhile waits for their own pictures.
      if (isOthers() && getLocalUToken()) await getHistoryList({ scene, isFresh: true });
    }
  }

  /** The list then holds the service's first page, so that the next one follows without a gap. */
  function createHistoryItem(task: HistoryTask): void {
    curCreateList.value = [...curCreateList.value, task.id];
    loopList.value = [...loopList.value, task.id];
    historyList.value = [deepCopy(task), ...historyList.value.slice(0, historyPageSize - 1)];
    historyTotalCount.value++;
    historyTotalPage.value = countPages(historyTotalCount.value);
    historyPage.value = 2;
  }

  async function loopHistoryList(): Promise<void> {
    let found: HistoryTask[];
    try {
      ({ data: found } = await getHistoryStatus({ task_ids: loopList.value }));
    } catch (error) {
      logger.warn('=> AI history: states', error);
      return;
    }
    for (const state of found) {
      const task = historyList.value.find(({ id }) => id === state.id);
      if (!task) continue;
      if (task.status === state.status) task.estimated_duration = Number(state.estimated_duration) || 0;
      else {
        task.status = state.status;
        if (state.status === fail) task.failed_code = state.failed_code;
        if (state.status === success) task.result = state.result;
      }
    }
    const ended = found.filter(state => !isRunning(state)).map(({ id }) => id);
    if (!ended.length) return;
    // Others may have been begun while the service was asked.
    loopList.value = loopList.value.filter(id => !ended.includes(id));
    await initUserCredits().catch((error: unknown) => logger.warn('=> AI credits', error));
  }

  /** Gives the function that brings the task back to its place. */
  function takeHistoryItem(id: string): () => void {
    const place = historyList.value.findIndex(task => task.id === id);
    const [task] = place < 0 ? [] : historyList.value.splice(place, 1);
    return () => void (task && historyList.value.splice(place, 0, task));
  }

  return {
    loopList,
    curCreateList,
    historyList,
    historyLoading,
    historyPage,
    historyTotalPage,
    historyTotalCount,
    isHistoryFinished: computed(() => historyPage.value > historyTotalPage.value),
    getHistoryList,
    createHistoryItem,
    loopHistoryList,
    takeHistoryItem,
  };
}
