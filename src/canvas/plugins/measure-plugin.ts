/*
 * Takes a start and an end from clicks in the viewport and keeps both in its coordinates.
 * `firstClick` is true between the two clicks; meanwhile each move previews the end, and the next
 * click fixes it. A pointer place is first drawn to the axes through the start and then to a near
 * outline, which has the last word. The line and marks follow these points, and the callbacks
 * report them after each change.
 */
import EventEmitter from 'eventemitter3';
import type { PointLike } from '@/geometry/point';
import type { CanvasPlugin } from '../contracts';
import { findNearestSegments } from '../model/segment-hits';
import { GraphicsNode, type ScenePointerEvent } from '../scene';
import type { CanvasViewport } from '../tools/view/canvas-viewport';

const MEASURE_LINE_STYLE = { width: 1, color: 0xff00f5, alignment: 0, native: true };
/** A cursor that the page registers with the canvas. */
const MEASURE_CURSOR = 'measure-tool';

/**
 * Both are null before the first click. Until the second click, `endPoint` is a preview that
 * follows the pointer.
 */
export interface MeasuredPoints {
  startPoint: PointLike | null;
  endPoint: PointLike | null;
}

export interface MeasureCallbacks {
  pointerDown?(event: ScenePointerEvent, points: MeasuredPoints): void;
  pointerMove?(event: ScenePointerEvent, points: MeasuredPoints): void;
  afterInit?(): void;
  afterDestroy?(): void;
  afterSelect?(): void;
}

// Screen pixels
const MARK_RADIUS = 5;
const AXIS_REACH = 2.5;
const CLICK_REACH = 6;
const HOVER_REACH = 5;

/** Measures between two clicks, each drawn to the nearest outline. The page shows the distance. */
export class MeasurePlugin extends EventEmitter implements CanvasPlugin {
  readonly name = 'MeasurePlugin';
  readonly type = 'KVX_CANVAS_TOOL_TYPE';
  viewport: CanvasViewport | undefined = undefined;
  startPosition: PointLike | null = null;
  endPosition: PointLike | null = null;
  /** The next click sets the end. */
  firstClick = false;
  active = false;
  /**
   * Kept so that a zoom or pan can be treated as a move of the resting pointer.
   */
  lastMoveEvent: ScenePointerEvent | null = null;
  /**
   * Handed to the caller by `initViewportDisplay`; the plugin adds the line and the marks to the
   * viewport itself.
   */
  readonly hoverContainer = new GraphicsNode();
  readonly line = new GraphicsNode();
  readonly circleList = [createMark(), createMark()];

  constructor(private readonly callbacks: MeasureCallbacks = {}) {
    super();
  }

  init(viewport: CanvasViewport): void {
    this.active = true;
    this.viewport = viewport;
    viewport.updateCursor(MEASURE_CURSOR);
    this.callbacks.afterInit?.();
  }

  initViewportDisplay(): GraphicsNode {
    this.viewport?.addChild(this.line, ...this.circleList);
    // The marks are drawn in screen pixels, so they need their counter-scale at once: at zoom 2 it
    // is 0.5.
    this.#scaleMarks();
    return this.hoverContainer;
  }

  getPointInfo(): MeasuredPoints {
    return { startPoint: this.startPosition, endPoint: this.endPosition };
  }

  // ---- places

  /** Near the level or the upright line through the start, on it. */
  getPositionInViewport(event: ScenePointerEvent): PointLike {
    const { viewport, startPosition: start } = this;
    const { x, y } = event.getLocalPosition(viewport!);
    // The reach shrinks in viewport units as the zoom grows: at a scale of 2 it is 1.25. With a
    // start at (100, 120), the pointer at (60, 121) gives (60, 120).
    const reach = AXIS_REACH / viewport!.scale.x;
    // The level line is tried first, so close to the start itself y is fixed and x stays free.
    if (start && Math.abs(y - start.y) < reach) return { x, y: start.y };
    if (start && Math.abs(x - start.x) < reach) return { x: start.x, y };
    return { x, y };
  }

