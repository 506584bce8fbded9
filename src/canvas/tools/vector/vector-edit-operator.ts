/*
 * Handles pointer work on the nodes of an existing path. Moving over a segment stores a hover
 * place, and a press there inserts an anchor or, with the cutting tool, removes the segment. A
 * press on a point starts a press record that moves turn into a drag, and the release either
 * finishes the move or settles the selection as a click. A short timer after the release lets the
 * pen take over when a free end is selected; a new press, a double click or leaving the operator
 * stops it. Path changes go to the view and into undo steps through the base class.
 */
import { BezierCurveUtil } from '@/geometry/bezier';
import type { PathControlPointType } from '@/geometry/path-edit-data';
import type { PointLike } from '@/geometry/point';
import type { SceneElement } from '../../contracts';
import { OPERATION_TYPE, SUB_EDIT_MODE, VECTOR_CURSOR, VECTOR_TRACKING_EVENT, VectorModel } from '../../enums';
import { isRightButton, SceneNode, type ScenePointerEvent } from '../../scene';
import { AnchorPointGraphic } from './anchor-point-graphic';
import { MERGE_DISTANCE } from './edited-path';
import { logNode, removeHandle } from './path-node';
import { SegmentGraphic } from './segment-graphic';
import { VectorEditorBase, type GuideElements } from './vector-editor-base';

/** Screen pixels. */
const HOVER_REACH = 10;
/**
 * How far a pressed finger may slip and still count as a tap.
 */
const TOUCH_THRESHOLD = 15;
/** A finger covers more than a point. */
const FINGER_REACH = 14;
/** A hand that only clicks trembles. */
const MOUSE_THRESHOLD = 3;
/**
 * A single point dropped no farther than this from where it was pressed is not merged with
 * another.
 */
const MERGE_THRESHOLD = 5;
/** A double click on an end comes before the pen takes over. */
const PEN_DELAY = 100;

const bezier = new BezierCurveUtil();

/**
 * State of one press, from pointer down to pointer up. Null outside of it, which is how a move
 * tells dragging from hovering.
 */
interface Press {
  tag: string;
  /** From the pointer to the pressed point, and from there to the other selected ones. */
  grip: PointLike;
  /**
   * By tag, in path units. The pressed point has its own entry of (0,0).
   */
  offsets: Map<string, PointLike>;
  /**
   * The pointer at the press, not the point that was hit; travel is measured from here.
   */
  at: PointLike;
  hasMoved: boolean;
  /** The selection after the release. */
  selectedThen: string[] | null;
}

/** Edits the anchors and handles of a path: selects, drags, inserts, removes and cuts. */
export class VectorEditOperator extends VectorEditorBase {
  readonly mode = VectorModel.EDITOR;
  /**
   * Set by hitCheck() and used up by inserting or cutting, both of which clear it before they
   * change the path.
   */
  hover: { lineGraphic: SegmentGraphic; point: PointLike } | null = null;
  #hoverPoint: AnchorPointGraphic | null = null;
  #press: Press | null = null;
  #penTimer: ReturnType<typeof setTimeout> | undefined;

  enter({ selectedIds = [], willRecord }: { selectedIds?: readonly string[]; willRecord?: boolean }): void {
    this.view.sync();
    this.select(selectedIds);
    this.changeCursor(VECTOR_CURSOR.default);
    if (willRecord) this.#recordEnter();
  }

  leave(): void {
    // Otherwise the pen could take over after this operator has been left.
    clearTimeout(this.#penTimer);
    this.resetHoverStatus();
    this.#press = null;
    this.select([]);
  }

  #recordEnter(): void {
    const { plugin } = this;
    const { canvas } = plugin;
    const display = plugin.getEditorOriginDisplay();
    // Taken on entering, so that redo opens the edit with the contours it began from, whatever is
    // committed later.
    const { contours } = plugin.committed;
    const id = display?.id;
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
    // A path without an original element is recorded with an empty element list.
    canvas.record(display ? [display] : [], step, options);
  }

  // ---- hovering over a segment

