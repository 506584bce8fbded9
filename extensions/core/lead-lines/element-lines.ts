import type { SceneElement } from '@/canvas/contracts';
import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import type { PointLike } from '@/geometry/point';
import type { LeadLine, Ring } from './lead-line';

/** Elements keep their lead lines themselves, so that copies, undo and files have them too. */
const KEY = 'leadLines';

export const linesOf = ({ customData }: Pick<SceneElement, 'customData'>): readonly LeadLine[] =>
  (customData?.[KEY] as LeadLine[] | undefined) ?? [];

/** One step for all. */
export function setLines(
  canvas: QCanvas,
  changes: readonly { element: SceneElement; lines: readonly LeadLine[] }[],
  needRecord = true,
): void {
  const data = changes.map(({ element, lines }) => ({ query: [element.id], attr: { customData: { [KEY]: lines } } }));
  canvas.updateMultiObjDisplayStyle({ data, needRecord });
}

const isSame = (one?: PointLike, other?: PointLike) =>
  !!one && !!other && Math.hypot(one.x - other.x, one.y - other.y) < 1e-6;

/** What an element is drawn with, in millimetres of the canvas. */
export interface Outlines {
  rings: Ring[];
  /** What doesn't lead back to its beginning. Other programs draw whole parts of such lines. */
  openLines: PointLike[][];
}

export function outlinesOf(canvas: QCanvas, element: SceneElement): Outlines {
  // Any distance but none: the answer has points then.
  const { closePathPointsList, openPathPointsList } = canvas.getOutlineVectorData([element], 1);
  const rings = (closePathPointsList as PointLike[][])
    .map(points => points.filter((point, i) => !isSame(point, points[(i + 1) % points.length])))
    .filter(({ length }) => length > 2);
  return { rings, openLines: openPathPointsList as PointLike[][] };
}

/** The closed outlines of an element. */
export const ringsOf = (canvas: QCanvas, element: SceneElement): Ring[] => outlinesOf(canvas, element).rings;
