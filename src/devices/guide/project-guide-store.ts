/*
 * Holds the state of a machine's guide from the welcome to the closing page. In the first tab
 * prepareGuide shows the welcome, and start leaves a mark in page storage and asks for a new tab
 * with the example project. Where the guide runs, init creates a GuideManager whose events come
 * back to the functions here, and the current step is derived from it. Both end and skipGuide
 * clear isGuide before they release the tasks that waited for it.
 */
import { defineStore } from 'pinia';
import { computed, markRaw, ref, shallowRef, watch, type WatchHandle } from 'vue';
import { gtmDialogOperation } from '@/platform/analytics/application-events';
import { GTM_SOURCE } from '@/platform/analytics/sources';
import { delay } from '@/platform/async';
import { GuideManager } from '@/platform/guide/guide-manager';
import { GUIDE_STEP_KEY } from '@/platform/guide/guide-step';
import { logger } from '@/platform/logger';
import { useMessageStore } from '@/platform/message-store';
import { postMessageToMain } from '@/platform/view-messages';
import { COMMON_VIEW_EVENT, FileType } from '@/protocol/view-events';
import { neighbours } from '@/project/neighbours';
import { useEditorStore } from '@/project/stores/editor-store';
import type { DeviceExtension, Values } from '@/project/device-extension';
import { translate } from '@/texts';
import { useAfterGuide } from './after-guide';
import type { DeviceGuide, FinishEntry, GuideStep, GuideStyle, WelcomeEntry } from './guide-types';
import { isElementVisible } from './step-control';

/** Page storage: the models whose guide was offered, and a guide that waits for its tab. */
const OFFERED = 'deviceGuide';
/**
 * Its presence counts and not its value, since isGuideUnderWay just compares with null.
 */
export const WAITING_GUIDE = 'projectGuide';

/**
 * The type admits undefined so that includes can be asked with the key of a step that may not
 * exist.
 */
const JOB_STEPS: (string | undefined)[] = [
  GUIDE_STEP_KEY.PROCESS_START,
  GUIDE_STEP_KEY.PROCESS_WAIT,
  GUIDE_STEP_KEY.PROCESS_WORKING,
  GUIDE_STEP_KEY.PROCESS_FINISH,
  GUIDE_STEP_KEY.PROCESS_DISCONNECT,
];

/**
 * Missing, unreadable or null content gives an empty record, so damaged storage means that guides
 * are offered again and not that the page fails.
 */
function readOffered(): Record<string, boolean> {
  try {
    return JSON.parse(localStorage.getItem(OFFERED) ?? '{}') ?? {};
  } catch {
    return {};
  }
}

/** A guide runs here, or another tab has opened this one for it. */
export const isGuideUnderWay = (): boolean =>
  useProjectGuideStore().isGuide || localStorage.getItem(WAITING_GUIDE) !== null;

