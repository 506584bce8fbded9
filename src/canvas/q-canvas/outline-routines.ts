import { PathData } from '@/geometry/path-data';
import { getPathKit, PATH_FILL_RULE, type LibraryPath, type LibraryStrokeOptions } from '@/geometry/path-kit';
import { toLibraryPath, type PathInfo } from '@/geometry/path-operations';
import { foldPathOperation } from '@/geometry/path-union';
import { windingCommands } from '@/geometry/winding';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import type { SceneElement } from '../contracts';
import { WorkerManager } from './worker-manager';

/** Transparent border, in pixels, around an image that is traced. */
const TRACE_BORDER = 1;
/** Narrower or lower elements count as small, in millimetres. */
const SMALL_ELEMENT_SIZE = 15;

/** A path that an outline is made from. */
export class OutlinePathObject implements PathInfo {
  matrix?: number[];
  fillRule?: string;
  /** Its stroke's outline, once it has been needed. */
  strokePath?: PathData;
  originDisplay?: SceneElement;
  [customPath: string]: unknown;

  constructor(readonly data: PathData) {}
}

export async function unionPaths(paths: readonly OutlinePathObject[]): Promise<{ dPath: string; fillRule: string }> {
  if (!paths.length) return { dPath: '', fillRule: '' };
  const libraryPaths = paths.map(path => toLibraryPath({ path }));
  let union: LibraryPath | undefined;
  try {
    union = await foldPathOperation(libraryPaths);
    return { dPath: PathData.fromCommands(windingCommands(union)).toString(), fillRule: PATH_FILL_RULE.NONZERO };
  } finally {
    for (const path of libraryPaths) path.delete();
    union?.delete();
  }
}

function sizeOf({ originDisplay, data }: OutlinePathObject): { width: number; height: number } {
  if (originDisplay && originDisplay.type !== DISPLAY_TYPE.TEXT) return originDisplay;
  const { minX, minY, maxX, maxY } = data.getApproximateBounds().bounds;
  return { width: maxX - minX, height: maxY - minY };
}

/** Whether the offset is large beside the path. */
export function offsetRatioPasses({
  path,
  offset,
  ratioThreshold = 0.5,
}: {
  path: OutlinePathObject;
  offset: number;
  ratioThreshold?: number;
}): boolean {
  const { width, height } = sizeOf(path);
  const ratio = Math.min(Math.abs(offset) / height, Math.abs(offset) / width);
  console.debug('[ Outline ] offset to size:', ratio);
  return ratio >= ratioThreshold;
}

export function isSmallForOutline(path: OutlinePathObject): boolean {
  const { width, height } = sizeOf(path);
  return width < SMALL_ELEMENT_SIZE || height < SMALL_ELEMENT_SIZE;
}

/** The stroke of a copy; the caller owns both paths. */
export function strokePathByGeometry({
  skPath,
  strokeOpts,
  offset,
}: {
  skPath: LibraryPath;
  strokeOpts?: LibraryStrokeOptions;
  offset: number;
}): LibraryPath {
  const stroke = skPath.copy();
  if (stroke.stroke({ ...strokeOpts, width: 2 * Math.abs(offset) }) && stroke.simplify()) return stroke;
  stroke.delete();
  throw new Error('The path could not be stroked');
}

/** Traces the stroke once and keeps it with the path; the caller owns the answer. */
export async function strokePathByTracing({
  path,
  getStrokePathByPotrace,
}: {
  path: OutlinePathObject;
  getStrokePathByPotrace(d: string): Promise<string>;
}): Promise<LibraryPath> {
  path.strokePath ??= new PathData().addString(await getStrokePathByPotrace(path.data.toString()));
  return getPathKit().FromCmds(path.strokePath.toLibraryCommands());
}

export function toPathObjects(
  paths: string | readonly string[],
  originDisplays: readonly SceneElement[] = [],
): { pathObjects: OutlinePathObject[] } {
  const pathObjects = [paths].flat().map((d, index) => {
    const path = new OutlinePathObject(new PathData().addString(d));
    path.originDisplay = originDisplays[index];
    return path;
  });
  return { pathObjects };
}

export interface PathFrame {
  bbox: { x: number; y: number; width: number; height: number };
  strokeWidthScale: number;
  width: number;
  height: number;
}

/** A drawing of one path, in pixels, with room for its stroke. */
export function pathToSvgDocument({
  path,
  styleChildren = [],
  frame,
}: {
  path: OutlinePathObject;
  styleChildren?: readonly string[];
  frame: PathFrame;
}): string {
  const { bbox, strokeWidthScale: margin, width, height } = frame;
  const box = [bbox.x - margin, bbox.y - margin, bbox.width + 2 * margin, bbox.height + 2 * margin];
  return [
    `<svg xmlns="http://www.w3.org/2000/svg" version="1.1" width="${width}px" height="${height}px" viewBox="${box.join(' ')}">`,
    `<style>${styleChildren.join('\n')}</style>`,
    `<path stroke="black" d="${path.data}"></path></svg>`,
  ].join('');
}

/** Takes all colours for one; specks of two pixels are left out. */
const TRACE_OPTIONS = { aberrationThreshold: 442, turdsize: 2, alphamax: 1 };

/** The outline of a picture's opaque pixels, whatever their colour. Its edge pixels are traced like the others. */
export async function traceCanvas({ canvas }: { canvas: HTMLCanvasElement }): Promise<string> {
  const { width, height } = canvas;
  const bordered = document.createElement('canvas');
  bordered.width = width + 2 * TRACE_BORDER;
  bordered.height = height + 2 * TRACE_BORDER;
  const ctx = bordered.getContext('2d')!;
  ctx.drawImage(canvas, TRACE_BORDER, TRACE_BORDER);
  const pixels = ctx.getImageData(0, 0, bordered.width, bordered.height);
  const { data } = pixels;
  for (let i = 0; i < data.length; i += 4) {
    data[i] = data[i + 1] = data[i + 2] = 0;
    data[i + 3] = data[i + 3] < 128 ? 0 : 255;
  }
  const traced = await WorkerManager.potraceWorker.convertToSvgPath(pixels, TRACE_OPTIONS);
  const back = { a: 1, b: 0, c: 0, d: 1, tx: -TRACE_BORDER, ty: -TRACE_BORDER };
  return new PathData().addString(traced as string, back).toString();
}
