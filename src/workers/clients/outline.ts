import svgpath from 'svgpath';
import type { PointLike } from '@/geometry/point';
import { pathsInDocument } from '../svg-paths';
import { WorkerBasic } from '../worker-basic';

/** The scale at which outlines are offset as whole numbers. */
const POINT_SCALE = 100;

export interface BitmapOutline {
  /** The picture of the elements: its width in millimetres and its canvas in pixels. */
  bitmapShot: { width: number; canvas: { width: number } };
  bitmapScale: number;
  /** Where the elements lie. */
  bounds: PointLike;
  /** The traced outline in pixels. */
  dPath: string;
  /** The offset outline in hundredths of pixels. */
  extendPoints?: PointLike[][];
}

export interface VectorOutline {
  vectorDisplays?: unknown[];
  /** Offset open paths, in hundredths of millimetres. */
  shapeExtendPoints?: PointLike[][];
  closePathPointsList?: PointLike[][];
}

const toPath = (lists: PointLike[][] = [], scale = 1, { x: dx, y: dy }: PointLike = { x: 0, y: 0 }) =>
  lists
    .filter(points => points.length > 0)
    .map(points => `M${points.map(({ x, y }) => `${x * scale + dx},${y * scale + dy}`).join('L')}Z`)
    .join('');

const isEmpty = (path: string) => path === '' || path === 'M0,0';
const toSvg = (path: string) => `<svg xmlns="http://www.w3.org/2000/svg"><path d="${path}"/></svg>`;
/** The workers answer with path data or a document around it. */
const readPath = (text: string) => (text.trimStart().startsWith('<') ? pathsInDocument(text).join('') : text);

/** Makes one outline around pictures and shapes. */
export class OutlineHelper extends WorkerBasic {
  async genOutline(
    offset = 2,
    { addBitmapInner = true }: { addBitmapInner?: boolean } = {},
    { bitmapData, vectorData }: { bitmapData?: BitmapOutline | null; vectorData?: VectorOutline | null } = {},
  ): Promise<string> {
    const bitmap = bitmapData ? await this.outlineBitmap(offset, addBitmapInner, bitmapData) : '';
    const vector = vectorData ? await this.outlineVector(offset, vectorData) : '';
    return this.unite([bitmap, vector]);
  }

  cancelGeneral(): void {
    this.destroy();
  }

  private async outlineBitmap(offset: number, addInner: boolean, data: BitmapOutline): Promise<string> {
    const { bitmapShot, bitmapScale, bounds, extendPoints, dPath } = data;
    const path = offset
      ? toPath(extendPoints, bitmapShot.width / bitmapShot.canvas.width / POINT_SCALE, bounds)
      : svgpath(dPath)
          .scale(1 / bitmapScale)
          .translate(bounds.x, bounds.y)
          .toString();
    return addInner || isEmpty(path) ? path : this.ask('getRemoveSmallAreaSvg', { svg: toSvg(path) });
  }

  private async outlineVector(offset: number, data: VectorOutline): Promise<string> {
    const { vectorDisplays, shapeExtendPoints, closePathPointsList } = data;
    if (!offset) return this.ask('genVectorZeroOffsetPath', { vectorDisplays });
    const open = toPath(shapeExtendPoints, 1 / POINT_SCALE);
    const closed = toPath(closePathPointsList);
    return this.unite([
      isEmpty(open) ? '' : await this.ask('getRemoveSmallAreaSvg', { svg: toSvg(open) }),
      isEmpty(closed) ? '' : await this.ask('genVectorCloseSvg', { svg: toSvg(closed), offset }),
    ]);
  }

  private async unite(paths: string[]): Promise<string> {
    const [first = '', ...others] = paths.filter(path => !isEmpty(path));
    return others.length > 0 ? this.ask('getUniteResult', { svgList: [first, ...others].map(toSvg) }) : first;
  }

  private async ask(type: string, data: unknown): Promise<string> {
    return readPath(await this.request<string>({ type, data }));
  }
}
