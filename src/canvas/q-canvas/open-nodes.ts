import type { Matrix } from '@/geometry/matrix';
import type { PathData } from '@/geometry/path-data';
import { nodesOfContours } from '@/geometry/path-edit-data';
import type { SceneElement } from '../contracts';
import { EDIT_MODE, SUB_EDIT_MODE, VectorModel } from '../enums';
import { getMatrixWithin } from '../model/element-transform';
import type { ContourSnapshot } from '../tools/vector/edited-path';
import { readContour } from '../tools/vector/path-node';
import type { CanvasOptions } from './options';
import type { QCanvas } from './q-canvas';

/** Each contour of a path as the node editor has it. */
function* readPath(path: PathData, matrix: Matrix) {
  for (const nodes of nodesOfContours(path)) yield readContour(nodes, point => matrix.apply(point));
}

/**
 * Lets the user edit the nodes of the selected element. A short path is there at once; a long one is read bit by bit, and
 * forgotten when the user has turned to something else by then. Answers whether there are nodes now.
 */
export async function openNodes(canvas: QCanvas, element: SceneElement): Promise<boolean> {
  const path = element.toPathData();
  const placeOf = () => getMatrixWithin(element, canvas.viewport);
  const matrix = placeOf();
  const isWanted = () =>
    canvas.selected.length === 1 &&
    canvas.selected[0] === element &&
    canvas.editMode === EDIT_MODE.SELECT &&
    !canvas.subEditMode &&
    placeOf().equals(matrix);

  const pauses = new ReadingPauses(path.commandCount, canvas.canvasOptions.vectorEditorConfig?.onReading);
  const goesOnAfterPause = async (read: number) => (await pauses.take(read)) && isWanted();
  const contours: ContourSnapshot[number][] = [];
  let read = 0;
  try {
    if (pauses.isTold && !(await goesOnAfterPause(read))) return false;
    for (const contour of readPath(path, matrix)) {
      contours.push(contour);
      read += contour.length;
      if (pauses.isDue() && !(await goesOnAfterPause(read))) return false;
    }
    if (!contours.length) return false;
    canvas.clearSelected();
    const options = { mode: VectorModel.EDITOR, display: element.id, contours };
    canvas.updateSubEditMode(SUB_EDIT_MODE.VECTOR_EDITOR, options);
    return true;
  } finally {
    pauses.end();
  }
}

/** In milliseconds. Work that lasts longer lets the page breathe, and after a while it tells how far it is. */
const LONGEST_TURN = 100;
const SILENCE = 300;
/** A path of more points takes so long on any machine that this is told at once. */
const MANY = 200_000;
/** Long enough for what was told to be drawn. */
const FRAME = 50;

type OnReading = NonNullable<CanvasOptions['vectorEditorConfig']>['onReading'];

/** Lets the page breathe while a path is read, tells how far that is, and hears when the user gives it up. */
class ReadingPauses {
  isTold: boolean;
  #isLeft = false;
  readonly #begin = performance.now();
  #lastPause = this.#begin;

  constructor(
    private readonly total: number,
    private readonly tell: OnReading,
  ) {
    this.isTold = total > MANY;
  }

  isDue(): boolean {
    return performance.now() - this.#lastPause >= LONGEST_TURN;
  }

  /** Answers whether to go on. */
  async take(read: number): Promise<boolean> {
    this.isTold ||= performance.now() - this.#begin > SILENCE;
    if (this.isTold) this.tell?.(Math.min(99, (read / this.total) * 100), () => (this.#isLeft = true));
    await new Promise(resolve => setTimeout(resolve, read ? 0 : FRAME));
    this.#lastPause = performance.now();
    return !this.#isLeft;
  }

  end(): void {
    if (this.isTold) this.tell?.(100);
  }
}