  #findOutline(event: ScenePointerEvent, reach: number): { point: PointLike; segments: number[][] } {
    const point = this.getPositionInViewport(event);
    // A copy, because the search writes the place it finds into it, while `point` has to survive
    // for the case without a hit.
    const nearest = { ...point };
    const elements = this.viewport!.getInteractiveElements().filter(({ visible }) => visible);
    const segments = findNearestSegments(elements, point, reach, this.viewport!, nearest);
    return { point: segments.length ? nearest : point, segments };
  }

  // ---- pointer

  onViewportPointerDown(event: ScenePointerEvent): void {
    // Other buttons leave a running measurement as it is and are not reported.
    if (event.button !== 0 || !this.viewport) return;
    const [startMark, endMark] = this.circleList;
    if (this.firstClick) {
      this.endPosition = this.#findOutline(event, CLICK_REACH).point;
      this.#drawLine();
      show(endMark, this.endPosition);
    } else {
      // Has to come before the search: the old start would otherwise still draw the new one onto
      // its axes.
      this.reset();
      this.startPosition = this.#findOutline(event, CLICK_REACH).point;
      show(startMark, this.startPosition);
    }
    // After a start, `reset` has left this false, so it turns true; after an end it turns false
    // again.
    this.firstClick = !this.firstClick;
    this.hoverContainer.clear();
    this.callbacks.pointerDown?.(event, this.getPointInfo());
  }

  onViewportPointerMove(event: ScenePointerEvent): void {
    if (!this.viewport) return;
    this.lastMoveEvent = event;
    const { point, segments } = this.#findOutline(event, HOVER_REACH);
    this.hoverContainer.clear().lineStyle(MEASURE_LINE_STYLE);
    for (const segment of segments) this.hoverContainer.drawPolygon(segment, false);
    // Before the start is set and after the end is fixed, moving just highlights outlines.
    if (this.firstClick) {
      this.endPosition = point;
      this.#drawLine();
    }
    this.callbacks.pointerMove?.(event, this.getPointInfo());
  }

  onViewportScale(): void {
    this.#scaleMarks();
    this.onViewportMove();
  }
  /** The pointer stays where it is, but over another place. */
  onViewportMove(): void {
    // The same event gives a new local place once the viewport has changed, so highlight and
    // preview end are worked out again and `pointerMove` is called too.
    if (this.lastMoveEvent) this.onViewportPointerMove(this.lastMoveEvent);
  }
  onTransformerSelect(): void {
    this.callbacks.afterSelect?.();
  }
  onEsc(): void {}

  // ---- drawing

  #scaleMarks(): void {
    // Undoes the zoom, so the marks keep their size on the screen.
    for (const mark of this.circleList) mark.scale.set(1 / (this.viewport?.scale.x ?? 1));
  }

  #drawLine(): void {
    const { startPosition: start, endPosition: end } = this;
    if (start && end) this.line.clear().lineStyle(MEASURE_LINE_STYLE).moveTo(start.x, start.y).lineTo(end.x, end.y);
  }

  /**
   * Also forgets the last move, so a zoom or pan right after a start click sets no end until the
   * pointer moves again.
   */
  reset(): void {
    this.startPosition = this.endPosition = null;
    this.firstClick = false;
    this.lastMoveEvent = null;
    this.hoverContainer.clear();
    this.line.clear();
    for (const mark of this.circleList) mark.visible = false;
  }

  /**
   * `afterDestroy` runs once the points are cleared but before the nodes leave their parents. The
   * nodes are detached, not destroyed.
   */
  destroy(): void {
    this.reset();
    this.active = false;
    this.callbacks.afterDestroy?.();
    for (const node of [this.hoverContainer, this.line, ...this.circleList]) node.removeFromParent();
  }
}

/**
 * Drawn around the origin, so that a mark's position is its centre. The faint disc has no border;
 * the ring over it is drawn after the fill has ended.
 */
function createMark(): GraphicsNode {
  const mark = new GraphicsNode()
    .lineStyle(0)
    .beginFill(MEASURE_LINE_STYLE.color, 0.15)
    .drawCircle(0, 0, MARK_RADIUS)
    .endFill()
    .lineStyle(MEASURE_LINE_STYLE)
    .drawCircle(0, 0, MARK_RADIUS);
  mark.visible = false;
  return mark;
}

function show(mark: GraphicsNode, { x, y }: PointLike): void {
  mark.position.set(x, y);
  mark.visible = true;
}
