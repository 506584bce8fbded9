/*
 * Shifts the selected entries so that their boxes line up or stand at equal gaps. It first
 * measures the entries and settles where their top-left corners belong, then measures the movable
 * members again and moves them by the difference. Both passes work in screen coordinates with the
 * same measuring function, and an entry finds its target again by its key.
 */
import { Matrix } from '@/geometry/matrix';
import type { RectangleLike } from '@/geometry/rectangle';
import { applyWorldMatrixToElements } from '@/geometry/transforms';
import type { SceneElement } from '../contracts';
import { ALIGN_TYPE } from '../enums';
import { calculateGroupOrientedBounds } from './transformer/measure';
import type { CanvasViewport } from './view/canvas-viewport';

/** One element, or the members of one group, which move together. */
type AlignEntry = SceneElement | SceneElement[];
type MeasureEntry = (elements: SceneElement[]) => RectangleLike;

/** Where the top-left corner of an entry belongs, on the screen; what is absent stays. */
interface AlignTarget {
  worldTargetX?: number;
  worldTargetY?: number;
}

interface AlignCommand {
  type: string;
  group: AlignEntry[];
  /** On the screen. */
  groupBounds: RectangleLike;
  viewport: CanvasViewport;
  canMove?: (element: SceneElement) => boolean;
  cusCalcGroupBounds?: MeasureEntry;
  withShiftKey?: boolean;
  isFrameSelectMode?: boolean;
}

const membersOf = (entry: AlignEntry) => (Array.isArray(entry) ? entry : [entry]);
/**
 * A group must have at least one member, for the first one supplies the key and later the z-order
 * as well.
 */
const keyOf = (entry: AlignEntry) => (Array.isArray(entry) ? entry[0].groupTag : entry.id);
const measure: MeasureEntry = elements => calculateGroupOrientedBounds(elements, 0).innerBounds;

/** Lines the selected elements and groups up, or spreads them evenly. */
export class AlignController {
  /** Answers whether anything moved. */
  execute(command: AlignCommand): boolean {
    const { type, group, groupBounds, viewport, cusCalcGroupBounds = measure, canMove = () => true } = command;
    const { x, y, scale, worldWidth, worldHeight } = viewport;
    // World size times scale is the size on the screen: 400 by 300 at scale 2, with the viewport
    // at (10, 20), reaches from (10, 20) to (810, 620).
    const workArea = { x, y, width: worldWidth * scale.x, height: worldHeight * scale.y };
    // All targets are settled before the first move, so no entry is placed by a box that has
    // already shifted. A lone entry, even a whole group, has no partner and takes the work area
    // instead.
    const targets = computeAlignTargets(group, {
      alignType: type,
      cusCalcGroupBounds,
      targetBounds: group.length === 1 ? workArea : groupBounds,
      withShiftKey: command.withShiftKey,
      isFrameSelectMode: command.isFrameSelectMode,
    });
    let moved = false;
    for (const entry of group) {
      const target = targets.get(keyOf(entry));
      if (!target) continue;
      const elements = membersOf(entry).filter(canMove);
      // An entry without a movable member stays, yet it has been measured, so its size still takes
      // up room in a distribution.
      if (!elements.length) continue;
      const bounds = cusCalcGroupBounds(elements);
      // A coordinate that is absent from the target falls back to the present one, which makes the
      // shift on that axis 0.
      const dx = (target.worldTargetX ?? bounds.x) - bounds.x;
      const dy = (target.worldTargetY ?? bounds.y) - bounds.y;
      if (!dx && !dy) continue;
      applyWorldMatrixToElements(elements, new Matrix(1, 0, 0, 1, dx, dy));
      moved = true;
    }
    return moved;
  }
}

interface TargetOptions {
  alignType: string;
  cusCalcGroupBounds: MeasureEntry;
  targetBounds: RectangleLike;
  withShiftKey?: boolean;
  isFrameSelectMode?: boolean;
}

