import type { Driver } from 'driver.js';
import { defineStore } from 'pinia';
import { computed, ref, shallowRef } from 'vue';
import { delay } from '@/platform/async';
import { version } from '@/platform/bridge';
import { commonViewManager, CommonViewScenes } from '@/platform/common-view-manager';
import { getJsonFromLocalStorage } from '@/platform/settings';
import { postMessageToAllView } from '@/platform/view-messages';
import { t } from '@/texts';
import { BATCH_STEPS, DEVICE_STEPS, HOME_STEPS, PROJECT_STEPS, type GuideStep } from '../guide/guide-steps';
import type { TourOptions } from '../guide/tour';
import { useGuidePlaces } from '../guide/use-guide-places';
import { useTabsStore } from '../tabs/tabs-store';
import { useSettingsStore } from './settings-store';

/** What the user has finished. "home": they have been greeted; "project": and know their way in a project. */
type GuideKind = 'home' | 'project';

/** "tour": the user is led, or will be as soon as a project is there; "batch": is shown how batch designs work. */
type Stage = 'welcome' | 'tour' | 'batch';

const FINISHED = 'finishGuide';
/** In milliseconds, for the pages to say where their controls are. */
const ANSWER_TIME = 200;

/** Leads a newcomer through the application: what runs, where it points, and what was finished. */
export const useGuideStore = defineStore('guideStore', () => {
  const stage = ref<Stage>();
  const guide = shallowRef<Driver | null>(null);
  const { elements, place, askForPlaces, updatePosition } = useGuidePlaces(() => guide.value?.refresh());
  /** The application was started with a file or a link: nobody is welcomed. */
  const ignoreWelcome = ref(false);
  /** Whether the user takes back projects of a crash, as soon as that is known. */
  const loadersCache = shallowRef<Promise<boolean>>();
  const showWelcome = computed(() => stage.value === 'welcome');
  const showGuide = computed(() => showWelcome.value || stage.value === 'tour');
  const showVarObjectBatchProcess = computed(() => stage.value === 'batch');
  const hasFullScreenUI = computed(() => showGuide.value || showVarObjectBatchProcess.value);
  let steps: GuideStep[] = [];

  const cover = (visible: boolean) =>
    commonViewManager.toggleCommonViewByScene({ key: CommonViewScenes.NewBieGuide, visible });
  const modalEnter = () => cover(true);
  /** A guide that is only due covers nothing; one that is about to begin does. */
  const modalLeave = () => cover(showWelcome.value || steps.length > 0);

  // ---- what the user has finished

  const readFinished = () => getJsonFromLocalStorage<{ version?: string; type?: GuideKind }>(FINISHED);

  function setShowGuideStatus(type: GuideKind): void {
    if (readFinished()?.type !== 'project') localStorage.setItem(FINISHED, JSON.stringify({ version, type }));
  }

  const projectGuideShow = () => showGuide.value || readFinished()?.type !== 'project';

  // ---- a tour over the controls of all pages

  /** The window or a page in it has another size. */
  function restoreByResize(): void {
    if (guide.value) askForPlaces(steps);
  }

  async function setupGuide(wanted: GuideStep[], options: TourOptions): Promise<void> {
    guideDestroy();
    modalEnter();
    steps = wanted;
    place(wanted);
    const [{ createTour }] = await Promise.all([import('../guide/tour'), delay(ANSWER_TIME)]);
    // Another guide, or the end of this one, may have come meanwhile.
    if (steps !== wanted) return;
    guide.value = createTour(wanted, options);
    guide.value.drive();
    // A panel that opened for the guide has its place by now.
    askForPlaces(steps);
  }

  function guideDestroy(): void {
    const tour = guide.value;
    guide.value = null;
    steps = [];
    elements.value = [];
    tour?.destroy();
  }

  /** The control that its last step leads to was pressed. */
  function finishTour(): void {
    const { value: tour } = guide;
    if (!tour?.hasNextStep()) document.querySelector<HTMLElement>('.driver-popover-next-btn')?.click();
  }

  /** The guide goes on with the next project. */
  function interrupt(): void {
    guideDestroy();
    modalLeave();
  }

  /**
   * Another tab has come to the front, and what the guide points at has gone with the one before. True when it goes on in
   * the next project; one that tells of a machine or of a batch design ends.
   */
  function leaveTab(): boolean {
    if (steps.length === 0) return false;
    if (steps !== PROJECT_STEPS && steps !== HOME_STEPS) {
      skip();
      return false;
    }
    interrupt();
    return true;
  }

  function skip(kind: GuideKind = 'project'): void {
    stage.value = undefined;
    void postMessageToAllView({ type: 'completeGuide' });
    guideDestroy();
    setShowGuideStatus(kind);
    modalLeave();
    void postMessageToAllView({ eventName: 'OpenNotifyListenerEvent' });
  }

  // ---- welcome and home page

  /** Greets whoever has never been here. */
  async function initShowGuideStatus(): Promise<void> {
    if (readFinished() || (await loadersCache.value) || useSettingsStore().softwareUpdateVisible) return;
    if (ignoreWelcome.value) stage.value = 'tour';
    else welcome();
  }

  function welcome(): void {
    modalEnter();
    stage.value = 'welcome';
  }

  async function welcomeStart(): Promise<void> {
    stage.value = 'tour';
    const leave = () => welcomeSkip();
    await setupGuide(HOME_STEPS, {
      showButtons: ['next'],
      popoverClass: 'is-offer',
      doneBtnText: t('guide.inactive'),
      onDoneClick: leave,
      onNextClick: leave,
    });
    // The answer is the control itself, not the button below it.
    document.querySelector<HTMLElement>(HOME_STEPS[0].element)?.focus();
  }

  function welcomeSkip(): void {
    skip('home');
    void postMessageToAllView({ type: 'skipHomeGuide' });
  }

  /** The user goes on into a project, which has a guide of its own, or `done`: there is no room for one. */
  function finishHomeGuide(done = false): void {
    if (done) return skip('home');
    if (!guide.value) return;
    interrupt();
  }

  // ---- in a project

  async function showProjectGuide({
    fromDevice = false,
    steps: given,
    opensNext = true,
  }: { fromDevice?: boolean; steps?: GuideStep[]; opensNext?: boolean } = {}): Promise<void> {
    const notice = { projectID: useTabsStore().currentTabId, fromDevice };
    const skipIt = () => {
      skip();
      void postMessageToAllView({ action: 'SkipProjectGuide', ...notice });
    };
    const finish = () => {
      skip();
      void postMessageToAllView({ action: 'CompleteProjectGuide', ...notice });
      if (!fromDevice) void postMessageToAllView({ action: 'OpenConnectDevice', ...notice });
      else if (opensNext) void postMessageToAllView({ action: 'OpenDeviceGuide', ...notice });
    };
    stage.value = 'tour';
    const defaults = fromDevice ? DEVICE_STEPS : PROJECT_STEPS;
    await setupGuide(given?.length ? given : defaults, {
      disableActiveInteraction: true,
      showProgress: true,
      showButtons: ['next', 'previous', 'close'],
      overlayColor: 'black',
      overlayOpacity: 0.6,
      popoverClass: 'is-wide',
      nextBtnText: t('guide.next'),
      prevBtnText: t('guide.prev'),
      skipText: t('guide.skip'),
      doneBtnText: t(fromDevice ? 'guide.next' : 'v2_4.connect_device'),
      onCloseClick: skipIt,
      onDoneClick: finish,
    });
  }

  async function showVarObjectBatchProcessGuide(): Promise<void> {
    stage.value = 'batch';
    const leave = () => skip();
    await setupGuide(BATCH_STEPS, {
      disableActiveInteraction: true,
      showButtons: ['next'],
      popoverClass: 'is-narrow',
      doneBtnText: t('device.common.got_it'),
      onDoneClick: leave,
      onNextClick: leave,
    });
  }

  return {
    showWelcome,
    hasFullScreenUI,
    elements,
    guide,
    ignoreWelcome,
    loadersCache,
    modalLeave,
    setShowGuideStatus,
    projectGuideShow,
    updatePosition,
    restoreByResize,
    finishTour,
    leaveTab,
    initShowGuideStatus,
    welcome,
    welcomeStart,
    welcomeSkip,
    finishHomeGuide,
    showProjectGuide,
    showVarObjectBatchProcessGuide,
  };
});