  resetHoverStatus(): void {
    if (this.hover) this.hover.lineGraphic.isHighlighted = false;
    this.hover = null;
    this.#hoverPoint?.destroy();
    this.#hoverPoint = null;
  }

  /** Finds the place on a segment that the pointer means; answers whether there is one. */
  hitCheck(line: SceneNode | null, at: PointLike, showsPoint = true): boolean {
    // Starting from nothing keeps it to one highlighted line and one hover point at a time.
    this.resetHoverStatus();
    const { default: plain, cutting, anchorAddOfEditor } = VECTOR_CURSOR;
    const nearest = line instanceof SegmentGraphic && line.ends ? line.nearestPoint(at) : null;
    // The reach is in screen pixels: at a scale of 2, a distance of 5 units is exactly 10 and
    // still hits, while 6 units miss.
    if (!nearest || nearest.distance * this.viewport.scaled > HOVER_REACH) {
      this.changeCursor(this.isCutting ? cutting : plain);
      return false;
    }
    const lineGraphic = line as SegmentGraphic;
    this.hover = { lineGraphic, point: pointOnCurve(lineGraphic, nearest.point) };
    this.changeCursor(this.isCutting ? cutting : anchorAddOfEditor);
    // A cut marks the whole line because all of it will go; otherwise the line lights up only
    // together with the point.
    lineGraphic.isHighlighted = this.isCutting || showsPoint;
    if (showsPoint && !this.isCutting) {
      this.#hoverPoint = this.view.container.addChild(new AnchorPointGraphic('hoverTempPoint'));
      // It lies right under the pointer and would otherwise take the events meant for the segment.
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
    // The segment and place were copied out above, since this clears the hover.
    this.resetHoverStatus();
    const node = this.path.splitSegment(start, end, point);
    const { id } = node.value;
    this.view.sync();
    // Both neighbours go into the step with the new node, because the segment that joined them has
    // become two.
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
    // Logged before the cut, while both nodes are still in the path.
    const updateNodes = { [start.value.id]: logNode(start), [end.value.id]: logNode(end) };
    const removed = this.path.cut(end);
    this.view.sync();
    this.select([]);
    const gone = removed.map(({ value }) => value.id);
    // Cutting an end segment of a three-node contour removes its lone node, and only that one is
    // logged, as DELETE. Cutting a side of a closed square removes no node, so both ends are
    // logged, as CUTTING_LINE.
    const tags = gone.length ? gone : Object.keys(updateNodes);
    const logs = Object.fromEntries(tags.map(tag => [tag, updateNodes[tag]]));
    const change = { activeNodeTags: tags, updateNodes: logs, selectedBefore: [] };
    this.record(removed.length ? 'DELETE' : 'CUTTING_LINE', change);
    this.send('CUTTING_LINE');
    return true;
  }

  // ---- pointer

  onViewportPointerDown(event: ScenePointerEvent): void {
    clearTimeout(this.#penTimer);
    const isTouch = event.pointerType === 'touch';
    const { target } = event;
    const at = event.getLocalPosition(this.viewport);
    this.adsorptionPosition = null;
    // A finger does not hover first, so the segment is looked up at the press. With the cutting
    // tool this also marks what the release will cut.
    if (isTouch) this.hitCheck(target, at, false);
    this.#press = null;
    if (this.viewport.isDragMode || isRightButton(event)) return;
    if (this.isCutting) {
      if (!isTouch) this.cuttingLine();
      return;
    }
    let pressed = target instanceof AnchorPointGraphic ? target.name : undefined;
    // Comes before the segment check: a finger near an anchor grips it instead of inserting
    // another one on the line.
    if (isTouch) pressed ??= this.view.pointNear(at, FINGER_REACH / this.viewport.scaled);
    if (!pressed && target instanceof SegmentGraphic) {
      if (!this.hover) this.hitCheck(target, at, false);
      // The new anchor counts as pressed, so the same press can drag it on. Insertion and drag are
      // then two undo steps. Out of reach of the line there is no anchor, and the selection is
      // cleared.
      pressed = this.addPointOnBezierLine();
    }
    if (!pressed) {
      this.select([]);
      return;
    }
    this.#beginPress(pressed, at, event.shiftKey);
  }

  #beginPress(tag: string, at: PointLike, isShift: boolean): void {
    const selected = this.selectedTags;
    // Ids that the path does not know as nodes belong to handles.
    const isHandle = !this.path.node(tag);
    let selectedThen: string[] | null = null;
    if (!selected.includes(tag)) {
      // Shift only adds an anchor to anchors; in any mix with handles the pressed point replaces
      // the selection.
      const adds = isShift && !isHandle && selected.every(other => this.path.node(other));
      // A selected anchor keeps the group selected during the press, so the group can be dragged.
      // What a mere click means waits in selectedThen: with A and B selected, a click on B leaves
      // B, and one with Shift leaves A.
      this.select(adds ? [...selected, tag] : [tag]);
    } else if (isHandle) {
      // Only the pressed handle may move. The former selection returns if the press turns out to
      // be a click.
      selectedThen = [...selected];
      this.select([tag]);
    } else if (isShift) selectedThen = selected.filter(other => other !== tag);
    else selectedThen = [tag];

    const [point] = this.pointsOf([tag]);
    const { x, y } = this.positionOf(point);
    // Pressing (200,100) with (100,100) also selected stores (-100,0); a drag to (210,90) then
    // puts the other on (110,90).
    const offsets = new Map(
      this.selectedTags.map(other => {
        const place = this.positionOf(this.pointsOf([other])[0]);
        return [other, { x: place.x - x, y: place.y - y }];
      }),
    );
    this.#press = { tag, grip: { x: x - at.x, y: y - at.y }, offsets, at, hasMoved: false, selectedThen };
    if (!isHandle) this.reportSelection();
  }

  onViewportPointerMove(event: ScenePointerEvent): void {
    if (this.viewport.isDragMode) {
      this.resetHoverStatus();
      return;
    }
    const { position, isSnapped } = this.takePosition(event);
    const isTouch = event.pointerType === 'touch';
    const press = this.#press;
    if (press) {
      const travel = Math.hypot(position.x - press.at.x, position.y - press.at.y) * this.viewport.scaled;
      // The threshold holds only until the first real move, so a drag can return to its start.
      if (!press.hasMoved && travel <= (isTouch ? TOUCH_THRESHOLD : MOUSE_THRESHOLD)) return;
      this.#drag(press, position, isSnapped);
      return;
    }
    const { target } = event;
    if (!this.isSelecting && target instanceof SegmentGraphic) {
      this.hitCheck(target, position, !isTouch);
      return;
    }
    this.resetHoverStatus();
    const { cutting, anchorMoving, default: plain } = VECTOR_CURSOR;
    this.changeCursor(this.isCutting ? cutting : target instanceof AnchorPointGraphic ? anchorMoving : plain);
  }

  /** The pressed point stays under the pointer where it was gripped, and the others keep their distance from it. */
  #drag(press: Press, to: PointLike, isSnapped: boolean): void {
    const { grip, offsets } = press;
    // A snapped position is meant for the point itself, so the grip is left out; adding it would
    // push the point off the guide line.
    const origin = isSnapped ? to : { x: to.x + grip.x, y: to.y + grip.y };
    for (const tag of this.selectedTags) {
      const offset = offsets.get(tag);
      const [point] = this.pointsOf([tag]);
      if (offset && point) this.movePoint(point, { x: origin.x + offset.x, y: origin.y + offset.y });
    }
    if (!press.hasMoved) this.resetHoverStatus();
    press.hasMoved = true;
    // A drag keeps its selection, so what a click would have selected is dropped.
    press.selectedThen = null;
    this.changeCursor(VECTOR_CURSOR.anchorMoving);
  }

