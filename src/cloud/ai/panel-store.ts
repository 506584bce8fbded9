import { defineStore } from 'pinia';
import { computed, ref, shallowRef } from 'vue';
import { getAuthCbPage } from '@/cloud/account/auth-page';
import { deepCopy } from '@/canvas/model/deep-copy';
import { logger } from '@/platform/logger';
import { getDomain, getLocalUToken } from '@/platform/services/environment';
import { getConfig, getHistory, getHistoryStatus, getUserCurCredits, historyPageSize } from './ai-service';
import {
  historyStatusMap,
  type HistoryTask,
  type ImageMethod,
  type PanelConfig,
  type PictureStyle,
} from './panel-types';

export const ModuleKeyMap = { generate: 'GenerateModule', history: 'HistoryModule' } as const;
/** From where the panel was opened. */
export const ImagoraEnter = { Imagora: 'imagora', Shape: 'shape', None: '' } as const;

export interface PanelUser {
  uid?: string;
  userName?: string;
  headpic?: string;
}

const CREDIT_PAGES: Record<string, string> = {
  credits_buy: '/credits/purchase?openFrom=kvx_imagora',
  credits_detail: '/user-center?openFrom=kvx_imagora&active=credits&source=usercenter',
};
const { line, pending, success, fail } = historyStatusMap;
const isRunning = ({ status }: Pick<HistoryTask, 'status'>) => status === line || status === pending;
const countPages = (tasks: number) => Math.max(1, Math.ceil(tasks / historyPageSize));

const uniqueListById = <Item extends { id: unknown }>(list: readonly Item[]): Item[] => [
  ...new Map(list.map(item => [item.id, item])).values(),
];

/** The panel for new pictures: what is chosen in it, the pictures made so far, and the credits that AI tools cost. */
export const useImagoraPanelStore = defineStore('imagoraPanelStore', () => {
  const enterSource = ref<string>(ImagoraEnter.Imagora);
  const userInfo = ref<PanelUser>({});
  const userCredits = ref(0);
  /** Tasks that are still followed. */
  const loopList = ref<string[]>([]);
  /** Tasks begun here since the history was last loaded anew. */
  const curCreateList = ref<string[]>([]);
  const curSelectStyle = ref('');
  const curSelectScene = ref('');
  const curShowModule = ref<string>(ModuleKeyMap.generate);
  const historyList = ref<HistoryTask[]>([]);
  const historyLoading = ref(false);
  const historyPage = ref(1);
  const historyTotalPage = ref(1);
  const historyTotalCount = ref(0);
  const styleList = shallowRef<PictureStyle[]>([]);
  const imageToImageList = shallowRef<ImageMethod[]>([]);
  const logoLayoutConfig = shallowRef<PanelConfig['logoStyleConfigMap']>({});
  const urlConfig = shallowRef<PanelConfig['urlConfig']>({});
  const curTaskData = shallowRef<Partial<HistoryTask>>({});
  const curTaskResultIndex = ref(0);
  const reGenerateOnOff = ref(false);
  const isShowDislikeModal = ref(false);

  async function initUserCredits(): Promise<void> {
    if (!getLocalUToken()) {
      userCredits.value = 0;
      return;
    }
    const token = getLocalUToken();
    const { data } = await getUserCurCredits();
    // Somebody else's by now.
    if (token !== getLocalUToken()) return;
    userCredits.value = Number(data?.quota) || 0;
  }

  /** The service's own pages, such as the one about credits. */
  async function initUrlConfig(): Promise<void> {
    if (Object.keys(urlConfig.value).length) return;
    const { data } = await getConfig();
    const found = data?.find(({ code }: { code: string }) => code === 'urlConfig');
    urlConfig.value = found?.extra?.config ?? {};
  }

  // ---- history

  async function getHistoryList({ scene, isFresh = false }: { scene?: string; isFresh?: boolean } = {}): Promise<void> {
    if (historyLoading.value) return;
    if (isFresh) {
      historyPage.value = historyTotalPage.value = 1;
      historyList.value = [];
      curCreateList.value = [];
    }
    if (historyPage.value > historyTotalPage.value) return;
    historyLoading.value = true;
    const token = getLocalUToken();
    const isOthers = () => token !== getLocalUToken();
    try {
      const { data } = await getHistory({
        scene: scene ?? curSelectScene.value,
        page_number: historyPage.value,
        page_size: historyPageSize,
      });
      if (isOthers()) return;
      historyTotalCount.value = data.totalCount;
      historyTotalPage.value = countPages(data.totalCount);
      historyList.value = uniqueListById([...historyList.value, ...(data.list as HistoryTask[])]);
      loopList.value = historyList.value.filter(isRunning).map(({ id }) => id);
      historyPage.value++;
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

  // ---- pages of the maker's

  function openAuthUrl(url: string, kind = ''): void {
    const path = CREDIT_PAGES[kind];
    const target = path ? (getDomain().domain.projects ?? '').replace(/\/+$/, '') + path : url;
    if (/^https?:/.test(target)) window.open(getAuthCbPage(target), '_blank', 'noopener');
  }

  return {
    enterSource,
    userInfo,
    userCredits,
    loopList,
    curCreateList,
    curSelectStyle,
    curSelectScene,
    curShowModule,
    historyList,
    historyLoading,
    historyPage,
    historyTotalPage,
    historyTotalCount,
    styleList,
    imageToImageList,
    logoLayoutConfig,
    urlConfig,
    curTaskData,
    curTaskResultIndex,
    reGenerateOnOff,
    isShowDislikeModal,
    initUserCredits,
    initUrlConfig,
    getHistoryList,
    createHistoryItem,
    loopHistoryList,
    takeHistoryItem,
    openAuthUrl,
    isHistoryFinished: computed(() => historyPage.value > historyTotalPage.value),

    updateEnterSource: (source: string) => void (enterSource.value = source),
    updateCurSelect({ style = '', scene = '' }: { style?: string; scene?: string }): void {
      curSelectStyle.value = style;
      curSelectScene.value = scene;
    },
    updateStyleList(list: PictureStyle[]): void {
      styleList.value = list;
      const [first] = list;
      if (curSelectScene.value || !first) return;
      curSelectStyle.value = first.key;
      curSelectScene.value = first.scene;
    },
    updateImageToImageList: (list: ImageMethod[]) => void (imageToImageList.value = list),
    updateLogoLayoutConfig: (config: PanelConfig['logoStyleConfigMap']) => void (logoLayoutConfig.value = config),
    updateUrlConfig: (config: PanelConfig['urlConfig']) => void (urlConfig.value = config),
    updateUserInfo: (user: PanelUser) => void (userInfo.value = user),
    updateShowModule: (key: keyof typeof ModuleKeyMap) => void (curShowModule.value = ModuleKeyMap[key]),
    updateCurTaskData(task: HistoryTask, index: number): void {
      curTaskData.value = task;
      curTaskResultIndex.value = index;
    },
    updateDislikeModalStatus: (isShown: boolean) => void (isShowDislikeModal.value = isShown),
    updateReGenerateOnOff: (isOn: boolean) => void (reGenerateOnOff.value = isOn),
  };
});
