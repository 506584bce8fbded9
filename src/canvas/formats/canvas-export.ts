import { merge } from 'lodash-es';
import { type RectangleLike } from '@/geometry/rectangle';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import type { SceneElement } from '../contracts';
import { CANVAS_DATA_DEFAULTS } from '../defaults';
import { insistOnAdjusted, untilReady } from '../model/element-utilities';
import type { ElementRecord } from '../model/record';
import type { QCanvas } from '../q-canvas/q-canvas';
import { warnOfRepeatedCall } from './call-interval';
import { ElementCopies } from './element-picture';
import { getElementPathString, type PathStringOptions } from './element-path-string';

export interface CanvasDataOptions {
  vectorScaleNum?: number;
  imageData?: boolean;
  path?: boolean;
  pathOptions?: PathStringOptions;
  /** Filled shapes go out as paths. */
  vectorAsNoFill?: boolean;
  exportVectorPathWhenFill?: boolean;
  excludeOutSide?: boolean;
  outSideRange?: RectangleLike;
  clearSelected?: boolean;
  autoEndEditMode?: boolean;
  ids?: string[];
  excludeIds?: string[];
  excludeNoVisiblePainted?: boolean;
  excludeHidden?: boolean;
  /** Take the pixels or the path and answer what is kept of them as `extraPath`. */
  dataImageExport?(pixels: { imgData: Uint8ClampedArray; width: number; height: number }): Promise<unknown>;
  dataPathExport?(path: string): Promise<unknown>;
}

/** An element as pixels, as a path or as what the caller keeps of either. */
interface ExportedContent {
  imgData?: Uint8ClampedArray;
  /** Pixels. */
  oWidth?: number;
  oHeight?: number;
  path?: string;
  extraPath?: unknown;
}

export interface CanvasDataItem extends ElementRecord, ExportedContent {
  /** Its place on the canvas, in millimetres. */
  x: number;
  y: number;
  width: number;
  height: number;
}

/** Shapes smaller than this, in square millimetres, are drawn finer. */
const SMALL_AREA = 10_000;

interface TakenElement {
  record: ElementRecord;
  place: RectangleLike;
  path?: string;
  pixels?: ElementCopies;
}

async function exportPixels(pixels: ElementCopies, { dataImageExport }: CanvasDataOptions): Promise<ExportedContent> {
  // Together they would fill the graphics card.
  const canvas = await pixels.draw().finally(() => pixels.destroy());
  const { width, height } = canvas;
  const imgData = canvas.getContext('2d')!.getImageData(0, 0, width, height).data;
  const size = { oWidth: width, oHeight: height };
  if (!dataImageExport) return { imgData, ...size };
  return { extraPath: await dataImageExport({ imgData, width, height }), ...size };
}

const exportPath = async (path: string, { dataPathExport }: CanvasDataOptions): Promise<ExportedContent> =>
  dataPathExport ? { extraPath: await dataPathExport(path) } : { path };

/** What goes from a canvas to the machines: each element as pixels or as a path, with its place. */
export class CanvasExportMixin {
  async getCanvasData(this: QCanvas, given: CanvasDataOptions = {}): Promise<CanvasDataItem[]> {
    warnOfRepeatedCall('getCanvasData', 500);
    const options: CanvasDataOptions = merge({}, CANVAS_DATA_DEFAULTS, given);
    if (options.autoEndEditMode) this.finishCurMode();
    const { excludeOutSide, outSideRange, ids, excludeIds, excludeNoVisiblePainted, excludeHidden } = options;
    const elements = this.getInteractiveElements({
      excludeOutSide,
      outSideRange,
      ids,
      excludeIds,
      excludeNoVisiblePainted,
      excludeHidden,
    });
    if (options.clearSelected) this.clearSelected();
    await untilReady(elements);
    if (options.imageData) insistOnAdjusted(elements);
    // Outlines and pictures are taken at the same moment: while photographs are written, the drawing may change.
    const taken = elements.flatMap(element => this.takeData(options, element) ?? []);
    const items: CanvasDataItem[] = [];
    try {
      for (const { record, place, path, pixels } of taken)
        items.push({
          ...record,
          ...(pixels && (await exportPixels(pixels, options))),
          ...(path !== undefined && (await exportPath(path, options))),
          ...place,
        });
    } finally {
      for (const { pixels } of taken) pixels?.destroy();
    }
    return items;
  }

  /** An element as it is at this moment; nothing of one that has gone, or holds nothing. */
  takeData(this: QCanvas, options: CanvasDataOptions, element: SceneElement): TakenElement | undefined {
    if (element.destroyed) return undefined;
    if (element.isVaild?.() === false) {
      this.removeDisplay(element);
      return undefined;
    }
    const record: ElementRecord = element.toJSON(this.viewport);
    const { x, y, width, height } = this.getRealBoundsOf(element);
    const place = { x, y, width, height };
    const isBitmap = element.type === DISPLAY_TYPE.BITMAP;
    const asPixels = isBitmap || (!options.vectorAsNoFill && record.isFill && element.enableFill);
    const taken: TakenElement = { record, place };
    if (asPixels && options.imageData) {
      const wanted = width * height < SMALL_AREA ? 30 : 10;
      taken.pixels = new ElementCopies(this, { region: place, resolution: isBitmap ? 'original' : wanted });
      taken.pixels.add(element);
    }
    const hasPath = asPixels ? options.imageData && !isBitmap && options.exportVectorPathWhenFill : options.path;
    if (hasPath) taken.path = getElementPathString(element, this.viewport, options.pathOptions);
    return taken;
  }
}
