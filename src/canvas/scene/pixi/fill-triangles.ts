import { triangulate, type Triangles } from '../../geometry/triangulate';
import type { ShapePath } from '..';

export interface TriangulationRequest {
  id: number;
  contours: Float64Array[];
  fillRule: ShapePath['fillRule'];
}

export interface TriangulationAnswer {
  id: number;
  triangles?: Triangles;
  error?: string;
}

/** Fills with more points than this are cut into triangles by a worker: the page would stand still meanwhile. */
const MOST_POINTS = 4000;

/** What large shapes were cut into, and for which state of them. */
const finished = new WeakMap<ShapePath, { state: string; triangles: Triangles }>();
const running = new Map<ShapePath, (() => void)[]>();
const answers = new Map<number, (answer: TriangulationAnswer) => void>();
let worker: Worker | undefined;
let lastId = 0;

/**
 * The triangles of a shape's fill. Those of a large shape come later when `onReady` is given: nothing is returned then,
 * and `onReady` is called as soon as it's worth asking again.
 */
export function fillTriangles(shape: ShapePath, tolerance: number, onReady?: () => void): Triangles | null {
  const contours = shape.flat(tolerance);
  const points = contours.reduce((sum, { length }) => sum + length / 2, 0);
  if (points <= MOST_POINTS) return triangulate(contours, shape.fillRule);
  const state = `${shape.version} ${shape.fillRule} ${tolerance}`;
  const known = finished.get(shape);
  if (known?.state === state) return known.triangles;
  const keep = (triangles: Triangles) => {
    finished.set(shape, { state, triangles });
    return triangles;
  };
  if (!onReady || typeof Worker === 'undefined') return keep(triangulate(contours, shape.fillRule));

  const waiting = running.get(shape);
  if (waiting) {
    waiting.push(onReady);
    return null;
  }
  const listeners = [onReady];
  running.set(shape, listeners);
  void triangulateApart(contours, shape.fillRule).then(({ triangles, error }) => {
    if (error) console.error('A fill could not be computed:', error);
    keep(triangles ?? { positions: new Float32Array(), indices: new Uint32Array() });
    running.delete(shape);
    for (const listener of listeners) listener();
  });
  return null;
}

function triangulateApart(contours: Float64Array[], fillRule: ShapePath['fillRule']): Promise<TriangulationAnswer> {
  worker ??= startWorker();
  const id = ++lastId;
  const answered = new Promise<TriangulationAnswer>(resolve => answers.set(id, resolve));
  worker.postMessage({ id, contours, fillRule } satisfies TriangulationRequest);
  return answered;
}

function startWorker(): Worker {
  const started = new Worker(new URL('./triangulation-worker.ts', import.meta.url), { type: 'module' });
  started.onmessage = ({ data }: MessageEvent<TriangulationAnswer>) => {
    answers.get(data.id)?.(data);
    answers.delete(data.id);
  };
  // A worker that breaks down takes all its open requests along; the next fill starts another.
  started.onerror = event => {
    worker = undefined;
    started.terminate();
    const open = [...answers];
    answers.clear();
    for (const [id, answer] of open) answer({ id, error: event.message });
  };
  return started;
}
