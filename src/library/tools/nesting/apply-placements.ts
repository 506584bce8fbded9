import { groupBy } from 'lodash-es';
import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import type { MatrixLike } from '@/geometry/matrix';
import type { PointLike } from '@/geometry/point';

/** Where the computation has put an element. */
export interface SmartComposingPlacement {
  /** Of what is placed as one. */
  id: string;
  displayId?: string;
  matrix: MatrixLike;
  /** Share of the sheet that is used, in the first record. */
  ratio?: number;
  errorMode?: unknown;
}

type Placement = SmartComposingPlacement & { displayId: string };

/** Members of a group that have kept their places to each other belong together again. */
function regroup(canvas: QCanvas, placements: readonly Placement[]): void {
  const together = groupBy(placements, ({ id, matrix }) => id + JSON.stringify(matrix));
  for (const members of Object.values(together))
    if (members.length > 1)
      canvas.createGroup(
        members.map(({ displayId }) => displayId),
        { needRecord: false, autoSelect: false },
      );
}

/** Moves elements to their places, all in one step. */
export function applyPlacements(
  canvas: QCanvas,
  given: readonly SmartComposingPlacement[],
  { breakUp, offset: { x, y } = { x: 0, y: 0 } }: { breakUp: boolean; offset?: PointLike },
): void {
  const placements = given.filter((placement): placement is Placement => Boolean(placement.displayId));
  const ids = placements.map(({ displayId }) => displayId);
  // What is done on the way has no steps of its own, and is no part of earlier ones.
  canvas.composing++;
  try {
    if (breakUp) {
      canvas.breakGroup(ids, { needEmit: false, needRecord: false });
      regroup(canvas, placements);
    }
    const shifted = placements.map(({ displayId, matrix }) => ({
      displayId,
      matrix: { ...matrix, tx: matrix.tx + x, ty: matrix.ty + y },
    }));
    canvas.updateDisplaysMatrix(ids, shifted, { needRecord: true, autoSelected: true });
  } finally {
    canvas.composing--;
  }
}
