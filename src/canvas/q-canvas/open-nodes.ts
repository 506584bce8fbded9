import type { Matrix } from '@/geometry/matrix';
import type { PathData } from '@/geometry/path-data';
import { nodesOfContours } from '@/geometry/path-edit-data';
import type { SceneElement } from '../contracts';
import { EDIT_MODE, SUB_EDIT_MODE, VectorModel } from '../enums';
import { getMatrixWithin } from '../model/element-transform';
import type { ContourSnapshot } from '../tools/vector/edited-path';
import { readContour } from '../tools/vector/path-node';
import type { QCanvas } from './q-canvas';

/** In milliseconds. Work that lasts longer lets the page breathe, and after a while it tells how far it is. */
const LONGEST_TURN = 100;
const SILENCE = 300;
/** A path of more points takes so long on any machine that this is told at once. */
const MANY = 200_000;

/** Long enough for what was told to be drawn. */
const FRAME = 50;

/** Each contour of a path as the node editor has it. */
function* readPath(path: PathData, matrix: Matrix) {
  for (const nodes of nodesOfContours(path)) yield readContour(nodes, point => matrix.apply(point));
}

/**
 * Lets the user edit the nodes of the selected element. A short path is there at once; a long one is read bit by bit, and
 * forgotten when the user has turned to something else by then. Answers whether there are nodes now.
 */
export async function openNodes(canvas: QCanvas, element: SceneElement): Promise<boolean> {
  const { onReading } = canvas.canvasOptions.vectorEditorConfig ?? {};
  const placeOf = () => getMatrixWithin(element, canvas.viewport);
  const matrix = placeOf();
  const path = element.toPathData();
  const begin = performance.now();
  let isTold = path.commandCount > MANY;
  let isLeft = false;
  const isWanted = () =>
    !isLeft &&
    canvas.selected.length === 1 &&
    canvas.selected[0] === element &&
    canvas.editMode === EDIT_MODE.SELECT &&
    !canvas.subEditMode &&
    placeOf().equals(matrix);

  const contours: ContourSnapshot[number][] = [];
  let read = 0;
  let turn = begin;
  /** Answers whether to go on. */
  const breathe = async (delay?: number) => {
    const percent = Math.min(99, (read / path.commandCount) * 100);
    if (isTold) onReading?.(percent, () => (isLeft = true));
    await new Promise(resolve => setTimeout(resolve, delay));
    turn = performance.now();
    return isWanted();
  };
  try {
    if (isTold && !(await breathe(FRAME))) return false;
    for (const contour of readPath(path, matrix)) {
      contours.push(contour);
      read += contour.length;
      if (performance.now() - turn < LONGEST_TURN) continue;
      isTold ||= performance.now() - begin > SILENCE;
      if (!(await breathe())) return false;
    }
    if (!contours.length) return false;
    canvas.clearSelected();
    const options = { mode: VectorModel.EDITOR, display: element.id, contours };
    canvas.updateSubEditMode(SUB_EDIT_MODE.VECTOR_EDITOR, options);
    return true;
  } finally {
    if (isTold) onReading?.(100);
  }
}
