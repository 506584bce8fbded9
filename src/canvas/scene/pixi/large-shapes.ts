import type { Triangles } from '@/geometry/triangulate';
import type { ShapePath } from '..';
import { cutTriangles, type LineForm, type TriangleRequest } from './cut-triangles';

/** Contours that are handed over in one piece: thousands of single lists would take long to copy. */
export interface WorkerRequest extends Omit<TriangleRequest, 'contours'> {
  id: number;
  points: Float64Array<ArrayBuffer>;
  /** Where each contour ends among the points' numbers. */
  ends: number[];
}

export interface WorkerAnswer {
  id: number;
  triangles?: Triangles;
  error?: string;
}

/** Shapes with more points than this are cut into triangles by a worker: the page would stand still meanwhile. */
const MOST_POINTS = 4000;

interface Cut {
  /** Of the shape and the line's form when the cut began. */
  state: string;
  triangles?: Triangles;
  listeners: Set<() => void>;
}

/** The latest fill and the latest line of each shape: many nodes may share one. */
const cuts = { fill: new WeakMap<ShapePath, Cut>(), line: new WeakMap<ShapePath, Cut>() };
const answers = new Map<number, (answer: WorkerAnswer) => void>();
let worker: Worker | undefined;
let lastId = 0;

export const countPoints = (contours: readonly Float64Array[]) =>
  contours.reduce((sum, { length }) => sum + length / 2, 0);

export const isLarge = (shape: ShapePath, tolerance: number) => countPoints(shape.flat(tolerance)) > MOST_POINTS;

/**
 * The triangles of a shape's fill, or of its line. Those of a large shape come later when `onReady` is given: nothing is
 * returned then, and `onReady` is called as soon as it's worth asking again.
 */
export function trianglesOf(
  shape: ShapePath,
  tolerance: number,
  line?: LineForm,
  onReady?: () => void,
): Triangles | null {
  const request: TriangleRequest = { contours: shape.flat(tolerance), fillRule: shape.fillRule, line };
  const known = cuts[line ? 'line' : 'fill'];
  const state = `${shape.version} ${shape.fillRule} ${tolerance} ${JSON.stringify(line)}`;
  let cut = known.get(shape);
  if (cut?.state === state && cut.triangles) return cut.triangles;
  if (!onReady || !isLarge(shape, tolerance) || typeof Worker === 'undefined') {
    const triangles = cutTriangles(request);
    known.set(shape, { state, triangles, listeners: new Set() });
    return triangles;
  }
  // One cut of a shape at a time: whoever waits asks again after it, for the state that the shape has then.
  if (!cut || cut.triangles) {
    cut = { state, listeners: new Set() };
    known.set(shape, cut);
    void cutApart(request, cut);
  }
  cut.listeners.add(onReady);
  return null;
}

async function cutApart(request: TriangleRequest, cut: Cut): Promise<void> {
  // The frame that asks has enough to do with what it shows meanwhile.
  await new Promise(resolve => setTimeout(resolve));
  worker ??= startWorker();
  const id = ++lastId;
  const answered = new Promise<WorkerAnswer>(resolve => answers.set(id, resolve));
  const { contours, ...form } = request;
  const points = new Float64Array(countPoints(contours) * 2);
  let end = 0;
  const ends = contours.map(contour => {
    points.set(contour, end);
    return (end += contour.length);
  });
  worker.postMessage({ id, ...form, points, ends } satisfies WorkerRequest, [points.buffer]);
  const { triangles, error } = await answered;
  if (error) console.error('A large shape could not be drawn:', error);
  cut.triangles = triangles ?? { positions: new Float32Array(), indices: new Uint32Array() };
  const { listeners } = cut;
  cut.listeners = new Set();
  for (const listener of listeners) listener();
}

function startWorker(): Worker {
  const started = new Worker(new URL('./triangle-worker.ts', import.meta.url), { type: 'module' });
  started.onmessage = ({ data }: MessageEvent<WorkerAnswer>) => {
    answers.get(data.id)?.(data);
    answers.delete(data.id);
  };
  // A worker that breaks down takes all its open requests along; the next shape starts another.
  started.onerror = event => {
    worker = undefined;
    started.terminate();
    const open = [...answers];
    answers.clear();
    for (const [id, answer] of open) answer({ id, error: event.message });
  };
  return started;
}
