/*
 * Offers the views of all garments in two forms: rows with their measures in pixels, and loaders
 * keyed by the path of a picture. The rows are worked out while the module loads, which needs only
 * the lines; rendering waits until a loader or drawFirst asks the worker. The loaders for model,
 * scene and relief of a view send the same request and so share one key among the recent results.
 */
import { blobToDataURL } from '@/canvas/model/data-addresses';
import { WorkerTasks } from '@/workers';
import type { ModelRow, SceneResources } from '../mockup-catalogue';
import { RecentResults } from '../recent-results';
import type { Measure } from './garment-drawing';
import { garments, type Garment, type GarmentSide } from './garment-list';
import type { GarmentFiles, GarmentRequest } from './garment-worker';

/** Of the large pictures. */
const PIXELS = 1200;
/** Cloth whose colours are all above this shows a print as it is. */
const PALE = 200;
/** Garments whose pictures are kept for the next time. */
const KEPT = 8;

const worker = new WorkerTasks(() => new Worker(new URL('./garment-worker.ts', import.meta.url), { type: 'module' }));
/**
 * The key is the request as JSON, so the order of its properties counts: drawFirst and resourcesOf
 * both write modelId, side, size.
 */
const drawn = new RecentResults<GarmentFiles>(KEPT);

/** All pictures of a garment come from one drawing. */
const draw = (request: Omit<GarmentRequest, 'pixels'>): Promise<GarmentFiles> =>
  drawn.get(JSON.stringify(request), () => worker.ask('drawGarment', { ...request, pixels: PIXELS }));

/** Begins with the garment that a first mock-up shows, before anybody asks for its pictures. */
export function drawFirst(): void {
  const { modelId, sides, defaultSize } = garments[0];
  // Nobody waits for this promise; the empty catch keeps a failure from being reported as an
  // unhandled rejection.
  draw({ modelId, side: sides?.[0], size: defaultSize }).catch(() => {});
}

interface View {
  garment: Garment;
  side?: GarmentSide;
  size?: string;
}
const viewsOf = (garment: Garment): View[] =>
  (garment.sides ?? [undefined]).flatMap(side => (garment.sizes ?? [undefined]).map(size => ({ garment, side, size })));
const views = garments.flatMap(viewsOf);

function rowOf({ garment, side, size }: View): ModelRow {
  const { side: width, origin, measures } = garment.draw(side, size);
  // On a square of 1000 millimetres, 250 of them become 300 of the 1200 pixels.
  const pixel = (value: number) => String((value * PIXELS) / width);
  const place = ({ start, end }: Measure) => ({
    startX: pixel(start[0] + origin.x),
    startY: pixel(start[1] + origin.y),
    endX: pixel(end[0] + origin.x),
    endY: pixel(end[1] + origin.y),
  });
  const { shoulder_width: shoulders, length } = measures;
  // The cm value is the real width of the whole square: 1000 drawn millimetres at a scale of 0.62
  // give 62.
  return {
    modelId: garment.modelId,
    side: side ?? '',
    size: size ?? '',
    uuid: '',
    isDefaultSize: size !== undefined && size === garment.defaultSize ? 'TRUE' : '',
    pxToMm: { px: String(PIXELS), cm: String((width * (garment.scale?.(size) ?? 1)) / 10) },
    dimension: {
      ...(shoulders && { shoulder_width: place(shoulders) }),
      ...(length && { length: place(length) }),
    },
  };
}

const thumbnails = new Map<string, Promise<string>>();
/** All views of a garment share one. */
function loadThumbnail(modelId: string): Promise<string> {
  const load = async () => {
    const response = await fetch(`garments/${modelId}.thumbnail.png`);
    if (!response.ok) throw new Error(`The picture of ${modelId} is missing.`);
    return blobToDataURL(await response.blob());
  };
  // The promise is stored before it settles, so views that ask at the same time share one fetch. A
  // failed one is dropped again, and the next call tries anew.
  const thumbnail = thumbnails.get(modelId) ?? load();
  thumbnails.set(modelId, thumbnail);
  thumbnail.catch(() => thumbnails.delete(modelId));
  return thumbnail;
}

function resourcesOf({ garment, side, size }: View): SceneResources {
  const { modelId } = garment;
  // For 01001, Front, M the folder ends in 01/001/Front/M and the name is 01001_front_m; a missing
  // side or size simply drops out.
  const root = `./assets/scenes/${modelId.slice(0, 2)}/${modelId.slice(2)}`;
  const folder = [root, side, size].filter(Boolean).join('/');
  const name = [modelId, side, size].filter(Boolean).join('_').toLowerCase();
  const { ground, cloth } = garment.colours;
  // The relief's loader is listed under the same condition by which the worker renders it, hence
  // the assertion.
  const load = (kind: keyof GarmentFiles) => async () => blobToDataURL((await draw({ modelId, side, size }))[kind]!);
  return {
    [`${root}/${modelId}.thumbnail.png`]: () => loadThumbnail(modelId),
    [`${folder}/${name}.model.png`]: load('model'),
    [`${folder}/${name}.scene.png`]: load('scene'),
    ...(garment.hasRelief?.(side) && { [`${folder}/${name}.displacement.png`]: load('displacement') }),
    // What surrounds the picture goes on in its colour.
    [`${folder}/${name}.data.json`]: async () => ({ ground, isColoured: Math.min(...cloth) < PALE }),
  };
}

export const modelList: readonly ModelRow[] = views.map(rowOf);
export const sceneResources: SceneResources = Object.assign({}, ...views.map(resourcesOf)) as SceneResources;
