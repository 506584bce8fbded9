// Makers of the page workers, for the pools and request clients that run them. The bundler finds a worker only where
// its whole address stands in the call.

export const createBitmapResizeWorker = () =>
  new Worker(new URL('./bitmap-resize-worker.ts', import.meta.url), { type: 'module' });
/**
 * Every call starts another worker. Nothing here keeps hold of it, so ending it is up to the
 * caller.
 */
export const createCameraWorker = () => new Worker(new URL('./camera-worker.ts', import.meta.url), { type: 'module' });
export const createEdgeWorker = () => new Worker(new URL('./edge-worker.ts', import.meta.url), { type: 'module' });
/**
 * The type "module" is needed because the worker scripts use import statements, which a classic
 * worker can't load.
 */
export const createCenterTracingWorker = () =>
  new Worker(new URL('./center-tracing-worker.ts', import.meta.url), { type: 'module' });
export const createPotraceWorker = () =>
  new Worker(new URL('./potrace-worker.ts', import.meta.url), { type: 'module' });
export const createClipperWorker = () =>
  new Worker(new URL('./clipper-worker.ts', import.meta.url), { type: 'module' });
/**
 * Requests to this one must name a handler that outline-worker.ts registers, such as
 * getUniteResult.
 */
export const createOutlineWorker = () =>
  new Worker(new URL('./outline-worker.ts', import.meta.url), { type: 'module' });
export const createPathSimplifyWorker = () =>
  new Worker(new URL('./path-simplify-worker.ts', import.meta.url), { type: 'module' });
/**
 * A script that fails to load doesn't throw here; it shows as an error event on the returned
 * worker.
 */
export const createShapeMatchWorker = () =>
  new Worker(new URL('./shape-match-worker.ts', import.meta.url), { type: 'module' });
export const createSkPathBoolWorker = () =>
  new Worker(new URL('./sk-path-bool-worker.ts', import.meta.url), { type: 'module' });
export const createSkPathWorker = () => new Worker(new URL('./sk-path-worker.ts', import.meta.url), { type: 'module' });
export const createSvgPathCombinedWorker = () =>
  new Worker(new URL('./svg-path-combined-worker.ts', import.meta.url), { type: 'module' });

export { WorkerTasks } from './worker-tasks';