  onViewportPointerUp(event: ScenePointerEvent): void {
    // A finger cuts at the release. Without the cutting tool or a hovered segment this does
    // nothing.
    if (event.pointerType === 'touch') this.cuttingLine();
    const press = this.#press;
    this.#press = null;
    if (press?.hasMoved) {
      const { x, y } = event.getLocalPosition(this.viewport);
      const travel = Math.hypot(x - press.at.x, y - press.at.y) * this.viewport.scaled;
      // Merging is for one point that was clearly moved. A group, or a nudge of up to 5 pixels,
      // finishes with a reach of zero.
      const merges = this.selectedTags.length === 1 && travel > MERGE_THRESHOLD;
      const reach = merges ? MERGE_DISTANCE / this.viewport.scaled : 0;
      if (this.finishMove(true, reach)) this.reportEventTracking(VECTOR_TRACKING_EVENT.fusionNode);
    }
    if (!press) return;
    // The canvas takes a tap on a segment for one beside the drawing, and clears what it knew to be selected.
    if (!press.hasMoved) this.select(press.selectedThen ?? this.selectedTags);
    // Started after clicks and drags alike; whether a free end is selected is checked when it
    // fires.
    this.#penTimer = setTimeout(() => this.#drawOnFromFreeEnd(), PEN_DELAY);
  }

