import { merge } from 'lodash-es';
import type { RectangleLike } from '@/geometry/rectangle';
import { fitSizeWithLimits } from '@/geometry/sizes';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import type { SceneElement } from '../../contracts';
import { CANVAS_THUMBNAIL_DEFAULTS, OBJECT_THUMBNAIL_DEFAULTS, SVG_EXPORT_DEFAULTS } from '../../defaults';
import { untilReady } from '../../model/element-utilities';
import { loadSvgAsImage } from '../../model/images';
import { addTransform, parseSvgTransform } from '../../model/svg-export';
import type { SvgNode } from '../../model/svg-hooks';
import type { QCanvas } from '../../q-canvas/q-canvas';
import { renderOffscreen } from '../offscreen';
import { writeSvgDocument } from './document';
import { collectSvgSource, type BitmapExtraOptions, type ElementData, type SvgExportOptions } from './element-data';
import type { SvgFrame } from './frame';
import { serializeSvg } from './serialize';

/** Work that lasts longer lets the page breathe. */
const LONGEST_TURN = 60;

export interface SvgText {
  data: string;
  /** How many elements of each type were written. */
  objTypeCounts: Record<string, number>;
}

export interface SvgPicture {
  data: HTMLCanvasElement;
}

type UpdateCounted = SceneElement & { graphicsUpdateId?: number };

const thumbnailUrls = new WeakMap<SceneElement, { updateId: number | undefined; url: string }>();

/** Pictures of bitmap elements for a document, without their place in it. */
class BitmapShots {
  constructor(
    private readonly canvas: QCanvas,
    private readonly options: BitmapExtraOptions,
    private readonly frame: SvgFrame,
  ) {}

  /** Draws what the element's `image` node frames: of a masked picture that is only a part. */
  shoot(element: SceneElement, image: SvgNode, fitSize = this.options.sizeFit): HTMLCanvasElement {
    const { sizeMode, renderedScale = 1 } = this.options;
    const contentFrame = image.attrs as unknown as RectangleLike;
    const { width, height } = contentFrame;
    const scale = sizeMode === 'rendered' ? this.frame.viewScale * renderedScale * Math.abs(element.scale.x) : 1;
    const size = { width: width * scale, height: height * scale };
    const fitted = fitSize ? fitSizeWithLimits(size, fitSize) : size;
    // Fill and line of the print view are nodes of their own in the document.
    const { overlay } = element;
    if (overlay) overlay.visible = false;
    try {
      return renderOffscreen(element, (node, options) => this.canvas.app.extract(node, options), {
        contentFrame,
        scale: (fitted.width || 1) / (width || 1),
        maxSize: this.canvas.contextInfo?.bitmapMaxSize,
      }).canvas;
    } finally {
      if (overlay) overlay.visible = true;
    }
  }

  getUrl(element: UpdateCounted, image: SvgNode): string {
    const { urlCache, urlCacheImgSize = { width: 64, height: 64 } } = this.options;
    if (!urlCache) return this.shoot(element, image).toDataURL();
    const updateId = element.graphicsUpdateId;
    const kept = thumbnailUrls.get(element);
    if (kept && updateId !== undefined && kept.updateId === updateId) return kept.url;
    const { width: maxWidth, height: maxHeight } = urlCacheImgSize;
    const url = this.shoot(element, image, { maxWidth, maxHeight }).toDataURL();
    thumbnailUrls.set(element, { updateId, url });
    return url;
  }

  /** Puts the picture into the element's own `image` node. */
  fill({ obj, data }: ElementData): void {
    if (obj.type !== DISPLAY_TYPE.BITMAP) return;
    const images = data.tag === 'image' ? [data] : childNodes(data).filter(({ tag }) => tag === 'image');
    for (const image of images) image.attrs['xlink:href'] = this.getUrl(obj, image);
  }
}

const childNodes = ({ children }: SvgNode) =>
  [children ?? []].flat().filter((child): child is SvgNode => typeof child === 'object');

