import { isInBrowser } from '@/platform/bridge';
import { buildCatalogue, resolve } from './build-catalogue';

/** Where a measure begins and ends on the picture. */
type MeasureColumns = Partial<Record<'startX' | 'startY' | 'endX' | 'endY', string>>;
export type DimensionName = 'shoulder_width' | 'length';

/** One view of a product. Every value is a text. */
export interface ModelRow {
  /** Two digits for the category, three for the model. */
  modelId: string;
  side?: string;
  size?: string;
  uuid?: string;
  isDefaultSize: string;
  /** A distance in pixels, and how long it really is. */
  pxToMm?: { px?: string; cm?: string };
  dimension?: Partial<Record<DimensionName, MeasureColumns>>;
}

/** A picture's address, a way to load it, or what is in a data file. */
export type Resource = string | (() => Promise<unknown>);
/** By path; a list of paths stands for itself. */
export type SceneResources = Record<string, Resource>;

export interface DimensionInfo {
  name: DimensionName;
  /** Millimetres. */
  value: number;
}

export interface CatalogueItem {
  type: 'model';
  id: string;
  name: string;
  modelImg?: Resource;
  sceneImg?: Resource;
  displacementImg?: Resource;
  thumbnailImg: string;
  side: string;
  size: string;
  isDefaultSize: boolean;
  pxToMm?: number;
  dimensionInfos?: DimensionInfo[];
  /** "remote": the page that embeds this one supplies the pictures. */
  origin?: string;
  /** Red, green and blue of what surrounds the scene. */
  ground?: readonly [number, number, number];
  /** Prints lie on white ink there, so the cloth doesn't darken them. */
  isColoured?: boolean;
}

export interface Option {
  name: string;
  value: string;
}
export interface ModelGroup {
  type: 'modelGroup';
  id: string;
  items: CatalogueItem[];
  sideOptions?: Option[];
  sizeOptions: Option[];
  defaultSize: string;
}
export type CatalogueEntry = CatalogueItem | ModelGroup;
export interface MockupCategory {
  name: string;
  items: CatalogueEntry[];
}

const IMAGES_TARGET = 'module';

/** Anew each time; what has been loaded stays in the page. */
export async function fetchScenes({ isFirst = false } = {}): Promise<MockupCategory[]> {
  console.log('[ Mockup ] image target:', IMAGES_TARGET);
  const { modelList, sceneResources, drawFirst } = await import('./garments/garment-scenes');
  if (isFirst) drawFirst();
  const scenes = await buildCatalogue(modelList, sceneResources);
  console.log('[ Mockup ] scenes', scenes);
  return scenes;
}

/** The next picture that the embedding page sends. */
const getRemoteImgDataURL = (): Promise<string> =>
  new Promise(answer => {
    const listen = ({ data, source }: MessageEvent<{ eventName?: string; payload?: Record<string, string> }>) => {
      if (source !== window.parent || data?.eventName !== 'responseData') return;
      if (data.payload?.action !== 'getImgDataURL') return;
      window.removeEventListener('message', listen);
      answer(data.payload.result);
    };
    window.addEventListener('message', listen);
  });

const PICTURES = ['modelImg', 'sceneImg', 'displacementImg'] as const;

/** Loads an item's large pictures into it. */
export async function fetchRemoteSceneImageDataURL<Given extends CatalogueItem | string>(item: Given): Promise<Given> {
  if (typeof item === 'string') return item;
  if (isInBrowser && item.origin === 'remote') {
    for (const name of PICTURES) if (item[name]) item[name] = await getRemoteImgDataURL();
    item.origin = 'remote-dataURL';
    return item;
  }
  await Promise.all(PICTURES.map(async name => (item[name] = (await resolve(item[name])) as string | undefined)));
  return item;
}
