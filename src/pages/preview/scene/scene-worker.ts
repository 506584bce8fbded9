/*
 * Runs one scene inside a worker and serves requests for it by name. `open` has to come first,
 * because it creates the scene that the other handlers share. From then on playback progress and
 * the marker's place are posted unasked, while renderings and the choice of tasks answer with a
 * timeline read from the scene's motions. The type of the handler table is exported, so that
 * callers are checked against the functions that serve them.
 */
import { serveWorker } from '@/workers/worker-shell';
import type { FitOptions, Size } from './gcode-camera';
import type { Placement } from './gcode-renderer';
import { GCodeScene, type SceneSource } from './gcode-scene';

/** What the worker tells unasked. */
export type SceneEvent =
  | { type: 'progress'; data: { loaded: number; total: number } }
  /** Place of the marker, in pixels of the drawing area. */
  | { type: 'mark'; data: { left: number; top: number } };

export interface Timeline {
  total: number;
  marks: Record<number, string>;
}

let scene: GCodeScene;
const tell = (event: SceneEvent) => self.postMessage(event);

const timeline = (): Timeline => ({ total: scene.motions.totalDistance, marks: scene.motions.getMarks() });

const handlers = {
  open({ canvas, ...options }: { canvas: OffscreenCanvas; size: Size; ratio: number; bgColor: number }): void {
    scene = new GCodeScene(canvas, options, (left, top) => tell({ type: 'mark', data: { left, top } }));
    scene.motions.on('progress', data => tell({ type: 'progress', data }));
  },
  resize: ({ size, ratio }: { size: Size; ratio: number }) => scene.resize(size, ratio),
  cover: (covered: Size) => scene.cover(covered),

  /** Nothing when something else was asked for meanwhile. */
  async renderFiles({ sources }: { sources: SceneSource[] }): Promise<Timeline | undefined> {
    scene.sceneDispose();
    return (await scene.renderFiles(sources)) ? timeline() : undefined;
  },
  async renderImage({ placement, options }: { placement: Placement; options: FitOptions }): Promise<Timeline> {
    scene.sceneDispose();
    await scene.renderImage(placement, options);
    return timeline();
  },
  /** Without a list, all tasks. */
  showTasks({ indices }: { indices?: number[] }): Timeline {
    scene.motions.reset();
    // An empty list is still a list: it shows the tasks in it, that is none by index, and doesn't
    // mean all of them.
    if (indices) scene.motions.onlyShowSomeTaskByIdx(indices);
    else scene.motions.showAllTask();
    scene.updateShownTasks();
    // Read last, so that total and marks come from the motions after the choice has changed.
    return timeline();
  },

  play: () => {
    scene.motions.togglePlay(true);
    scene.motions.play();
  },
  pause: () => {
    scene.motions.togglePlay(false);
    scene.motions.pause();
  },
  goto: ({ position }: { position: number }) => {
    // A jump ends playback. Starting over from the end therefore takes `goto` and then `play`, in
    // this order.
    scene.motions.togglePlay(false);
    scene.motions.goto(position);
  },
  setSpeed: ({ factor }: { factor: number }) => scene.motions.updateSpeedScale(factor),
  toggleShowRedLine: ({ isShown }: { isShown: boolean }) => scene.renderer.toggleShowRedLine(isShown),

  fitToCenter: () => scene.fitToCenter(),
  zoom: ({ factor, at }: { factor: number; at?: { left: number; top: number } }) => scene.zoom(factor, at),
  pan: ({ left, top }: { left: number; top: number }) => scene.pan(left, top),
};
export type SceneHandlers = typeof handlers;

serveWorker(handlers);
