import { groupBy } from 'lodash-es';
import type { SceneElement } from '@/canvas/contracts';
import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import type { MatrixLike } from '@/geometry/matrix';
import type { LeadLineEntry } from '@/protocol/lead-lines';

/** Where the computation has put an element. */
export interface SmartComposingPlacement {
  /** Of what is placed as one. */
  id: string;
  displayId?: string;
  matrix: MatrixLike;
  path?: string;
  /** Lead lines that stay with the element. */
  tangentLineData?: { id: string }[];
  /** Share of the sheet that is used, in the first record. */
  ratio?: number;
  errorMode?: unknown;
}

type Placement = SmartComposingPlacement & { displayId: string };

interface Moved {
  elements: SceneElement[];
  placements: Placement[];
  leadLines: LeadLineEntry[];
}

/** Elements that come back in several parts are replaced by these. */
function replaceSplitElements(canvas: QCanvas, given: Placement[], leadLines: LeadLineEntry[]): Moved {
  const moved: Moved = { elements: [], placements: [], leadLines: [] };
  const elements = new Map(canvas.getInteractiveElements().map(element => [element.id, element]));
  for (const parts of Object.values(groupBy(given, ({ id, displayId }) => `${id} ${displayId}`))) {
    const element = elements.get(parts[0].displayId);
    if (!element) continue;
    const known = leadLines.find(({ id }) => id === element.id);
    const isSplit = parts.length > 1;
    for (const part of parts) {
      const { layerColor, layerTag, isFill } = element;
      const target = isSplit
        ? canvas.addPathToViewport(part.path ?? '', layerColor ?? '', layerTag ?? '', isFill)
        : element;
      if (!target) continue;
      moved.elements.push(target);
      moved.placements.push(isSplit ? { ...part, id: target.id, displayId: target.id } : part);
      const kept = known?.tangentLineData.filter(({ id }) => part.tangentLineData?.some(line => line.id === id));
      if (kept?.length) moved.leadLines.push({ id: target.id, tangentLineData: kept });
    }
    if (isSplit) canvas.removeElements([element.id], false);
  }
  return moved;
}

/** Members of a group that have kept their places to each other belong together again. */
function regroup(canvas: QCanvas, placements: readonly Placement[]): void {
  const together = groupBy(placements, ({ id, matrix }) => id + JSON.stringify(matrix));
  for (const members of Object.values(together))
    if (members.length > 1)
      canvas.createGroup(
        members.map(({ displayId }) => displayId),
        false,
        false,
      );
}

/** Moves elements to their places, all in one step; answers the lead lines that have to follow. */
export function applyPlacements(
  canvas: QCanvas,
  given: readonly SmartComposingPlacement[],
  options: { breakUp: boolean; offset?: { x: number; y: number }; leadLines: LeadLineEntry[] },
): LeadLineEntry[] {
  const placed = given.filter((placement): placement is Placement => Boolean(placement.displayId));
  const { x = 0, y = 0 } = options.offset ?? {};
  // What is done on the way has no steps of its own, and is no part of earlier ones.
  canvas.composing++;
  try {
    if (options.breakUp)
      canvas.breakGroup(
        placed.map(({ displayId }) => displayId),
        { needEmit: false, needRecord: false },
      );
    const { elements, placements, leadLines } = replaceSplitElements(canvas, placed, options.leadLines);
    if (options.breakUp) regroup(canvas, placements);
    const shifted = placements.map(({ displayId, matrix }) => ({
      displayId,
      matrix: { ...matrix, tx: matrix.tx + x, ty: matrix.ty + y },
    }));
    canvas.updateDisplaysMatrix(elements, shifted, { needRecord: true, autoSelected: true });
    return leadLines;
  } finally {
    canvas.composing--;
  }
}
