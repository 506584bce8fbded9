/*
 * Keeps the reactive state of a viewer and turns calls from the page into requests to a scene
 * client, which the first rendering creates. Files and pictures both go through `render`, which
 * numbers its runs with `turn` so that an outdated answer changes nothing. Progress comes back
 * through `listen` and moves `position`; a new timeline sets it to 0 again.
 */
import { debounce } from 'lodash-es';
import { computed, onBeforeUnmount, reactive, ref, shallowRef, watch, type Ref } from 'vue';
import { logger } from '@/platform/logger';
import { makeFilePath } from '@/platform/bridge';
import type { FitOptions, Size } from '../scene/gcode-camera';
import type { SceneEvent, Timeline } from '../scene/scene-worker';
import { loadPlacement, loadPlacements, type PlacementOptions } from './load-placements';
import { SceneClient } from './scene-client';

const SPEED_DELAY = 300;

/** The scene of a drawing area, and how far its playback has come. */
export const useScene = (area: Ref<HTMLElement | null>, isPreview: () => boolean, onEnd: () => void) => {
  /** Made with the first content. */
  let scene: SceneClient | undefined;
  const state = reactive({
    isLoading: false,
    hasFailed: false,
    isPlaying: false,
    /** Along the timeline, in millimetres of path. */
    position: 0,
    total: 0,
    marks: {} as Record<number, string>,
    /** In pixels. */
    mark: { left: 0, top: 0 },
    hasMark: false,
    speed: 1,
    showRedLine: true,
  });
  /** While the piece is made, only the piece is shown. */
  const showRedLine = computed(() => isPreview() && state.showRedLine);
  const tellTravel = () => scene?.tell('toggleShowRedLine', { isShown: showRedLine.value });
  watch(showRedLine, tellTravel);
  const covered = shallowRef<Size>({ width: 0, height: 0 });
  const tellCover = () => scene?.tell('cover', covered.value);
  watch(covered, tellCover);

  /** Renderings that are under way; only the last one counts. */
  const turn = ref(0);

  const listen = (event: SceneEvent) => {
    if (event.type === 'mark') {
      state.mark = event.data;
      return;
    }
    const { loaded, total } = event.data;
    // While loading, `total` still belongs to the content before, so progress must not move the
    // position.
    if (state.isLoading) return;
    // A changed position is at least 1: progress of 0.2 becomes 1. After a jump to 0, a report of
    // 0 equals the position and leaves it there.
    if (loaded !== state.position) state.position = Math.max(loaded, 1);
    if (loaded === total) state.isPlaying = false;
  };

  const setTimeline = ({ total, marks }: Timeline) => {
    Object.assign(state, { total, marks, position: 0, isPlaying: false });
  };

  /** Runs a rendering. What was asked for later wins. */
  const render = async (hasMark: boolean, draw: (scene: SceneClient) => Promise<Timeline | undefined>) => {
    if (!area.value) return;
    // Raised before anything is awaited. `release` raises it too, so a rendering that ends after
    // it is dropped.
    const own = ++turn.value;
    Object.assign(state, { isLoading: true, hasFailed: false, isPlaying: false });
    let timeline: Timeline | undefined;
    try {
      if (!scene) {
        scene = new SceneClient(area.value, listen);
        // Changes made before there was a client reached nobody, so both settings are sent once
        // before the first drawing.
        tellTravel();
        tellCover();
      }
      timeline = await draw(scene);
    } catch (error) {
      if (own !== turn.value) return;
      logger.error('Error:', error);
      // Only files count as failed. A picture that can't be loaded ends with a total of 0, and
      // `onEnd` is still called.
      state.hasFailed = hasMark;
      timeline = { total: 0, marks: {} };
    }
    // Without a timeline `isLoading` stays true, as the rendering that took over has to end it.
    if (own !== turn.value || !timeline) return;
    state.hasMark = hasMark && !state.hasFailed;
    setTimeline(timeline);
    state.isLoading = false;
    // Comes last because it may ask for `showTasks` at once, whose timeline then replaces this
    // one.
    if (!state.hasFailed) onEnd();
  };

  // Of several changes in quick succession only the last is sent, while `state.speed` follows at
  // once.
  const sendSpeed = debounce((factor: number) => scene?.tell('setSpeed', { factor }), SPEED_DELAY);

  const release = () => {
    turn.value++;
    sendSpeed.cancel();
    scene?.dispose();
    // The next rendering makes a new client with a canvas of its own.
    scene = undefined;
  };
  onBeforeUnmount(release);

  return {
    state,
    isEmpty: computed(() => state.total === 0),
    release,
    resize: () => scene?.resize(),
    /** How much is hidden, from the top left corner on. */
    cover: (size: Size) => (covered.value = size),

    renderFiles: (paths: string[]) =>
      render(true, async current => {
        // Lists of pictures are loaded here, since a worker has no `Image`; other paths go on as
        // text.
        const sources = await Promise.all(
          paths.map(path => (path.endsWith('.json') ? loadPlacements(makeFilePath(path)) : makeFilePath(path))),
        );
        // The bitmaps are handed over to the worker, not copied.
        const pictures = sources.flat().flatMap(source => (typeof source === 'string' ? [] : [source.image]));
        return current.ask('renderFiles', { sources }, pictures);
      }),
    /** Ends like any other rendering, also when the picture can't be loaded. */
    renderImage: (url: string, options: PlacementOptions & FitOptions = {}) =>
      render(false, async current => {
        const placement = await loadPlacement(url, options);
        return current.ask('renderImage', { placement, options }, [placement.image]);
      }),
    showTasks: async (indices?: number[]) => {
      state.isPlaying = false;
      // Reads the number without raising it: a filter doesn't outdate a rendering, but a rendering
      // begun meanwhile makes the filter's answer void.
      const own = turn.value;
      const timeline = await scene?.ask('showTasks', { indices });
      if (timeline && own === turn.value) setTimeline(timeline);
    },

    togglePlay: () => {
      state.isPlaying = !state.isPlaying;
      if (!state.isPlaying) return scene?.tell('pause');
      // At the end, play starts over: with position and total both 500, the jump to 0 goes first.
      if (state.total > 0 && state.position === state.total) scene?.tell('goto', { position: 0 });
      scene?.tell('play');
    },
    goto: (position: number) => {
      state.isPlaying = false;
      state.position = position;
      scene?.tell('goto', { position });
    },
    setSpeed: (factor: number) => {
      state.speed = factor;
      sendSpeed(factor);
    },
    toggleShowRedLine: (isShown: boolean) => (state.showRedLine = isShown),

    fitToCenter: () => !state.isLoading && scene?.tell('fitToCenter'),
    zoom: (factor: number, at?: { left: number; top: number }) => scene?.tell('zoom', { factor, at }),
    pan: (left: number, top: number) => scene?.tell('pan', { left, top }),
  };
};
