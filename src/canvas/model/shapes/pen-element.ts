/*
 * Holds a path as anchors with optional handles and has a child polygon draw it. The same commands
 * feed the drawing, the outline and the SVG data, so these agree. The pen tool adds an anchor with
 * each start, shows a preview through update and finishes with done. In edit mode, markers on the
 * anchors and handles change the data in place, redraw the path and emit an update when released.
 * Anchors, handles and anchor markers share their indexes, so the markers have to be rebuilt when
 * the list of anchors is replaced.
 */
import { mirrorPoint } from '@/geometry/bezier';
import type { Bounds } from '@/geometry/bounds';
import { Matrix } from '@/geometry/matrix';
import type { PathCommand } from '@/geometry/path-command';
import type { PathData } from '@/geometry/path-data';
import type { PointLike } from '@/geometry/point';
import type { Rectangle } from '@/geometry/rectangle';
import { DISPLAY_LIFE_CYCLE, DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import { ANCHOR_COLOR, DEFAULT_DISPLAY_STYLE, ELEMENT_LINE_STYLE } from '../../defaults';
import { GESTURE_EVENT, type DISPLAY_VIEW_TYPE } from '../../enums';
import { GraphicsNode, ShapePath, type SceneNode, type ScenePointerEvent } from '../../scene';
import { deepCopy } from '../deep-copy';
import type { ElementRecord, SvgDataOptions, SvgNode } from '../element';
import { ContainerElement } from './container-element';
import { defaultControlPoints, drawHandlePoint, isClosingPoint, removePointerHandlers } from './handles';
import { PolygonElement } from './polygon-element';

/**
 * Anchor markers lie on top, so a handle close to its anchor can't cover it.
 */
const PenZIndex = { Line: 0, ControlPointLine: 1, ControlPoint: 2, Point: 3 } as const;

/** Handles of the anchors that have some, by the anchor's index: towards the previous and the next anchor. */
export type ControlPoints = Record<number, [PointLike, PointLike]>;

/**
 * Fields of a pen's record that parseJSON passes on to the line, which holds the colours and the
 * fill.
 */
const LINE_FIELDS = [
  'isFill',
  'fillColor',
  'lineColor',
  'layerTag',
  'layerColor',
  'enableFill',
  'viewType',
  'fill',
  'stroke',
  'hoverColor',
] as const;

/** A path drawn point by point, whose anchors and handles can be dragged afterwards. */
export class PenElement extends ContainerElement {
  /**
   * In the pen's own coordinates. Dragging changes these objects in place.
   */
  points: PointLike[] = [];
  controlPoints: ControlPoints = {};
  isDone = false;
  readonly lineGraphics = new PolygonElement();
  pointGraphics: GraphicsNode[] = [];
  /** The line between the handles, then a marker for each of them. */
  controlPointGraphics: GraphicsNode[] = [];
  /**
   * The anchor that is being dragged, or -1.
   */
  movingPointIndex = -1;
  /**
   * The anchor whose handles are shown. It stays selected after the release, unlike
   * movingPointIndex.
   */
  editingPointIndex = -1;
  /**
   * The handle that is held: 0 towards the previous anchor, 1 towards the next one, or -1 for
   * none.
   */
  editingControlPointIndex = -1;
  #editing = false;

  constructor(record?: ElementRecord | null) {
    super();
    this.type = DISPLAY_TYPE.PEN;
    this.displayStyle = deepCopy(DEFAULT_DISPLAY_STYLE);
    // The line draws the stroke of the print view, too.
    this.useStrokeDisplay = false;
    // Without this the zIndex of line and markers would have no effect, and the order in which
    // they were added would decide.
    this.sortableChildren = true;
    this.lineGraphics.zIndex = PenZIndex.Line;
    // Pointers are to meet the pen itself, which is why setupHitArea hands it the line's hit area.
    this.lineGraphics.interactive = false;
    // Its stroke keeps its width however the pen is scaled.
    this.lineGraphics.relativeParentTransform = () => this.parent?.worldTransform ?? new Matrix();
    this.addChild(this.lineGraphics);
    if (!record) return;
    // Set before parseJSON, which draws the path straight away and needs to know whether to close
    // it.
    this.isClosePath = !!record.isClosePath;
    this.parseJSON(record);
    if (record.offsetX !== undefined && record.offsetY !== undefined) this.position.set(record.offsetX, record.offsetY);
    // A record without anchors leaves the pen unfinished, as if it had been made without a record.
    if (!this.points.length) return;
    this.interactive = true;
    this.isDone = true;
    this.setupHitArea();
  }

  override get viewType(): DISPLAY_VIEW_TYPE | undefined {
    // The field is set only after the base constructors have run; a read from one of them finds no
    // line yet.
    return this.lineGraphics?.viewType;
  }
  get hoverColor(): number | undefined {
    return this.lineGraphics.hoverColor;
  }
  get editing(): boolean {
    return this.#editing;
  }
  get isFill(): boolean {
    return this.lineGraphics.isFill;
  }

  // ---- the path

  /** Commands of the path; a closed one ends at its first anchor. */
  generateCommands(): PathCommand[] {
    const { points, controlPoints } = this;
    if (!points.length) return [];
    const commands: PathCommand[] = [{ type: 'M', values: [points[0].x, points[0].y] }];
    const segment = (start: number, end: number) => {
      // A segment is bent by the second handle of the anchor it leaves and the first handle of the
      // one it reaches.
      const out = controlPoints[start]?.[1];
      const into = controlPoints[end]?.[0];
      const controls = [out, into].filter(Boolean);
      // The number of handles found picks the command: none gives a line, one a quadratic and two
      // a cubic curve. From an anchor with handles to a corner at (50, 0), the result is Q with
      // the first anchor's second handle, then 50 and 0.
      commands.push({
        type: ['L', 'Q', 'C'][controls.length],
        values: [...controls, points[end]].flatMap(({ x, y }) => [x, y]),
      });
    };
    for (let i = 1; i < points.length; i++) segment(i - 1, i);
    // The way back to the first anchor is a segment of its own, so that it can be a curve, too.
    if (this.isClosePath) segment(points.length - 1, 0);
    return commands;
  }

  override addOutline(path: PathData): void {
    const commands = this.generateCommands();
    for (const command of commands) path.addCommand(command);
    // Without a close, a stroke would get two ends there instead of a corner.
    if (this.isClosePath && commands.length) path.closePath();
  }

  draw(): void {
    if (!this.points.length) return;
    this.#drawPath();
    this.lineGraphics.reDraw();
  }

  #drawPath(pointer?: PointLike): void {
    const shape = new ShapePath();
    shape.fillRule = 'nonzero';
    for (const { type, values: v } of this.generateCommands())
      if (type === 'M') shape.moveTo(v[0], v[1]);
      else if (type === 'L') shape.lineTo(v[0], v[1]);
      else if (type === 'Q') shape.quadraticCurveTo(v[0], v[1], v[2], v[3]);
      else shape.bezierCurveTo(v[0], v[1], v[2], v[3], v[4], v[5]);
    // During drawing, a straight preview to the pointer takes the place of the close; it is never
    // stored in the anchors.
    if (pointer) shape.lineTo(pointer.x, pointer.y);
    else if (this.isClosePath) shape.closePath();
    this.lineGraphics.isClosePath = this.isClosePath;
    this.lineGraphics.clear().lineStyle(ELEMENT_LINE_STYLE).drawShape(shape);
  }

  undo(): void {
    this.clear();
  }

  updateData(
    { points, isClosePath, controlPoints }: { points: PointLike[]; isClosePath: boolean; controlPoints: ControlPoints },
    finish = false,
  ): void {
    // Anchors and handles are later dragged in place, so the pen must not share them with the
    // caller.
    this.points = deepCopy(points);
    this.isClosePath = isClosePath;
    this.controlPoints = deepCopy(controlPoints);
    if (finish) this.done();
    else {
      this.draw();
      // drawPoints reuses markers by index and removes none, so markers of a longer former path
      // would stay behind. Only edit mode and an unfinished path get new ones; a finished path
      // shows none.
      this.#removeMarkers();
      if (this.editing) this.enterEditMode();
      else if (!this.isDone) this.drawPoints();
    }
    this.setupHitArea();
  }

  // ---- drawn by the pen tool

  start(point: PointLike): void {
    if (this.editing) return;
    // A closing click adds no anchor: the path runs back to the first one instead. This needs at
    // least two anchors, and one of them away from the first.
    if (isClosingPoint(point, this.points)) {
      this.isClosePath = true;
      this.done();
      return;
    }
    this.points.push({ x: point.x, y: point.y });
    this.update(point);
    // The first anchor announces the beginning, each later one an update. Both are emitted once
    // the anchor is stored and drawn.
    if (this.points.length > 1) this.emit(DISPLAY_LIFE_CYCLE.DRAW_UPDATE, this);
    else {
      this.interactive = true;
      this.emit(DISPLAY_LIFE_CYCLE.DRAW_BEGIN, this);
    }
  }

  update(point: PointLike): void {
    if (this.editing || !this.points.length) return;
    this.#drawPath(point);
    this.lineGraphics.reDraw();
    this.drawPoints();
  }

  /**
   * Releasing the pointer doesn't finish a pen path; the next press goes on with it until done is
   * called.
   */
  end(): void {}

  override done(): void {
    this.isDone = true;
    this.#editing = false;
    this.interactive = true;
    this.#removeMarkers();
    // Drawing without a pointer drops the preview segment. It comes before the hit area, which is
    // made from the finished line, and the event goes out last, when all state is settled.
    this.draw();
    this.lineGraphics.toggleFill();
    this.lineGraphics.shouldRedrawStroke = true;
    this.setupHitArea();
    this.emit(DISPLAY_LIFE_CYCLE.DRAW_DONE, this);
  }

  transformCommit(kind?: string): void {
    this.lineGraphics.transformCommit(kind);
  }

  setupHitArea(): void {
    const { lineGraphics, points } = this;
    // Two anchors without handles enclose no area to hit, so a strip along the line is used.
    // Otherwise an explicit area is needed only where the line has no fill enabled.
    if (points.length === 2 && !Object.keys(this.controlPoints).length)
      lineGraphics.addLineHitArea(points[0], points[1], 1);
    else if (!lineGraphics.enableFill) lineGraphics.addHitArea();
    else return;
    this.hitArea = lineGraphics.hitArea;
  }

  addHitArea(): void {
    this.setupHitArea();
  }

  // ---- anchors and handles

  enterEditMode(): void {
    // An anchor that is already selected stays so when edit mode is entered again, as updateData
    // does.
    if (this.editingPointIndex < 0) this.editingPointIndex = 0;
    this.drawPoints();
    this.drawControlPoints();
    this.#editing = true;
    this.pointGraphics.forEach((marker, index) => {
      // Markers are reused, so handlers from an earlier call have to go first. With two
      // double-click handlers, the second would undo the handles the first one had just made.
      removePointerHandlers(marker);
      marker.removeAllListeners(GESTURE_EVENT.DOUBLE_CLICK);
      marker.interactive = true;
      marker.on('pointerdown', (event: ScenePointerEvent) => this.#pressAnchor(event, index));
      marker.on('pointermove', (event: ScenePointerEvent) => this.#moveAnchor(event));
      marker.on('pointerup', (event: ScenePointerEvent) => this.#releaseAnchor(event));
      marker.on(GESTURE_EVENT.DOUBLE_CLICK, () => this.#toggleHandles(index));
    });
  }

  drawPoints(): void {
    this.points.forEach((position, index) => {
      // An existing marker is kept, because the one under the pointer carries the handlers of the
      // drag in progress. The selected anchor is drawn solid, the others hollow.
      const marker = (this.pointGraphics[index] ??= this.#addMarker(PenZIndex.Point));
      drawHandlePoint(marker, { hollow: index !== this.editingPointIndex, position });
    });
  }

  drawControlPoints(): void {
    // The handle markers are made anew each time, so this must not run while one of them is being
    // dragged. A corner ends up with none.
    this.#removeHandleMarkers();
    const handles = this.controlPoints[this.editingPointIndex];
    if (!handles) return;
    const line = this.#addMarker(PenZIndex.ControlPointLine);
    line
      .lineStyle({ ...ELEMENT_LINE_STYLE, color: ANCHOR_COLOR.ControlPoint })
      .moveTo(handles[0].x, handles[0].y)
      .lineTo(handles[1].x, handles[1].y);
    // The line has to come first and the markers in the order of the handles: #moveHandle relies
    // on both.
    this.controlPointGraphics = [line, ...handles.map((position, index) => this.#addHandle(position, index))];
  }

  #addMarker(zIndex: number): GraphicsNode {
    const marker = this.addChild(new GraphicsNode());
    marker.zIndex = zIndex;
    return marker;
  }

  #addHandle(position: PointLike, index: number): GraphicsNode {
    const marker = this.#addMarker(PenZIndex.ControlPoint);
    drawHandlePoint(marker, { color: ANCHOR_COLOR.ControlPoint, position });
    marker.interactive = true;
    marker.on('pointerdown', (event: ScenePointerEvent) => {
      event.stopPropagation();
      this.editingControlPointIndex = index;
      // A release beside the marker ends the drag as well. If such a listener is left from an
      // earlier press, it finds no held handle and changes nothing.
      marker.once('pointerupoutside', this.#releaseHandle, this);
    });
    marker.on('pointermove', (event: ScenePointerEvent) => this.#moveHandle(event));
    marker.on('pointerup', this.#releaseHandle, this);
    return marker;
  }

  #pressAnchor(event: ScenePointerEvent, index: number): void {
    event.stopPropagation();
    // One press both selects the anchor and starts moving it, so the markers are redrawn to show
    // the new selection and its handles.
    this.movingPointIndex = this.editingPointIndex = index;
    this.drawPoints();
    this.drawControlPoints();
    this.pointGraphics[index].once('pointerupoutside', this.#releaseAnchor, this);
  }

  #moveAnchor(event: ScenePointerEvent): void {
    // Pointer moves without a pressed anchor have the index -1 and end here.
    const anchor = this.points[this.movingPointIndex];
    if (!anchor) return;
    const { x, y } = event.getLocalPosition(this);
    // The offset is fixed before the loop, which moves the anchor first. When an anchor goes from
    // (10, 10) to (15, 12), its handle at (30, 10) follows to (35, 12), so the curve keeps its
    // shape there.
    const [dx, dy] = [x - anchor.x, y - anchor.y];
    for (const point of [anchor, ...(this.controlPoints[this.movingPointIndex] ?? [])]) {
      point.x += dx;
      point.y += dy;
    }
    this.draw();
    this.drawControlPoints();
    this.drawPoints();
  }

  #releaseAnchor(event: ScenePointerEvent): void {
    event.stopPropagation();
    const marker = this.pointGraphics[this.movingPointIndex];
    if (!marker) return;
    // After a release on the marker the listener for one outside is still waiting; without this
    // they would pile up with every press.
    marker.removeAllListeners('pointerupoutside');
    this.movingPointIndex = -1;
    // Emitted once per press, not for each move.
    this.emit(DISPLAY_LIFE_CYCLE.DRAW_UPDATE, this);
  }

  /** A corner gets handles, an anchor with handles becomes a corner. */
  #toggleHandles(index: number): void {
    const { points, controlPoints } = this;
    this.editingPointIndex = index;
    this.movingPointIndex = -1;
    if (controlPoints[index]) delete controlPoints[index];
    else {
      const { cp1, cp2 } = defaultControlPoints(
        points.at(index - 1),
        points[index],
        points[(index + 1) % points.length],
      );
      controlPoints[index] = [cp1, cp2];
    }
    this.draw();
    this.drawControlPoints();
    this.drawPoints();
  }

  /** The other handle stays opposite. The markers move along: the one that is held must not be replaced. */
  #moveHandle(event: ScenePointerEvent): void {
    const index = this.editingControlPointIndex;
    const handles = this.controlPoints[this.editingPointIndex];
    if (index < 0 || !handles) return;
    const { x, y } = event.getLocalPosition(this);
    // With the anchor at (10, 10), a handle dragged to (15, 12) puts the other one at (5, 8). The
    // index 1 - index turns 0 into 1 and 1 into 0.
    const mirrored = mirrorPoint({ x, y }, this.points[this.editingPointIndex]);
    handles[index] = { x, y };
    handles[1 - index] = { x: mirrored.x, y: mirrored.y };
    this.draw();
    const [line, ...markers] = this.controlPointGraphics;
    line.clear().moveTo(handles[0].x, handles[0].y).lineTo(handles[1].x, handles[1].y);
    markers.forEach((marker, i) => marker.position.copyFrom(handles[i]));
  }

  #releaseHandle(event: ScenePointerEvent): void {
    event.stopPropagation();
    if (this.editingControlPointIndex < 0) return;
    this.editingControlPointIndex = -1;
    this.emit(DISPLAY_LIFE_CYCLE.DRAW_UPDATE, this);
  }

  #removeHandleMarkers(): void {
    for (const marker of this.controlPointGraphics) marker.destroy();
    // Emptied as well as destroyed, so that no later call touches a destroyed marker; for the
    // anchors, drawPoints makes new ones where it finds none.
    this.controlPointGraphics = [];
  }

  #removeMarkers(): void {
    this.#removeHandleMarkers();
    for (const marker of this.pointGraphics) marker.destroy();
    this.pointGraphics = [];
  }

  // ---- answered by the line

  getRealBounds(bounds?: Bounds): Bounds {
    // Questions about bounds and hits go to the line, so the markers of edit mode don't count as
    // part of the shape.
    return this.lineGraphics.getRealBounds(bounds);
  }
  getRealPoints(container?: SceneNode | null): PointLike[][] {
    return this.lineGraphics.getRealPoints(container);
  }
  override containsPoint(point: PointLike): boolean {
    return this.lineGraphics.containsPoint(point);
  }
  override getStrokeBounds(skipUpdate?: unknown, rect?: Rectangle): Rectangle {
    return this.lineGraphics.getStrokeBounds(skipUpdate, rect);
  }
  highlightBound(event?: unknown): void {
    // While the path is being drawn or edited, its line is left alone.
    if (this.isDone && !this.editing) this.lineGraphics.highlightBound(event);
  }
  reset(): void {
    if (this.isDone && !this.editing) this.lineGraphics.reset();
  }

  // ---- record

  /** Its colours, as all other elements have them. */
  get config() {
    return this.lineGraphics.config;
  }

  override toJSON(container?: SceneNode | null, options?: Record<string, unknown>): ElementRecord {
    // The colours and the fill belong to the line and are put over whatever the base record holds
    // for them.
    const { config, isFill } = this.lineGraphics;
    return Object.assign(super.toJSON(container, options), {
      points: deepCopy(this.points),
      controlPoints: deepCopy(this.controlPoints),
      isFill,
      fillColor: config.fillColor,
      lineColor: config.lineColor,
      width: this.width,
      height: this.height,
    });
  }

  override parseJSON(record: ElementRecord): void {
    if (record.points) this.points = deepCopy(record.points);
    if (record.controlPoints) this.controlPoints = deepCopy(record.controlPoints);
    // The path is drawn before the rest is read, since the size at the end is set against the
    // bounds of the new drawing.
    if (record.points || record.controlPoints || 'isClosePath' in record) this.draw();
    super.parseJSON(record);
    const line: ElementRecord = {};
    // Only fields the record really has are passed on, so a partial record leaves the line's other
    // settings alone.
    for (const key of LINE_FIELDS) if (record[key] !== undefined) line[key] = record[key];
    if (Object.keys(line).length) this.lineGraphics.parseJSON(line);
    if (record.enableFill !== undefined) this.enableFill = record.enableFill;
    const { width, height } = this.getLocalBounds();
    // A side without extent can't be scaled to a width, so a level or upright path skips that
    // side; a recorded size of 0 is skipped, too.
    if (record.width && width) this.width = record.width;
    if (record.height && height) this.height = record.height;
    if (record.scale || record.skew || record.width || record.height) this.transformCommit();
  }

  getSVGShapeAttrs(): { d: string } {
    return {
      d: this.generateCommands()
        .map(({ type, values }) => `${type}${values.join(' ')} `)
        .join(''),
    };
  }

  override getSVGData(options?: SvgDataOptions): SvgNode {
    const node = super.getSVGData(options);
    return { ...node, tag: 'path', attrs: { ...node.attrs, ...this.getSVGShapeAttrs() } };
  }

  getEditModePlugin(): undefined {
    return undefined;
  }
}
