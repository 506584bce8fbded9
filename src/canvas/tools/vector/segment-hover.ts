/*
 * Tracks the segment under the pointer and, on request, adds an anchor there or cuts the segment
 * out. `hitCheck` sets `hover`, with the place on the curve, and `addPointOnBezierLine` and
 * `cuttingLine` use it up; without it they do nothing. Both change the path first, then sync the
 * view and record the step. The class also enters and leaves the edit mode, and can record the
 * entering as a step of its own.
 */
import { BezierCurveUtil } from '@/geometry/bezier';
import type { PointLike } from '@/geometry/point';
import { OPERATION_TYPE, SUB_EDIT_MODE, VECTOR_CURSOR, VECTOR_TRACKING_EVENT, VectorModel } from '../../enums';
import { SceneNode } from '../../scene';
import { AnchorPointGraphic } from './anchor-point-graphic';
import { logNode } from './path-node';
import { SegmentGraphic } from './segment-graphic';
import { VectorEditorBase } from './vector-editor-base';

export interface Press {
  tag: string;
  /** From the pointer to the pressed point, and from there to the other selected ones. */
  grip: PointLike;
  offsets: Map<string, PointLike>;
  at: PointLike;
  hasMoved: boolean;
  /** The selection after the release. */
  selectedThen: string[] | null;
}

/** Screen pixels. */
const HOVER_REACH = 10;

const bezier = new BezierCurveUtil();

/** Shows where a press would put a node, or cut the path. */
export abstract class SegmentHover extends VectorEditorBase {
  readonly mode = VectorModel.EDITOR;
  hover: { lineGraphic: SegmentGraphic; point: PointLike } | null = null;
  #hoverPoint: AnchorPointGraphic | null = null;
  protected press: Press | null = null;
  protected penTimer: ReturnType<typeof setTimeout> | undefined;

  enter({ selectedIds = [], willRecord }: { selectedIds?: readonly string[]; willRecord?: boolean }): void {
    this.view.sync();
    this.select(selectedIds);
    this.changeCursor(VECTOR_CURSOR.default);
    // Comes last, since the step copies the selected tags as `select` has left them.
    if (willRecord) this.#recordEnter();
  }

  leave(): void {
    clearTimeout(this.penTimer);
    this.resetHoverStatus();
    this.press = null;
    this.select([]);
  }

