import { type ShallowRef, reactive, ref } from 'vue';
import { gtmGcodeViewOnlyCurrentTask } from '@/platform/analytics/application-events';
import { classifySender } from '@/platform/message-senders';
import type { FitOptions } from '../scene/gcode-camera';
import type { PlacementOptions } from './load-placements';
import { listenToParent } from './parent-messages';
import { useScene } from './use-scene';

/** The job that is shown, as the screens around this page tell it. */
export function useShownJob(area: Readonly<ShallowRef<HTMLElement | null>>) {
  /** What the screens around this page decide. */
  const options = reactive({
    processMode: '',
    /** In seconds; -1 for none. */
    estimatedDuration: -1,
    /** The job hasn't been sent yet. */
    isPreviewStep: false,
    /** Its duration is still being computed. */
    isCalculatedTotalTime: false,
    isShowEstimateTime: true,
    /** Its lines can't be played. */
    noRoute: false,
    /** The clock counts down. */
    isShowCountTime: false,
    /** Of a job that is made in several parts, those that the machine gets next. */
    curTaskArr: [0],
    onlyShowCurTask: false,
  });
  const files = ref<string[]>([]);
  const isRepeated = ref(false);
  const mayFilter = ref(true);
  const post = (type: string, data?: unknown) =>
    window.parent.postMessage(data === undefined ? { type } : { type, data }, location.origin);

  const finish = () => {
    post('previewRenderFinish');
    if (options.onlyShowCurTask) void filterTasks();
  };
  const scene = useScene(area, () => options.isPreviewStep, finish);
  const { state } = scene;

  const shownTasks = () => (options.onlyShowCurTask ? [...options.curTaskArr] : undefined);
  const filterTasks = (): Promise<void> => {
    const { onlyShowCurTask } = options;
    gtmGcodeViewOnlyCurrentTask({ name: 'machineTasks', type: onlyShowCurTask });
    post('previewRenderFinish', { onlyShowCurTask });
    return scene.showTasks(shownTasks());
  };
  const setFilter = (isOn: boolean) => {
    options.onlyShowCurTask = isOn;
    void filterTasks();
  };

  const handlers: Record<string, (data: any, port?: MessagePort) => void> = {
    gcode({ gcode, useRepeatCode = false }: { gcode?: string | string[]; useRepeatCode?: boolean }) {
      files.value = [gcode ?? []].flat();
      isRepeated.value = useRepeatCode;
      if (files.value.length > 0) void scene.renderFiles(files.value);
      else state.isLoading = false;
    },
    renderImage({ imgUrl, options: placement }: { imgUrl: string; options?: PlacementOptions & FitOptions }) {
      void scene.renderImage(imgUrl, placement);
    },
    checkTask(index: number) {
      const starts = Object.keys(state.marks).map(Number);
      scene.goto(starts.sort((a, b) => a - b)[index] ?? 0);
    },
    isShowEstimateTime: ({ isShowEstimateTime }: { isShowEstimateTime: boolean }) =>
      Object.assign(options, { isShowEstimateTime }),
    updateState(changes: Partial<typeof options>) {
      const isLeaving = options.isPreviewStep && changes.isPreviewStep === false;
      Object.assign(options, changes);
      // From now on the whole piece is shown, and no slider would bring back what is missing.
      if (isLeaving && (state.position > 0 || state.isPlaying)) void scene.showTasks(shownTasks());
    },
    updateCurrentTask(indices: number[]) {
      options.curTaskArr = indices;
      void filterTasks();
    },
    updateShowOnly: (isAllowed: boolean) => (mayFilter.value = isAllowed),
    fitToObject: () => scene.fitToCenter(),
    /** Also from machines that have nothing to draw. */
    handleLoaded() {
      state.isLoading = false;
      finish();
    },
    startReleaseResource(_, port) {
      stopListening();
      scene.release();
      if (port) port.postMessage({ type: 'startReleaseResource' });
      else post('releaseGCodeViewerResourceDone');
    },
  };

  const stopListening = listenToParent(event => {
    // Frames of others could have files read.
    const sender = classifySender(event);
    if (!sender || sender === 'registered') return;
    const { type, data } = (event.data ?? {}) as { type?: unknown; data?: unknown };
    if (typeof type === 'string' && Object.hasOwn(handlers, type)) handlers[type](data ?? {}, event.ports[0]);
  });

  return { options, files, mayFilter, scene, state, setFilter, isRepeated, post };
}
