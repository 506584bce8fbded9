import { PathData } from '@/geometry/path-data';
import { PATH_FILL_RULE, windingCommands, type LibraryPath } from '@/geometry/path-kit';
import { toLibraryPath, type PathInfo } from '@/geometry/path-operations';
import { foldPathOperation } from '@/geometry/path-union';
import type { SceneElement } from '../contracts';
import { TRACE_BORDER } from '../defaults';
import { WorkerManager } from './worker-manager';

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
  const d = await WorkerManager.potraceWorker.convertToSvgPath(pixels, TRACE_OPTIONS);
  const back = { a: 1, b: 0, c: 0, d: 1, tx: -TRACE_BORDER, ty: -TRACE_BORDER };
  return new PathData().addString(d, back).toString();
}