/** SVG documents of a canvas, and pictures drawn through them. */
export class CanvasSvgMixin {
  /** The canvas or a part of it as an SVG document. */
  exportSVG(this: QCanvas, options: SvgExportOptions = {}): SvgText {
    const merged = mergeOptions(SVG_EXPORT_DEFAULTS, options);
    const writing = writeSvg(this, merged);
    for (;;) {
      const { done, value } = writing.next();
      if (done) return value;
    }
  }

  /** The same, without holding up the page. */
  exportSVGString(this: QCanvas, options: SvgExportOptions = {}): Promise<SvgText> {
    return writeInTurns(this, mergeOptions(SVG_EXPORT_DEFAULTS, options));
  }

  exportObjThumbnail(this: QCanvas, options: SvgExportOptions = {}): Promise<SvgText | SvgPicture | undefined> {
    return generateSvg(this, mergeOptions(OBJECT_THUMBNAIL_DEFAULTS, options));
  }

  exportCanvasThumbnail(this: QCanvas, options: SvgExportOptions = {}): Promise<SvgText | SvgPicture | undefined> {
    return generateSvg(this, mergeOptions(CANVAS_THUMBNAIL_DEFAULTS, options));
  }
}

/** Queries and nodes are taken over as they are: merging would copy whole elements. */
function mergeOptions(defaults: object, options: SvgExportOptions): SvgExportOptions {
  const { objs, query, getDataOptions, ...plain } = options;
  const { relativeObj, defsChildren, ...dataOptions } = getDataOptions ?? {};
  const merged: SvgExportOptions = merge({}, defaults, plain, { getDataOptions: dataOptions });
  if (relativeObj) merged.getDataOptions!.relativeObj = relativeObj;
  if (defsChildren) merged.getDataOptions!.defsChildren = defsChildren;
  if (objs !== undefined) merged.objs = objs;
  if (query !== undefined) merged.query = query;
  return merged;
}

/** The form that `outputType` names; nothing for an unknown one. */
export async function generateSvg(
  canvas: QCanvas,
  options: SvgExportOptions,
): Promise<SvgText | SvgPicture | undefined> {
  switch (options.outputType) {
    case 'svg-string':
    case 'async-svg-string':
      return writeInTurns(canvas, options);
    case 'canvas':
    case 'canvas-new':
      return { data: await drawSvg(canvas, options, options.outputType === 'canvas-new') };
    default:
      return undefined;
  }
}

/** Taken before anything waits: the selection may change while pictures load. */
async function withReadyElements(canvas: QCanvas, options: SvgExportOptions): Promise<SvgExportOptions> {
  if (options.autoEndEditMode) canvas.finishCurMode();
  const objs = canvas.getViewportDisplayObjects(options.query ?? options.objs);
  await untilReady(objs);
  return { ...options, query: undefined, objs };
}

async function writeInTurns(canvas: QCanvas, options: SvgExportOptions): Promise<SvgText> {
  const writing = writeSvg(canvas, await withReadyElements(canvas, options));
  let begin = performance.now();
  for (;;) {
    const { done, value } = writing.next();
    if (done) return value;
    if (performance.now() - begin <= LONGEST_TURN) continue;
    await new Promise(resolve => setTimeout(resolve));
    begin = performance.now();
  }
}

/** Stops after each element, so that the caller may let others work. */
function* writeSvg(canvas: QCanvas, options: SvgExportOptions): Generator<void, SvgText> {
  const { frame, defs, elements } = collectSvgSource(canvas, options);
  const shots = options.bitmapExtra?.enabled ? new BitmapShots(canvas, options.bitmapExtra, frame) : undefined;
  const objTypeCounts: Record<string, number> = {};
  const written: string[] = [];
  for (const item of elements) {
    shots?.fill(item);
    if (options.hidesHidden && !item.obj.visible) item.data.attrs.display = 'none';
    written.push(serializeSvg(item.data));
    objTypeCounts[item.obj.type] = (objTypeCounts[item.obj.type] ?? 0) + 1;
    yield;
  }
  if (defs.length) written.unshift(serializeSvg({ tag: 'defs', attrs: {}, children: defs }));
  const { unit, svgProps, styleChildren, template } = options;
  const { width: contentWidth, height: contentHeight, viewBox } = frame;
  const properties = { content: written.join(''), contentWidth, contentHeight, viewBox, svgProps, styleChildren, unit };
  return { data: writeSvgDocument(properties, template), objTypeCounts };
}

