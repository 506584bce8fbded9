import { ref, shallowRef, type Ref } from 'vue';
import { createSurface } from '@/canvas/model/surface';
import type { EditablePicture, TracedColour } from '@/canvas/q-canvas/image-process';
import type { PointLike } from '@/geometry/point';
import type { AddCallback } from '@/workers/worker-pool';
import { QCanvasManager } from '../canvases/registry';
import { displayPointsOverSize, drawnPoints, enableToFillSvg } from '../traced-paths';

export const TraceType = { IMAGE_TRACING: 'imageTracing', CENTER_TRACING: 'centerTracing' } as const;
export type TraceType = (typeof TraceType)[keyof typeof TraceType];

export interface TraceParams {
  /** How different colours may be and still count as one. */
  aberrationThreshold: number;
  /** Specks of so many pixels are left out. */
  turdsize: number;
  /** 0 for corners, 1 for curves only. */
  alphamax: number;
  layeredByColor: boolean;
}

export const TRACE_DEFAULTS: TraceParams = {
  aberrationThreshold: 100,
  turdsize: 50,
  alphamax: 0.8,
  layeredByColor: true,
};

interface Trace {
  paths: TracedColour[];
  hardToFillSvg: boolean;
}

type TraceResult = string | (string | { path: string | string[]; color?: string })[];

/** The tasks of workers that one trace is made of. Later ones begin when the first have ended. */
class TraceTasks {
  #stops: (() => void)[] = [];
  #isStopped = false;

  readonly addCallback: AddCallback = (_, stop) => (this.#isStopped ? stop() : this.#stops.push(stop));

  terminateTask(): void {
    this.#isStopped = true;
    for (const stop of this.#stops.splice(0)) stop();
  }
}

const LONGEST_CENTRE_TRACE = 60_000;
/**
 * Of more pixels mostly come more lines than can be filled. What is still too much then is traced in a smaller copy, and
 * at last without specks that have so many pixels there.
 */
const ATTEMPTS: { most: number; isCoarse?: boolean }[] = [{ most: 8e6 }, { most: 2e6 }, { most: 2e6, isCoarse: true }];
const LEAST_PIXELS = 2e6;

/** The pixels of a picture, or those of a smaller copy of a large one. */
function readTraced(surface: HTMLCanvasElement, most: number): { pixels: ImageData; scale: number } {
  const scale = Math.min(1, Math.sqrt(most / (surface.width * surface.height)));
  let traced = surface;
  if (scale < 1) {
    traced = createSurface(Math.floor(surface.width * scale), Math.floor(surface.height * scale));
    const context = traced.getContext('2d')!;
    context.imageSmoothingQuality = 'high';
    context.drawImage(surface, 0, 0, traced.width, traced.height);
  }
  return { pixels: traced.getContext('2d')!.getImageData(0, 0, traced.width, traced.height), scale };
}

function traceOnce(
  type: TraceType,
  pixels: ImageData,
  params: TraceParams,
  tasks: TraceTasks,
): Promise<TraceResult | undefined> {
  return type === TraceType.IMAGE_TRACING
    ? QCanvasManager.convertToSvgPath(pixels, params, tasks.addCallback)
    : traceCentres(pixels, params, tasks);
}

/** The lines of a trace, whose pixels are so large in the picture. */
const toPaths = (result: TraceResult, unit: PointLike): TracedColour[] =>
  [result]
    .flat()
    .flatMap((item): TracedColour[] =>
      typeof item === 'string'
        ? [{ path: item, unit }]
        : [item.path].flat().map(path => ({ path, unit, color: item.color && `rgb(${item.color})` })),
    )
    .filter(({ path }) => path && path !== 'M0,0');

/** Nothing when the picture gives no lines that could be used, or when the trace was stopped. */
async function tracePicture(
  surface: HTMLCanvasElement,
  type: TraceType,
  params: TraceParams,
  tasks: TraceTasks,
): Promise<Trace | undefined> {
  const isLarge = surface.width * surface.height > LEAST_PIXELS;
  for (const { most, isCoarse } of isLarge ? ATTEMPTS : ATTEMPTS.slice(0, 1)) {
    const { pixels, scale } = readTraced(surface, most);
    const turdsize = isCoarse ? params.turdsize : params.turdsize * scale ** 2;
    const result = await traceOnce(type, pixels, { ...params, turdsize }, tasks);
    if (!result || result === 'cancel') return undefined;
    const [isHard, isImpossible] = enableToFillSvg([result].flat());
    if (isImpossible) continue;
    const paths = toPaths(result, { x: surface.width / pixels.width, y: surface.height / pixels.height });
    if (!paths.length) return undefined;
    return { paths, hardToFillSvg: isHard || displayPointsOverSize(paths.map(({ path }) => drawnPoints(path))) };
  }
  return undefined;
}

async function traceCentres(pixels: ImageData, params: TraceParams, tasks: TraceTasks): Promise<TraceResult> {
  const guard = setTimeout(() => tasks.terminateTask(), LONGEST_CENTRE_TRACE);
  try {
    return await QCanvasManager.genCenterTrace([pixels], params, tasks.addCallback);
  } finally {
    clearTimeout(guard);
  }
}

/** The lines found in the picture of the open tool, until they become part of the drawing. */
export function useImageTracing(picture: Ref<EditablePicture | undefined>) {
  const tracedPaths = shallowRef<TracedColour[]>([]);
  const imageTracingLoading = ref(false);
  /** So many points that filling will be slow. */
  const hardToFillSvg = ref(false);
  const failToFillSvg = ref(false);
  /** Only the newest of several traces counts. */
  let latest = new TraceTasks();

  /** The one before would keep the workers from the next for seconds. */
  function beginNext(): TraceTasks {
    latest.terminateTask();
    return (latest = new TraceTasks());
  }

  function clearTracing(): void {
    beginNext();
    tracedPaths.value = [];
    imageTracingLoading.value = hardToFillSvg.value = failToFillSvg.value = false;
  }

  async function generatorImageTracing({ params, type }: { params: TraceParams; type: TraceType }): Promise<void> {
    if (!picture.value) return;
    const own = beginNext();
    imageTracingLoading.value = true;
    const found = await tracePicture(picture.value.surface, type, params, own).catch(() => undefined);
    if (own !== latest) return;
    imageTracingLoading.value = false;
    failToFillSvg.value = !found;
    if (!found) return; // The old lines stay until there are new ones.
    tracedPaths.value = found.paths;
    hardToFillSvg.value = found.hardToFillSvg;
  }

  return {
    tracedPaths,
    imageTracingLoading,
    hardToFillSvg,
    failToFillSvg,
    clearTracing,
    generatorImageTracing,
  };
}