  #recordEnter(): void {
    const { plugin } = this;
    const { canvas } = plugin;
    const display = plugin.getEditorOriginDisplay();
    const { contours } = plugin.committed;
    const id = display?.id;
    // What a redo enters with: `willRecord` is false, as redoing the step must not record another
    // one. The tags are copied, so later selections don't alter them.
    const enter = {
      mode: VectorModel.EDITOR,
      display: id,
      contours,
      activeNodeTags: [...this.selectedTags],
      willRecord: false,
      isByHistory: true,
    };
    const step = {
      action: 'ENTER_VECTOR_EDIT',
      type: OPERATION_TYPE.VECTOR_EDITOR_ENTER,
      activeNodeTags: [...this.selectedTags],
      contours,
      onUndo: () => canvas.updateEdit(null, { saveChanged: false, isByHistory: true }),
      onRedo: () => {
        canvas.updateEdit(SUB_EDIT_MODE.VECTOR_EDITOR, enter);
        return { skipRedraw: true };
      },
    };
    const options = { actionTag: canvas.recordId(), action: 'ENTER_VECTOR_EDIT' };
    canvas.record(display ? [display] : [], step, options);
  }

  resetHoverStatus(): void {
    if (this.hover) this.hover.lineGraphic.isHighlighted = false;
    this.hover = null;
    this.#hoverPoint?.destroy();
    this.#hoverPoint = null;
  }

  /** Finds the place on a segment that the pointer means; answers whether there is one. */
  hitCheck(line: SceneNode | null, at: PointLike, showsPoint = true): boolean {
    // Whatever the last check showed goes first, so a miss leaves no highlight or point behind.
    this.resetHoverStatus();
    const { default: plain, cutting, anchorAddOfEditor } = VECTOR_CURSOR;
    const nearest = line instanceof SegmentGraphic && line.ends ? line.nearestPoint(at) : null;
    // Distance times zoom gives screen pixels: 4 units at zoom 2 are 8 and count, 6 are 12 and
    // don't; exactly 10 still counts.
    if (!nearest || nearest.distance * this.viewport.scaled > HOVER_REACH) {
      this.changeCursor(this.isCutting ? cutting : plain);
      return false;
    }
    const lineGraphic = line as SegmentGraphic;
    this.hover = { lineGraphic, point: pointOnCurve(lineGraphic, nearest.point) };
    this.changeCursor(this.isCutting ? cutting : anchorAddOfEditor);
    // With `showsPoint` off and no cutting, the hover is set but nothing is marked on the path.
    lineGraphic.isHighlighted = this.isCutting || showsPoint;
    if (showsPoint && !this.isCutting) {
      this.#hoverPoint = this.view.container.addChild(new AnchorPointGraphic('hoverTempPoint'));
      this.#hoverPoint.interactive = false;
      this.#hoverPoint.place(this.hover.point, this.viewport.scaled);
    }
    return true;
  }

  /** A new anchor where the pointer hovers; answers its id. */
  addPointOnBezierLine(): string | undefined {
    if (!this.hover) return undefined;
    const { lineGraphic, point } = this.hover;
    const { start, end } = lineGraphic.ends!;
    // This clears `hover`, so the segment and the place had to be read before.
    this.resetHoverStatus();
    const node = this.path.splitSegment(start, end, point);
    const { id } = node.value;
    this.view.sync();
    this.record('ADD', {
      activeNodeTags: [id],
      updateNodes: this.path.logs([node, start, end]),
      selectedBefore: [start.value.id],
    });
    this.reportEventTracking(VECTOR_TRACKING_EVENT.addNode);
    return id;
  }

  /** Takes the segment under the pointer out of the path. */
  cuttingLine(): boolean {
    if (!this.isCutting || !this.hover) return false;
    const { start, end } = this.hover.lineGraphic.ends!;
    this.resetHoverStatus();
    // Taken before the cut, because `logNode` reads the neighbours and the list, which the cut
    // changes.
    const updateNodes = { [start.value.id]: logNode(start), [end.value.id]: logNode(end) };
    const removed = this.path.cut(end);
    this.view.sync();
    this.select([]);
    const gone = removed.map(({ value }) => value.id);
    // Anchors that the cut removed are logged alone, as a deletion; if there are none, both ends
    // are logged, as a cut. `updateNodes` knows just the two ends, so `cut` may answer no other
    // anchors.
    const tags = gone.length ? gone : Object.keys(updateNodes);
    const logs = Object.fromEntries(tags.map(tag => [tag, updateNodes[tag]]));
    const change = { activeNodeTags: tags, updateNodes: logs, selectedBefore: [] };
    this.record(removed.length ? 'DELETE' : 'CUTTING_LINE', change);
    this.send('CUTTING_LINE');
    return true;
  }
}

/** The drawn lines only come near the curve; a new anchor lies on it. */
function pointOnCurve({ curve }: SegmentGraphic, near: PointLike): PointLike {
  // A straight segment is its own polyline, so the place found is already on it.
  if (!curve?.cp1 || !curve.cp2) return near;
  // One object in both places means a single handle, hence three points for a quadratic curve;
  // equal coordinates in two objects still mean a cubic one.
  const points = curve.cp1 === curve.cp2 ? [curve.a, curve.cp1, curve.b] : [curve.a, curve.cp1, curve.cp2, curve.b];
  return bezier.calculateBezierPoint(bezier.computeT(points, near), points);
}