// ---- pictures

async function drawSvg(canvas: QCanvas, options: SvgExportOptions, direct: boolean): Promise<HTMLCanvasElement> {
  const { frame, defs, elements } = collectSvgSource(canvas, await withReadyElements(canvas, options));
  const shots = new BitmapShots(canvas, options.bitmapExtra ?? {}, frame);
  const picture = document.createElement('canvas');
  picture.width = Math.max(1, Math.round(frame.width));
  picture.height = Math.max(1, Math.round(frame.height));
  const context = picture.getContext('2d');
  if (!context) throw new Error('The picture could not be drawn');

  let waiting: SvgNode[] = [];
  const flush = async () => {
    if (!waiting.length) return;
    const content = serializeSvg([{ tag: 'defs', attrs: {}, children: defs }, ...waiting]);
    waiting = [];
    const { width: contentWidth, height: contentHeight, viewBox } = frame;
    const { styleChildren, svgProps } = options;
    const text = writeSvgDocument({
      content,
      contentWidth,
      contentHeight,
      viewBox,
      styleChildren,
      svgProps,
      unit: 'px',
    });
    const image = await loadSvgAsImage(text);
    context.resetTransform();
    context.drawImage(image, 0, 0, picture.width, picture.height);
    URL.revokeObjectURL(image.src);
  };
  const draw = async (node: SvgNode, obj: SceneElement): Promise<void> => {
    if (node.tag === 'g') {
      const transform = node.attrs.transform as string | undefined;
      for (const child of childNodes(node)) {
        await draw(transform ? addTransform({ ...child, attrs: { ...child.attrs } }, transform, true) : child, obj);
      }
    } else if (node.tag === 'image') {
      await flush();
      placeContext(context, frame, node);
      const { x, y, width, height } = node.attrs as unknown as RectangleLike;
      context.drawImage(shots.shoot(obj, node), x, y, width, height);
    } else if (direct && !usesDefinitions(node)) {
      await flush();
      placeContext(context, frame, node);
      drawPath(context, node, obj, frame.viewScale);
    } else waiting.push(node);
  };
  for (const { obj, data } of elements) await draw(data, obj);
  await flush();
  return picture;
}

/** Gradients and masks exist in a document only. */
function usesDefinitions({ attrs: { fill, stroke, mask } }: SvgNode): boolean {
  return [fill, stroke, mask].some(value => String(value ?? '').startsWith('url('));
}

function placeContext(context: CanvasRenderingContext2D, { viewScale, viewBox }: SvgFrame, node: SvgNode): void {
  context.setTransform(viewScale, 0, 0, viewScale, -viewBox[0] * viewScale, -viewBox[1] * viewScale);
  const matrix = parseSvgTransform(node.attrs.transform);
  if (matrix) context.transform(matrix.a, matrix.b, matrix.c, matrix.d, matrix.tx, matrix.ty);
}

function drawPath(context: CanvasRenderingContext2D, node: SvgNode, obj: SceneElement, viewScale: number): void {
  const { d, fill, stroke, 'fill-rule': fillRule } = node.attrs as Record<string, string | undefined>;
  const outline = new Path2D(d ?? obj.toPathString());
  if (fill && fill !== 'none') {
    context.fillStyle = fill;
    context.fill(outline, fillRule === 'evenodd' ? 'evenodd' : 'nonzero');
  }
  if (stroke && stroke !== 'none') {
    const { a, b } = context.getTransform();
    context.strokeStyle = stroke;
    context.lineWidth = 1 / (Math.hypot(a, b) || viewScale);
    context.stroke(outline);
  }
}
