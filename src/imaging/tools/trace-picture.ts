import type { TracedColour } from '@/canvas/q-canvas/image-process';
import { addCallback, clearTaskList, enableToFillSvg, terminateTask } from '@/project';
import { QCanvasManager } from '@/project/canvases/registry';

export const TraceType = { IMAGE_TRACING: 'imageTracing', CENTER_TRACING: 'centerTracing' } as const;
export type TraceType = (typeof TraceType)[keyof typeof TraceType];

export interface TraceSettings {
  /** How different colours may be and still count as one. */
  aberrationThreshold: number;
  /** Specks of so many pixels are left out. */
  turdsize: number;
  /** 0 for corners, 1 for curves only. */
  alphamax: number;
  layeredByColor: boolean;
}

export const TRACE_DEFAULTS: TraceSettings = {
  aberrationThreshold: 100,
  turdsize: 50,
  alphamax: 0.8,
  layeredByColor: true,
};

export interface Trace {
  paths: TracedColour[];
  /** It has so many points that filling it will be slow. */
  isHard: boolean;
}

type TraceResult = string | (string | { path: string | string[]; color?: string })[];

const LONGEST_CENTRE_TRACE = 60_000;
let task = 0;

/** Nothing when the picture gives no lines that could be used, or when the trace was cancelled. */
export async function tracePicture(
  surface: HTMLCanvasElement,
  type: TraceType,
  settings: TraceSettings,
): Promise<Trace | undefined> {
  const pixels = surface.getContext('2d')!.getImageData(0, 0, surface.width, surface.height);
  const result: TraceResult =
    type === TraceType.IMAGE_TRACING
      ? await QCanvasManager.convertToSvgPath(pixels, settings)
      : await traceCentres(pixels, settings);
  if (!result || result === 'cancel') return undefined;
  const [isHard, isImpossible] = enableToFillSvg([result].flat());
  const paths = [result]
    .flat()
    .flatMap((item): TracedColour[] =>
      typeof item === 'string'
        ? [{ path: item }]
        : [item.path].flat().map(path => ({ path, color: item.color && `rgb(${item.color})` })),
    )
    .filter(({ path }) => path && path !== 'M0,0');
  return isImpossible || !paths.length ? undefined : { paths, isHard };
}

/** The guard ends its own task, not one that has begun since. */
async function traceCentres(pixels: ImageData, settings: TraceSettings): Promise<TraceResult> {
  clearTaskList();
  const key = `centre-${++task}`;
  const guard = setTimeout(() => terminateTask(key), LONGEST_CENTRE_TRACE);
  try {
    return await QCanvasManager.genCenterTrace(
      [pixels],
      settings as never,
      ((_: unknown, stop: () => void) => addCallback(key, undefined, stop)) as never,
    );
  } finally {
    clearTimeout(guard);
  }
}