interface MeasuredEntry {
  key: string;
  zOrder: number;
  bounds: RectangleLike;
}

function computeAlignTargets(entries: AlignEntry[], options: TargetOptions): Map<string, AlignTarget> {
  const { alignType, cusCalcGroupBounds, targetBounds: area } = options;
  const measured = entries.map(entry => {
    const members = membersOf(entry);
    return { key: keyOf(entry), zOrder: members[0].zOrder, bounds: cusCalcGroupBounds(members) };
  });
  const right = area.x + area.width;
  const bottom = area.y + area.height;
  const each = (place: (bounds: RectangleLike) => AlignTarget) =>
    new Map(measured.map(({ key, bounds }) => [key, place(bounds)]));

  switch (alignType) {
    case ALIGN_TYPE.LEFT:
      return each(() => ({ worldTargetX: area.x }));
    case ALIGN_TYPE.RIGHT:
      return each(({ width }) => ({ worldTargetX: right - width }));
    case ALIGN_TYPE.TOP:
      return each(() => ({ worldTargetY: area.y }));
    case ALIGN_TYPE.BOTTOM:
      return each(({ height }) => ({ worldTargetY: bottom - height }));
    // The centres end up on one vertical line, so it is x that changes.
    case ALIGN_TYPE.VERTICAL_CENTER:
      return each(({ width }) => ({ worldTargetX: area.x + area.width / 2 - width / 2 }));
    case ALIGN_TYPE.HORIZONTAL_CENTER:
      return each(({ height }) => ({ worldTargetY: area.y + area.height / 2 - height / 2 }));
    case ALIGN_TYPE.ALIGN_CENTER: {
      // With a base of 40 by 40 at (10, 20), an entry of 20 by 20 goes to x = 10 + 20 - 10 = 20
      // and y = 20 + 20 - 10 = 30.
      const { x, y, width, height } = measured.length === 1 ? area : commonCenter(measured, options).bounds;
      return each(bounds => ({
        worldTargetX: x + width / 2 - bounds.width / 2,
        worldTargetY: y + height / 2 - bounds.height / 2,
      }));
    }
    case ALIGN_TYPE.HORIZONTAL_DISTRIBUTE:
      return spread(measured, area, 'x');
    case ALIGN_TYPE.VERTICAL_DISTRIBUTE:
      return spread(measured, area, 'y');
    default:
      return new Map();
  }
}

/** The entry on which the others are centred: the last one picked with Shift, else the lowest. */
function commonCenter(measured: MeasuredEntry[], { withShiftKey, isFrameSelectMode }: TargetOptions): MeasuredEntry {
  if (withShiftKey && !isFrameSelectMode) return measured[measured.length - 1];
  // On equal z-order the earlier entry wins, because the comparison is strict.
  return measured.reduce((lowest, entry) => (entry.zOrder < lowest.zOrder ? entry : lowest));
}

/** Leaves the same gap between all neighbours. */
function spread(measured: MeasuredEntry[], area: RectangleLike, axis: 'x' | 'y'): Map<string, AlignTarget> {
  const targets = new Map<string, AlignTarget>();
  // With two entries there is no inner one to place. The empty map makes execute answer false.
  if (measured.length < 3) return targets;
  const size = axis === 'x' ? 'width' : 'height';
  const taken = measured.reduce((sum, { bounds }) => sum + bounds[size], 0);
  // Negative when the entries together are longer than the area; they then overlap evenly. Sizes
  // 20, 40 and 20 in an area of 200 that begins at 10 give (200 - 80) / 2 = 60, so they start at
  // 10, 90 and 190.
  const gap = (area[size] - taken) / (measured.length - 1);
  let next = area[axis];
  for (const { key, bounds } of measured.toSorted((one, other) => one.bounds[axis] - other.bounds[axis])) {
    targets.set(key, axis === 'x' ? { worldTargetX: next } : { worldTargetY: next });
    next += bounds[size] + gap;
  }
  return targets;
}