  /**
   * Drops the press and answers whether it had already moved points; it does not move them back.
   */
  override forgetPress(): boolean {
    const hasMoved = !!this.#press?.hasMoved;
    this.#press = null;
    return hasMoved;
  }

  #drawOnFromFreeEnd(): void {
    // The operator may have been exchanged, or the selection changed, during the delay.
    const id = this.plugin.vectorOperator === this && this.selectedFreeEnd()?.value.id;
    if (id) this.toModel(VectorModel.ADD, true, { activeNodeTags: [id] }, [id]);
  }

  /** Between a corner and a smooth anchor. */
  override onPointDoubleClick({ name }: AnchorPointGraphic): void {
    // The first click of the pair has started this timer.
    clearTimeout(this.#penTimer);
    const node = this.path.node(name);
    if (!node || this.isCutting) return;
    const isSmooth = node.value.cpType === 'MIRROR_ANGLE_AND_LENGTH';
    const type: PathControlPointType = isSmooth ? 'STRAIGHT' : 'MIRROR_ANGLE_AND_LENGTH';
    if (isSmooth) {
      for (const slot of [0, 1] as const) removeHandle(node, slot);
      this.view.redraw(node);
      const activeNodeTags = [...this.selectedTags];
      // The same anchors are selected again, as the handles shown with them are gone.
      this.select(activeNodeTags);
      this.record('UPDATE', { activeNodeTags, updateNodes: this.path.logs([node]) });
    } else {
      // The type change works on the selection, so the anchor has to be part of it. An existing
      // larger selection is kept and changed with it.
      if (!this.selectedTags.includes(name!)) this.select([name!]);
      this.changeSelectedPointType(type);
    }
    this.reportNodeType(type);
  }

  override onViewportDoubleClick(): void {
    if (!this.isCutting) this.onEsc();
  }

  onEsc({ isHotKey = false }: { isHotKey?: boolean } = {}): void {
    // The key first clears a selection and ends the edit only when there is none. Other callers
    // end it at once.
    if (isHotKey && this.selectedTags.length) this.select([]);
    else this.updateSubEditMode(null, { saveChanged: true, willRecord: true });
  }

  elementsToGuidelinePlugin(): GuideElements {
    const pressed = this.#press && this.view.graphic(this.#press.tag);
    // While a point is pressed, only that one lines up with the guides; the rest of the group
    // follows at its offset. The others stay out of unSelected, or the group would snap to itself.
    const selected = pressed ? [pressed] : this.selectedDisplays;
    return {
      selected: selected as SceneElement[],
      unSelected: this.otherAnchors(this.selectedDisplays),
      extraElements: this.otherElements(),
    };
  }
}

/** The drawn lines only come near the curve; a new anchor lies on it. */
function pointOnCurve({ curve }: SegmentGraphic, near: PointLike): PointLike {
  // Without both control points the segment is straight, and the nearest place on the drawn line
  // already lies on it.
  if (!curve?.cp1 || !curve.cp2) return near;
  // One shared control point object means a quadratic curve, which is computed from three points
  // instead of four.
  const points = curve.cp1 === curve.cp2 ? [curve.a, curve.cp1, curve.b] : [curve.a, curve.cp1, curve.cp2, curve.b];
  return bezier.calculateBezierPoint(bezier.computeT(points, near), points);
}
