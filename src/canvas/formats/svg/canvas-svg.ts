import { merge } from 'lodash-es';
import type { SceneElement } from '../../contracts';
import { CANVAS_THUMBNAIL_DEFAULTS, OBJECT_THUMBNAIL_DEFAULTS, SVG_EXPORT_DEFAULTS } from '../../defaults';
import { untilReady } from '../../model/element-utilities';
import type { QCanvas } from '../../q-canvas/q-canvas';
import { BitmapShots } from './bitmap-shots';
import { writeSvgDocument } from './document';
import { collectSvgSource, type SvgExportOptions } from './element-data';
import { serializeSvg } from './serialize';
import { SvgPainter } from './svg-painter';

/** Work that lasts longer lets the page breathe. */
const LONGEST_TURN = 60;

export interface SvgText {
  data: string;
  /** How many elements of each type were written. */
  objTypeCounts: Record<string, number>;
  /** The document lacks these: they could not be written. */
  failed: SceneElement[];
}

export interface SvgPicture {
  data: HTMLCanvasElement;
}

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
  const { frame, defs, elements, failed } = collectSvgSource(canvas, options);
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
  return { data: writeSvgDocument(properties, template), objTypeCounts, failed };
}

async function drawSvg(canvas: QCanvas, options: SvgExportOptions, isDirect: boolean): Promise<HTMLCanvasElement> {
  const { frame, defs, elements } = collectSvgSource(canvas, await withReadyElements(canvas, options));
  const shots = new BitmapShots(canvas, options.bitmapExtra ?? {}, frame);
  const painter = new SvgPainter(frame, defs, shots, { ...options, isDirect });
  for (const { obj, data } of elements) await painter.draw(data, obj);
  await painter.finish();
  return painter.picture;
}