/** The tutorial of the current machine: offered in one tab, it leads through an example project in another. */
export const useProjectGuideStore = defineStore('projectGuide', () => {
  const welcomeGuide = ref<{ fromDevice: boolean; visible: boolean; info: WelcomeEntry | null }>({
    fromDevice: false,
    visible: false,
    info: null,
  });
  const finishGuide = ref<{ visible: boolean; info: FinishEntry | null }>({ visible: false, info: null });
  const guideConfig = shallowRef<DeviceGuide | null>(null);
  const guideManager = ref<GuideManager | null>(null);
  const isGuide = ref(false);
  const isSkip = ref(false);
  const textFontFamily = ref('');
  const isDisplayIsInArea = ref(false);
  const blockGuide = ref(false);
  const startGuideParams = shallowRef<Values | undefined>();
  const { afterGuideTasks, setAfterGuideTask, runAfterGuideTasks } = useAfterGuide();
  // Held outside the reactive state, since just init and stop need it.
  let stopWatching: WatchHandle | undefined;

  const currentStep = computed(() => (guideManager.value?.current ?? null) as GuideStep | null);
  const currentIndex = computed(() => guideManager.value?.currentIndex ?? 0);
  const guideName = () => (neighbours.device.ext?.config.guideConfig?.GUIDE_NAME as string | undefined) ?? '';

  // ---- offering

  function shouldShowGuide(): boolean {
    const extId = neighbours.device.ext?.id;
    // A model without an entry counts as not yet offered, hence true; without a machine there is
    // nothing to offer.
    return extId ? (readOffered()[extId] ?? true) : false;
  }
  function setShouldShowGuide(): void {
    const extId = neighbours.device.ext?.id;
    // The stored record is read again and spread, so the entries of other models survive.
    if (extId) localStorage.setItem(OFFERED, JSON.stringify({ ...readOffered(), [extId]: false }));
  }

  function prepareGuide(config: DeviceGuide, fromDevice = false): void {
    // While blocked, the request is dropped and not kept for later.
    if (blockGuide.value) return;
    welcomeGuide.value = { fromDevice, visible: true, info: config.welcomeStep[0] ?? null };
    guideConfig.value = config;
  }

  /** The guide begins in a tab of its own, which finds its mark in page storage. */
  async function start(): Promise<void> {
    const { kvxFile } = guideConfig.value ?? {};
    welcomeGuide.value.visible = false;
    // The waiting tasks are given up here because their marks travel to the new tab in the
    // payload; kept in both, a notice could appear twice.
    afterGuideTasks.value = [];
    // Copied before the parameters are cleared, so that the next start doesn't send them again.
    const payload = { ...startGuideParams.value };
    startGuideParams.value = undefined;
    if (!kvxFile) {
      logger.error('=> guide without an example project');
      return;
    }
    // Set before the tab is requested, so that the mark is already there when the new tab looks
    // for it.
    localStorage.setItem(WAITING_GUIDE, 'true');
    // The last part of the path without its final extension: demo/key.ring.kvx gives key.ring.
    const name = kvxFile
      .split('/')
      .at(-1)!
      .replace(/\.[^.]*$/, '');
    await postMessageToMain(COMMON_VIEW_EVENT.PrepareAddNewTab, {
      serializedUrl: JSON.stringify({ name, file: kvxFile, path: kvxFile }),
      source: GTM_SOURCE.GUIDE_CASE,
      type: FileType.LOCAL_URL,
      addNewTab: true,
      payload,
    });
    gtmDialogOperation({ name: guideName(), type: 'start' });
  }

  // ---- running

  function notify(given: unknown): void {
    const { content, variableMsg, variable } = (typeof given === 'object' ? given : {}) as Values;
    const translated = (texts: Values) =>
      Object.fromEntries(Object.entries(texts).map(([name, key]) => [name, translate(String(key))]));
    // The values of variableMsg are text keys and are translated first; those of variable are
    // inserted as they are.
    const values = variableMsg ? translated(variableMsg) : variable;
    // A plain string is a text key by itself, but an object needs both content and values, or
    // nothing is shown.
    if (typeof given !== 'string' && !(content && values)) return;
    useMessageStore().pushMessage({
      type: 'warning',
      contentI18nKey: typeof given === 'string' ? given : content,
      contentI18nArgs: values,
    });
  }

  function init(config: DeviceGuide, ext: DeviceExtension): void {
    // The listeners of an earlier manager have to go first, or its late events would still move or
    // end the new guide.
    stop();
    guideConfig.value = config;
    const { canvas } = useEditorStore();
    // Asked for here and not during setup, since the finished store exists by the time init is
    // called.
    const storeContext = useProjectGuideStore();
    // The mark keeps Vue from wrapping the canvas in a reactive proxy once the manager sits in a
    // ref.
    const manager = new GuideManager({ config, ext, canvas: canvas && markRaw(canvas), storeContext });
    guideManager.value = manager;
    manager.on('next', next);
    manager.on('nextClickShow', () => guideManager.value?.nextClickShow());
    manager.on('end', end);
    manager.on('jumpStep', (key: string) => guideManager.value?.jumpStep(key));
    manager.on('updateStep', (step: GuideStep, index: number) => guideManager.value?.updateStep(step, index));
    manager.on('notify', notify);
    manager.on('closeMockup', () => void neighbours.dialogs.endMockup?.());
    // The watcher isn't immediate: it reacts when the connection changes to lost, not when it was
    // already missing at the start. A machine that disappears altogether counts as lost too.
    stopWatching = watch(
      () => neighbours.device.ext?.connected === true,
      isConnected => !isConnected && manager.emit('disconnect'),
    );
    isGuide.value = true;
  }

  function stop(): void {
    stopWatching?.();
    stopWatching = undefined;
    // The manager itself stays in place, so the current step and its index can still be read after
    // the guide has stopped.
    guideManager.value?.removeAllListeners();
  }

  const track = (type: 'next' | 'prev', page: unknown) =>
    page !== undefined && gtmDialogOperation({ name: guideName(), type, page: String(page) });

  function next(): void {
    // Read before moving on, because the event names the page that is left; going from page 3 to 4
    // reports next with page 3. Steps without a page report nothing.
    const page = currentStep.value?.gtmPage;
    guideManager.value?.next();
    track('next', page);
  }
  function prev(): void {
    const page = currentStep.value?.gtmPage;
    guideManager.value?.prev();
    track('prev', page);
  }

  // ---- ending

  function resetStatus(): void {
    textFontFamily.value = '';
    isDisplayIsInArea.value = false;
  }

  function end(type: string, info?: FinishEntry): void {
    const [entry = null] = guideConfig.value?.finishStep ?? [];
    // This has to be asked before isGuide is cleared below. It also means that a second end, or
    // one without a running guide, doesn't open the closing page.
    if (guideConfig.value && isGuide.value && type === 'success')
      finishGuide.value = { visible: true, info: info ?? entry };
    isGuide.value = false;
    stop();
    resetStatus();
    // Comes after isGuide is false, since the tasks are meant for a page without a guide. It isn't
    // awaited, so end returns at once.
    void runAfterGuideTasks();
  }

  function skipGuide(type?: string): void {
    welcomeGuide.value.visible = false;
    finishGuide.value.visible = false;
    isGuide.value = false;
    const isAtJob = JOB_STEPS.includes(currentStep.value?.key);
    // The skip state is raised just while the deviceConnect element is visible and the guide
    // hadn't reached the steps of the job; handleSkip takes it back after a delay.
    if (isElementVisible(document.getElementById('deviceConnect')) && !isAtJob) isSkip.value = true;
    if (type) gtmDialogOperation({ name: guideName(), type });
    void runAfterGuideTasks();
  }

  return {
    welcomeGuide,
    finishGuide,
    guideConfig,
    guideManager,
    isGuide,
    isSkip,
    textFontFamily,
    isDisplayIsInArea,
    blockGuide,
    startGuideParams,
    afterGuideTasks,
    currentStep,
    currentIndex,
    stepLabel: computed(() => `(${guideManager.value?.currentStep ?? 0}/${guideManager.value?.stepCount ?? 0})`),
    functionEntranceVisible: computed(() => guideConfig.value?.functionEntranceVisible),
    guideStyle: computed<GuideStyle>(() => guideConfig.value?.guideStyle ?? {}),

    shouldShowGuide,
    setShouldShowGuide,
    prepareGuide,
    start,
    init,
    next,
    prev,
    end,
    skipGuide,
    resetStatus,
    setAfterGuideTask,
    runAfterGuideTasks,
    isElementVisible,
    /** With the abilities of another machine the guide begins anew. */
    reload: init,
    reloadFor(ext: DeviceExtension): void {
      // Without a guide in the new machine's configuration the running one is left untouched.
      if (ext.config.guideConfig) init(ext.config.guideConfig as DeviceGuide, ext);
    },
    jumpStep: (key: string): void => guideManager.value?.jumpStep(key),
    nextClickShow: (): void => guideManager.value?.nextClickShow(),
    updateStep: (step: GuideStep, index: number): void => guideManager.value?.updateStep(step, index),
    async guideClick(direction: 'next' | 'prev'): Promise<void> {
      await guideManager.value?.guideClick(direction);
    },

    async handleSkip(ms = 2000): Promise<void> {
      await delay(ms);
      isSkip.value = false;
    },
    setGuideState(running: boolean): void {
      isGuide.value = running;
    },
    setBlockGuide(isBlocked: boolean): void {
      blockGuide.value = isBlocked;
    },
    setTextFontFamily(family: string): void {
      // The choice is recorded at the step that asks for a font, and ignored at others.
      if (currentStep.value?.key === GUIDE_STEP_KEY.FONT_FAMILY_SELECT) textFontFamily.value = family;
    },
    async checkDisplayIsInArea(): Promise<void> {
      if (currentStep.value?.key !== GUIDE_STEP_KEY.FONT_CALIBRATE_MOVE) return;
      // A missing machine or one that lacks this check counts as not in the area.
      isDisplayIsInArea.value = Boolean(await neighbours.device.ext?.checkDisplayIsInArea?.());
    },

    setStartGuideParams(params: Values): void {
      // Merged into a new object, because a shallowRef doesn't notice changes inside the old one;
      // a repeated name takes the later value.
      startGuideParams.value = { ...startGuideParams.value, ...params };
    },
    dropStartGuideParam(key: string): void {
      // Takes out one name and keeps the rest: { a: true, snCode: 'X1' } without a leaves {
      // snCode: 'X1' }.
      const { [key]: _, ...rest } = startGuideParams.value ?? {};
      startGuideParams.value = rest;
    },
  };
});
