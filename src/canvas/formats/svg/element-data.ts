import { Rectangle, type RectangleLike } from '@/geometry/rectangle';
import type { SceneElement } from '../../contracts';
import { calcObjsBounds } from '../../model/element-set';
import type { SvgDataOptions, SvgNode } from '../../model/svg-hooks';
import type { ElementQuery } from '../../q-canvas/display-layer';
import type { QCanvas } from '../../q-canvas/q-canvas';
import type { SvgTemplate } from './document';
import { createSvgFrame, type SvgFrame, type SvgFrameOptions } from './frame';
import type { SvgContent } from './serialize';

export interface BitmapExtraOptions {
  enabled?: boolean;
  /** "rendered": as fine as the output shows it; else one pixel a unit. */
  sizeMode?: string;
  renderedScale?: number;
  sizeFit?: { minWidth?: number; minHeight?: number; maxWidth?: number; maxHeight?: number };
  urlCache?: boolean;
  urlCacheImgSize?: { width: number; height: number };
}

export interface SvgExportOptions {
  objs?: ElementQuery;
  query?: ElementQuery;
  autoEndEditMode?: boolean;
  excludeHidden?: boolean;
  /** What the canvas hides is in the document, but isn't seen there either. */
  hidesHidden?: boolean;
  sortByZOrder?: boolean;
  frame?: SvgFrameOptions & { box?: string | RectangleLike };
  unit?: string;
  svgProps?: Record<string, unknown>;
  styleChildren?: SvgContent;
  template?: SvgTemplate;
  bitmapExtra?: BitmapExtraOptions;
  outputType?: string;
  getDataOptions?: SvgDataOptions;
}

export interface ElementData {
  obj: SceneElement;
  data: SvgNode;
}

export interface SvgSource {
  frame: SvgFrame;
  defs: SvgNode[];
  /** Makes the elements' nodes one after the other; the definitions they need come with them. */
  elements: Generator<ElementData>;
  /** Those that could not be written. Grows while nodes are made. */
  failed: SceneElement[];
}

/** Chooses the elements of an export and the frame around them. */
export function collectSvgSource(canvas: QCanvas, options: SvgExportOptions): SvgSource {
  if (options.autoEndEditMode) canvas.finishCurMode();
  const { viewport } = canvas;
  const objects = chooseElements(canvas, options);
  const { box = 'content', ...frameOptions } = options.frame ?? {};
  const framed = options.hidesHidden ? objects.filter(({ visible }) => visible) : objects;
  const content = boxOfFrame(box, framed.length ? framed : objects, viewport);
  const isSeen = (object: SceneElement) => {
    const bounds = calcObjsBounds([object], { withStroke: true, relativeObj: viewport });
    return bounds.isEmpty() || content.intersects(bounds.getRectangle());
  };
  const defs: SvgNode[] = [];
  const dataOptions: SvgDataOptions = {
    relativeObj: viewport,
    defsChildren: defs,
    isPixelUnit: options.unit === 'px',
    ...options.getDataOptions,
  };
  const failed: SceneElement[] = [];
  const elements = createElementData(box === 'content' ? objects : objects.filter(isSeen), dataOptions, failed);
  return { frame: createSvgFrame(content, frameOptions), defs, elements, failed };
}

function chooseElements(canvas: QCanvas, options: SvgExportOptions): SceneElement[] {
  const all = [...canvas.getViewportDisplayObjects(options.query ?? options.objs)];
  const objects = options.excludeHidden ? all.filter(({ visible }) => visible) : all;
  return options.sortByZOrder ? objects.sort((one, other) => one.zOrder - other.zOrder) : objects;
}

function boxOfFrame(
  box: string | RectangleLike,
  objects: readonly SceneElement[],
  viewport: QCanvas['viewport'],
): Rectangle {
  const content = new Rectangle(0, 0, viewport.worldWidth, viewport.worldHeight);
  if (typeof box === 'object') content.copyFrom(box);
  else if (box !== 'viewport')
    content.copyFrom(calcObjsBounds(objects, { withStroke: true, relativeObj: viewport }).getRectangle());
  content.width = Math.max(1, content.width);
  content.height = Math.max(1, content.height);
  return content;
}

function* createElementData(
  objects: readonly SceneElement[],
  options: SvgDataOptions,
  failed: SceneElement[],
): Generator<ElementData> {
  for (const obj of objects) {
    let data: SvgNode | undefined;
    try {
      data = obj.willExportAsSVGPath() ? obj.exportAsSVGPath(options) : obj.getSVGData(options);
    } catch (error) {
      console.warn('ignore error when iterate SVG', error);
      failed.push(obj);
    }
    if (data) yield { obj, data };
  }
}
