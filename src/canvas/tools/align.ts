import { Matrix } from '@/geometry/matrix';
import type { RectangleLike } from '@/geometry/rectangle';
import { applyWorldMatrixToElements } from '@/geometry/transforms';
import type { SceneElement } from '../contracts';
import { ALIGN_TYPE } from '../enums';
import { calculateGroupOrientedBounds } from './transformer/measure';
import type { CanvasViewport } from './view/canvas-viewport';

/** One element, or the members of one group, which move together. */
export type AlignEntry = SceneElement | SceneElement[];
type MeasureEntry = (elements: SceneElement[]) => RectangleLike;

export interface AlignTarget {
  worldTargetX?: number;
  worldTargetY?: number;
}

export interface AlignCommand {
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
const keyOf = (entry: AlignEntry) => (Array.isArray(entry) ? entry[0].groupTag : entry.id);
const measure: MeasureEntry = elements => calculateGroupOrientedBounds(elements, 0).innerBounds;

/** Lines the selected elements and groups up, or spreads them evenly. */
export class AlignController {
  execute(command: AlignCommand): boolean {
    const { type, group, groupBounds, viewport, cusCalcGroupBounds = measure, canMove = () => true } = command;
    const { x, y, scale, worldWidth, worldHeight } = viewport;
    const workArea = { x, y, width: worldWidth * scale.x, height: worldHeight * scale.y };
    const targets = computeAlignTargets(group, {
      ...command,
      alignType: type,
      targetBounds: group.length === 1 ? workArea : groupBounds,
    });
    let moved = false;
    for (const entry of group) {
      const target = targets.get(keyOf(entry));
      if (!target) continue;
      const elements = membersOf(entry).filter(canMove);
      if (!elements.length) continue;
      const bounds = cusCalcGroupBounds(elements);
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
  targetBounds?: RectangleLike;
  cusCalcGroupBounds?: MeasureEntry;
  withShiftKey?: boolean;
  isFrameSelectMode?: boolean;
}

/** Where the top-left corner of each entry belongs, on the screen. */
function computeAlignTargets(entries: AlignEntry[], options: TargetOptions): Map<string, AlignTarget> {
  const { alignType, cusCalcGroupBounds = measure } = options;
  const items = entries.map(entry => ({ key: keyOf(entry), entry, bounds: cusCalcGroupBounds(membersOf(entry)) }));
  const area = options.targetBounds ?? cusCalcGroupBounds(entries.flatMap(membersOf));
  const right = area.x + area.width;
  const bottom = area.y + area.height;
  const each = (place: (bounds: RectangleLike) => AlignTarget) =>
    new Map(items.map(({ key, bounds }) => [key, place(bounds)]));
  const centerOn = ({ x, y, width, height }: RectangleLike) =>
    each(bounds => ({
      worldTargetX: x + width / 2 - bounds.width / 2,
      worldTargetY: y + height / 2 - bounds.height / 2,
    }));

  switch (alignType) {
    case ALIGN_TYPE.LEFT:
      return each(() => ({ worldTargetX: area.x }));
    case ALIGN_TYPE.RIGHT:
      return each(({ width }) => ({ worldTargetX: right - width }));
    case ALIGN_TYPE.TOP:
      return each(() => ({ worldTargetY: area.y }));
    case ALIGN_TYPE.BOTTOM:
      return each(({ height }) => ({ worldTargetY: bottom - height }));
    case ALIGN_TYPE.VERTICAL_CENTER:
      return each(({ width }) => ({ worldTargetX: area.x + area.width / 2 - width / 2 }));
    case ALIGN_TYPE.HORIZONTAL_CENTER:
      return each(({ height }) => ({ worldTargetY: area.y + area.height / 2 - height / 2 }));
    case ALIGN_TYPE.ALIGN_CENTER: {
      if (items.length === 1) return centerOn(area);
      if (options.withShiftKey && !options.isFrameSelectMode) return centerOn(items[items.length - 1].bounds);
      const orderOf = ({ entry }: (typeof items)[number]) => membersOf(entry)[0].zOrder;
      return centerOn(items.reduce((lowest, item) => (orderOf(item) < orderOf(lowest) ? item : lowest)).bounds);
    }
    case ALIGN_TYPE.HORIZONTAL_DISTRIBUTE:
    case ALIGN_TYPE.VERTICAL_DISTRIBUTE: {
      if (items.length < 3) return new Map();
      const [axis, size, target] =
        alignType === ALIGN_TYPE.HORIZONTAL_DISTRIBUTE
          ? (['x', 'width', 'worldTargetX'] as const)
          : (['y', 'height', 'worldTargetY'] as const);
      const taken = items.reduce((sum, { bounds }) => sum + bounds[size], 0);
      const gap = (area[size] - taken) / (items.length - 1);
      let running = area[axis];
      const targets = new Map<string, AlignTarget>();
      for (const { key, bounds } of items.slice().sort((one, other) => one.bounds[axis] - other.bounds[axis])) {
        targets.set(key, { [target]: running });
        running += bounds[size] + gap;
      }
      return targets;
    }
    default:
      return new Map();
  }
}
