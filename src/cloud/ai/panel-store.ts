/*
 * Keeps the shared state of the AI picture panel: the chosen style and scene, the lists to choose
 * from, the user and the credits. Most of it is set from outside through the `update…` functions,
 * while credits and the service's page addresses are fetched here. The task history lives in
 * `useTaskHistory`, whose members are spread into the store; it gets the current scene and the
 * reloading of credits as functions.
 */
import { defineStore } from 'pinia';
import { ref, shallowRef } from 'vue';
import { getAuthCbPage } from '@/cloud/account/auth-page';
import { getDomain, getLocalUToken } from '@/platform/services/environment';
import { getConfig, getUserCurCredits } from './ai-service';
import type { HistoryTask, ImageMethod, PanelConfig, PictureStyle } from './panel-types';
import { useTaskHistory } from './use-task-history';

export const ModuleKeyMap = { generate: 'GenerateModule', history: 'HistoryModule' } as const;
/** From where the panel was opened. */
export const ImagoraEnter = { Imagora: 'imagora', Shape: 'shape', None: '' } as const;

export interface PanelUser {
  uid?: string;
  userName?: string;
  headpic?: string;
}

/**
 * Paths below the projects domain, by the `kind` that `openAuthUrl` is given.
 */
const CREDIT_PAGES: Record<string, string> = {
  credits_buy: '/credits/purchase?openFrom=kvx_imagora',
  credits_detail: '/user-center?openFrom=kvx_imagora&active=credits&source=usercenter',
};

/** The panel for new pictures: what is chosen in it, the pictures made so far, and the credits that AI tools cost. */
export const useImagoraPanelStore = defineStore('imagoraPanelStore', () => {
  const enterSource = ref<string>(ImagoraEnter.Imagora);
  const userInfo = ref<PanelUser>({});
  const userCredits = ref(0);
  const curSelectStyle = ref('');
  const curSelectScene = ref('');
  const curShowModule = ref<string>(ModuleKeyMap.generate);
  // Shallow: only a new value as a whole is noticed. Pushing to the list or changing an entry
  // updates nothing on screen.
  const styleList = shallowRef<PictureStyle[]>([]);
  const imageToImageList = shallowRef<ImageMethod[]>([]);
  const logoLayoutConfig = shallowRef<PanelConfig['logoStyleConfigMap']>({});
  const urlConfig = shallowRef<PanelConfig['urlConfig']>({});
  const curTaskData = shallowRef<Partial<HistoryTask>>({});
  const curTaskResultIndex = ref(0);
  const reGenerateOnOff = ref(false);
  const isShowDislikeModal = ref(false);

  async function initUserCredits(): Promise<void> {
    // Signed out there is nothing to ask for, and the number of the last user must not stay.
    if (!getLocalUToken()) {
      userCredits.value = 0;
      return;
    }
    // Remembered for the comparison after the request: when the account changes meanwhile, the
    // late answer would otherwise overwrite the credits of the new one.
    const token = getLocalUToken();
    const { data } = await getUserCurCredits();
    // Somebody else's by now.
    if (token !== getLocalUToken()) return;
    // A missing or unreadable quota becomes 0; "120" becomes 120.
    userCredits.value = Number(data?.quota) || 0;
  }

  /** The service's own pages, such as the one about credits. */
  async function initUrlConfig(): Promise<void> {
    // Asked for only until there is something. An answer without the entry leaves the object
    // empty, so the next call asks again.
    if (Object.keys(urlConfig.value).length) return;
    const { data } = await getConfig();
    const found = data?.find(({ code }: { code: string }) => code === 'urlConfig');
    urlConfig.value = found?.extra?.config ?? {};
  }

  // The scene is handed over as a function, so the history reads the one chosen at that moment and
  // not the one at set-up.
  const history = useTaskHistory({ findScene: () => curSelectScene.value, initUserCredits });

  // ---- pages of the maker's

  function openAuthUrl(url: string, kind = ''): void {
    const path = CREDIT_PAGES[kind];
    // A known kind outranks `url`. Slashes at the end of the domain are cut because the paths
    // begin with one. Without a domain only the path remains, which the next line doesn't open.
    const target = path ? (getDomain().domain.projects ?? '').replace(/\/+$/, '') + path : url;
    // Addresses that don't begin with http: or https: are ignored silently. `noopener` keeps the
    // new page from reaching this window.
    if (/^https?:/.test(target)) window.open(getAuthCbPage(target), '_blank', 'noopener');
  }

  return {
    enterSource,
    userInfo,
    userCredits,
    curSelectStyle,
    curSelectScene,
    curShowModule,
    styleList,
    imageToImageList,
    logoLayoutConfig,
    urlConfig,
    curTaskData,
    curTaskResultIndex,
    reGenerateOnOff,
    isShowDislikeModal,
    ...history,
    initUserCredits,
    initUrlConfig,
    openAuthUrl,

    updateEnterSource: (source: string) => void (enterSource.value = source),
    // Sets both at once: what is left out is cleared, so choosing only a scene also removes the
    // style.
    updateCurSelect({ style = '', scene = '' }: { style?: string; scene?: string }): void {
      curSelectStyle.value = style;
      curSelectScene.value = scene;
    },
    updateStyleList(list: PictureStyle[]): void {
      styleList.value = list;
      const [first] = list;
      // The first style is a default only. An earlier choice stays, also that of a scene without a
      // style, and an empty list chooses nothing.
      if (curSelectScene.value || !first) return;
      curSelectStyle.value = first.key;
      curSelectScene.value = first.scene;
    },
    updateImageToImageList: (list: ImageMethod[]) => void (imageToImageList.value = list),
    updateLogoLayoutConfig: (config: PanelConfig['logoStyleConfigMap']) => void (logoLayoutConfig.value = config),
    updateUrlConfig: (config: PanelConfig['urlConfig']) => void (urlConfig.value = config),
    updateUserInfo: (user: PanelUser) => void (userInfo.value = user),
    // Takes the short key but stores the module's name: "history" becomes "HistoryModule".
    updateShowModule: (key: keyof typeof ModuleKeyMap) => void (curShowModule.value = ModuleKeyMap[key]),
    // The index points into the task's results, so the two are set together.
    updateCurTaskData(task: HistoryTask, index: number): void {
      curTaskData.value = task;
      curTaskResultIndex.value = index;
    },
    updateDislikeModalStatus: (isShown: boolean) => void (isShowDislikeModal.value = isShown),
    updateReGenerateOnOff: (isOn: boolean) => void (reGenerateOnOff.value = isOn),
  };
});
