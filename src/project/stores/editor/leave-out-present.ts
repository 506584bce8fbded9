import type { SceneElement } from '@/canvas/contracts';
import type { ElementRecord } from '@/canvas/model/record';
import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import type { PointLike } from '@/geometry/point';
import { degToRad } from '@/geometry/numbers';
import { rotatePoint } from '@/geometry/points-and-rects';

/** Millimetres: no two pictures of a bed show a piece in the very same place. */
const SAME_PLACE = 2;

const middleOf = (canvas: QCanvas, element: SceneElement): PointLike =>
  canvas.viewport.toLocal(element.toGlobal(element.getLocalBounds().center));

/** Tells of copies of an element whether one lies there already. */
function findPresent(canvas: QCanvas, original: ElementRecord): (copy: ElementRecord) => boolean {
  const family = new Set([original.id, original.sourceId].filter(Boolean));
  const places = canvas
    .getInteractiveElements()
    .filter(({ visible, id, sourceId }) => visible && (family.has(id) || family.has(sourceId)))
    .map(element => middleOf(canvas, element));
  const { x = 0, y = 0, angle = 0 } = original;
  const middle = middleOf(canvas, canvas.getElementById(original.id!)!);
  const toMiddle = { x: middle.x - x, y: middle.y - y };
  return copy => {
    const turned = rotatePoint(toMiddle, degToRad((copy.angle ?? 0) - angle));
    const there = { x: (copy.x ?? 0) + turned.x, y: (copy.y ?? 0) + turned.y };
    return places.some(place => Math.hypot(place.x - there.x, place.y - there.y) < SAME_PLACE);
  };
}

/**
 * Whoever fills once more, say after laying another piece on the bed, burns nothing twice: where a copy of the same
 * element lies already, it stays the only one.
 */
export function leaveOutPresent(
  canvas: QCanvas,
  originals: readonly ElementRecord[],
  copies: readonly ElementRecord[][],
): ElementRecord[][] {
  const isPresent = originals.map(original => findPresent(canvas, original));
  return copies.map(records => records.filter((copy, i) => !isPresent[i](copy))).filter(({ length }) => length);
}
