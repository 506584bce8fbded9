import type { ElementRecord } from '@/canvas/model/record';
import { degToRad } from '@/geometry/numbers';
import { rotatePoint } from '@/geometry/points-and-rects';

export interface ShapeMatchData {
  displaysJSON: ElementRecord[];
  options: ElementRecord;
  originX: number;
  originY: number;
  scaleW: number;
  scaleH: number;
  x: number;
  y: number;
  offset: { x: number; y: number };
}

export interface ResultPoint {
  point_x: number;
  point_y: number;
  /** Degrees. */
  angle: number;
  batchTemplateItemId?: string;
}

export interface Placement {
  cx: number;
  cy: number;
  angle: number;
  batchTemplateItemId?: string;
  originData: ResultPoint;
}

export interface CopyRequest {
  resultPoints?: { points?: ResultPoint[] };
  shapeMatchData: ShapeMatchData;
  batchTemplateVarList?: { templateId: string; order?: unknown; data?: unknown }[];
}

export interface FillRequest extends CopyRequest {
  canvasId?: string;
  /** Take away again what doesn't lie inside the work area. */
  overflowHandling?: boolean;
}

export interface FillResult {
  points?: Placement[];
  removeIds?: string[][];
  fillPoints?: ResultPoint[];
}

interface Copies {
  smartFillResult: ElementRecord[][];
  combinedResult: Record<string, { data: ElementRecord[] }>;
  targetVarList: Record<string, unknown>;
  shapesResult: Placement[];
}

/** Rows of a batch by their templates. */
const transformVarList = (list: NonNullable<CopyRequest['batchTemplateVarList']>) =>
  Object.fromEntries(list.map(({ templateId, ...row }) => [templateId, row]));

const turnedCopy = (record: ElementRecord, center: ElementRecord, { cx, cy, angle }: Placement): ElementRecord => {
  const fromCenter = { x: (record.x ?? 0) - (center.x ?? 0), y: (record.y ?? 0) - (center.y ?? 0) };
  const { x, y } = rotatePoint(fromCenter, degToRad(angle));
  return { ...record, x: x + cx, y: y + cy, angle: (record.angle ?? 0) + angle };
};

/** Copies of the selected elements, turned and moved to each found place. */
export async function smartFillShapeMatch(request: CopyRequest): Promise<Copies> {
  const { resultPoints, shapeMatchData, batchTemplateVarList = [] } = request;
  const { displaysJSON, options, scaleW, scaleH, offset } = shapeMatchData;
  const templates = transformVarList(batchTemplateVarList);
  const copies: Copies = { smartFillResult: [], combinedResult: {}, targetVarList: {}, shapesResult: [] };
  for (const point of resultPoints?.points ?? []) {
    const { angle, batchTemplateItemId } = point;
    const placement: Placement = {
      cx: point.point_x / scaleW + offset.x,
      cy: point.point_y / scaleH + offset.y,
      angle,
      batchTemplateItemId,
      originData: point,
    };
    const group = displaysJSON.map(record => turnedCopy(record, options, placement));
    copies.shapesResult.push(placement);
    copies.smartFillResult.push(group);
    if (!batchTemplateItemId) continue;
    if (Object.keys(templates).length) copies.targetVarList[batchTemplateItemId] = templates[batchTemplateItemId];
    copies.combinedResult[batchTemplateItemId] = { data: group };
  }
  return copies;
}
