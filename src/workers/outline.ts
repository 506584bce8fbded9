import { loadPathKitOnPage } from '@/geometry/load-path-kit';
import { PathData } from '@/geometry/path-data';
import type { PointLike } from '@/geometry/point';
import { toPoints } from '@/geometry/points-and-rects';
import { offsetCommands, toStrokeOptions } from '@/geometry/stroke-commands';
import { tokenizePathString } from '@/geometry/tokenize-path';
import { combinePaths } from './path-boolean';
import { area, writePaths } from './polygon-clipping';
import { pathsInDocument } from './svg-paths';

interface VectorRecord {
  type: string;
  dPath?: string;
  realPointList?: PointLike[][];
  pivot?: PointLike;
  scale?: PointLike;
  /** Degrees. */
  angle?: number;
  /** Radians. */
  skew?: PointLike;
  x?: number;
  y?: number;
}

const ORIGIN = { x: 0, y: 0 };

function matrixOf({ pivot = ORIGIN, scale = { x: 1, y: 1 }, angle = 0, skew = ORIGIN, x = 0, y = 0 }: VectorRecord) {
  const turn = (angle * Math.PI) / 180;
  const a = Math.cos(turn + skew.y) * scale.x;
  const b = Math.sin(turn + skew.y) * scale.x;
  const c = -Math.sin(turn - skew.x) * scale.y;
  const d = Math.cos(turn - skew.x) * scale.y;
  return { a, b, c, d, tx: x - (pivot.x * a + pivot.y * c), ty: y - (pivot.x * b + pivot.y * d) };
}

/** The outlines of elements as they are, side by side. */
export function genVectorZeroOffsetPath({ vectorDisplays }: { vectorDisplays: VectorRecord[] }): string {
  return vectorDisplays
    .map(record =>
      record.type === 'PATH'
        ? tokenizePathString(record.dPath ?? '', matrixOf(record), { fractionPrecision: 5 }).toString()
        : writePaths(record.realPointList ?? []),
    )
    .join('');
}

/** The path data of an SVG document, or the text itself when it is path data already. */
const pathDataOf = (svg: string) => (svg.includes('<') ? pathsInDocument(svg).join(' ') : svg);

/** A contour without this much area, in square units of the path, is a speck. */
const SMALLEST_AREA = 1;

/** The union of all contours, grown by the offset, without specks. */
async function generateOutline(svg: string, offset: number): Promise<string> {
  await loadPathKitOnPage();
  // Uniting it with nothing also unites its own contours.
  const united = await combinePaths({ op: 'union', pathInfos: [[pathDataOf(svg), null, 'nonzero'], ['']] });
  let path = new PathData().addString(united?.dPath ?? '');
  if (offset) {
    const strokeOpts = toStrokeOptions({ join: 'round', cap: 'round' });
    path = PathData.fromCommands(offsetCommands(path.toLibraryCommands(), { offset, strokeOpts }));
  }
  const kept = new PathData();
  for (const contour of path.iterateContoursAsPathData()) {
    const points = toPoints(contour.getPoints());
    if (area({ points }) >= SMALLEST_AREA) for (const command of contour.commands) kept.addCommand(command);
  }
  return kept.toString();
}

export const getRemoveSmallAreaSvg = ({ svg }: { svg: string }) => generateOutline(svg, 0);

export const genVectorCloseSvg = ({ svg, offset }: { svg: string; offset: number }) => generateOutline(svg, offset);

export async function getUniteResult({ svgList }: { svgList: string[] }): Promise<string> {
  const united = await combinePaths({ op: 'union', pathInfos: svgList.map(svg => [pathDataOf(svg), null, 'nonzero']) });
  return united?.dPath ?? '';
}
