/*
 * Draws a gradient line with draggable handles over one or more elements and writes changes of its
 * colours into the caller's stop array. A dragged handle reports to the editor, which either moves
 * the line and places the colour handles again, or changes one ratio. The line is held in global
 * coordinates and becomes local to an element only when its geometry is built or its place is
 * recorded. The first attached element alone decides where the line is laid. To let the line
 * follow that element, quit has to run before updateEndPoints.
 */
import { colord } from 'colord';
import { Matrix } from '@/geometry/matrix';
import type { PointLike } from '@/geometry/point';
import type { Rectangle } from '@/geometry/rectangle';
import type { GradientLineStop, SceneElement } from '../contracts';
import { GRADIENT_ENDPOINT_TYPE, GradientType } from '../enums';
import { QGraphic } from '../model/graphic';
import type { ScenePointerEvent } from '../scene';
import { angleBetween, pairDistance, projectionParameter, rotateAbout, type Pair } from './shared';
import type { CanvasViewport } from './view/canvas-viewport';

/** The colour scale is turned in these steps, in radians. */
const GRADIENT_TURN_STEP = Math.PI / 4;

const STOP_RADIUS = 10;
const ENDPOINT_RADIUS = 5;
const RELEASES = ['pointerup', 'pointerupoutside', 'pointercancel'] as const;

const pairOf = ({ x, y }: PointLike): Pair => [x, y];
const pointOf = ([x, y]: Pair): PointLike => ({ x, y });

function toColorNumber(color: string | number | null | undefined): number {
  if (typeof color === 'number') return color;
  // Alpha is forced to 1 because toHex adds two digits for a translucent colour, which would spoil
  // the number. '#ff0000' becomes 'ff0000' and then 0xff0000. A missing colour gives 0, which is
  // black.
  return color ? Number.parseInt(colord(color).alpha(1).toHex().slice(1), 16) : 0;
}

/** A round handle that follows the pointer while it is pressed. */
abstract class GradientHandle extends QGraphic {
  center: Pair = [0, 0];
  selected = false;

  constructor(protected readonly editor: GradientEditor) {
    super();
    this.cursor = 'pointer';
    this.on('pointerdown', (event: ScenePointerEvent) => {
      this.selected = true;
      this.press(event);
      // Keeps the press from listeners further up the tree, so that grabbing a handle does not
      // also act on what contains it.
      event.stopPropagation();
    });
    this.on('pointermove', (event: ScenePointerEvent) => {
      if (this.selected) this.drag(event);
    });
    // A cancelled pointer, or one let go elsewhere, must end the drag as well, or later moves
    // would still pull the handle.
    for (const release of RELEASES) this.on(release, () => (this.selected = false));
  }

  protected press(_event: ScenePointerEvent): void {}
  protected abstract drag(event: ScenePointerEvent): void;

  protected drawAt(center: Pair, radius: number, color: number): void {
    this.center = center;
    // The circle is drawn around the handle's own origin and then moved by its position. Without
    // the clear, each update would add another circle to the old ones.
    this.clear().lineStyle({ width: 1, color: 0, native: true }).beginFill(color).drawCircle(0, 0, radius).endFill();
    this.position.set(...center);
  }
}

/** One colour of the gradient, on its place along the line. */
class GradientStopHandle extends GradientHandle {
  color: number;

  constructor(
    editor: GradientEditor,
    color: GradientLineStop['color'],
    public ratio: number,
  ) {
    super(editor);
    // Placing the handle draws it with this colour and asks the editor for the line, so the colour
    // must be set first and the editor must already know both ends.
    this.color = toColorNumber(color);
    this.place();
  }

  place(): void {
    this.drawAt(this.editor.getPositionByRatio(this.ratio), STOP_RADIUS, this.color);
  }
  updateRatio(ratio: number): void {
    this.ratio = ratio;
    this.place();
  }
  updateColor(color: number): void {
    this.color = color;
    this.place();
  }

  protected drag(event: ScenePointerEvent): void {
    // The index is looked up for each move, since adding or removing colours shifts it. Going
    // through the editor changes the stop array along with the handle.
    this.editor.updateColorScaleRatio(
      this.editor.getColorScaleIndex(this),
      this.editor.getProjectionPositionRatio(event),
    );
  }
}

/** An end of the line, or the end of a radial gradient's second radius. */
class GradientEndpointHandle extends GradientHandle {
  #grip: Pair = [0, 0];

  constructor(
    editor: GradientEditor,
    readonly endpointType: GRADIENT_ENDPOINT_TYPE,
    center: Pair,
  ) {
    super(editor);
    this.update(center);
  }

  update(center: Pair): void {
    this.drawAt(center, ENDPOINT_RADIUS, 0xffffff);
  }

  protected override press({ global }: ScenePointerEvent): void {
    // Offset from the pointer to the centre, so that the handle does not jump when it is grabbed
    // off centre. With the centre at (250, 70) and a press at (253, 71) it is (-3, -1), and a move
    // to (300, 100) puts the centre at (297, 99).
    this.#grip = [this.center[0] - global.x, this.center[1] - global.y];
  }
  protected drag({ global }: ScenePointerEvent): void {
    this.update([global.x + this.#grip[0], global.y + this.#grip[1]]);
    this.editor.updateByEndpoint(this);
  }
}

interface RecordedPlace {
  bounds: Rectangle;
  begin: PointLike;
  end: PointLike;
  ry?: PointLike;
}

/**
 * The line of a gradient on the canvas, with a handle at each end and one for each colour. It draws in screen
 * coordinates: mount it where nothing is transformed.
 */
export class GradientEditor extends QGraphic {
  gradientType: GradientType = GradientType.LINEAR;
  readonly colorScales: GradientStopHandle[] = [];
  beginPoint: GradientEndpointHandle;
  endPoint: GradientEndpointHandle;
  radialRyEndpoint: GradientEndpointHandle | undefined = undefined;
  globalBeginPos: Pair = [0, 0];
  globalEndPos: Pair = [0, 0];
  /**
   * Where the second radius begins its life. Once its handle exists, the handle's center holds the
   * current place, and dragging or turning does not write back here.
   */
  globalRyPos: Pair = [0, 0];
  preRotation = 0;
  /**
   * Undefined until quit has run, and until then updateEndPoints does nothing.
   */
  #recorded: RecordedPlace | undefined;

  constructor(
    readonly attachedDisplayArr: SceneElement[],
    readonly configArr: GradientLineStop[],
    readonly isStroke: boolean,
    readonly viewport: CanvasViewport,
  ) {
    super();
    for (const element of attachedDisplayArr) element.scaleLine = this;
    // Must come before the handles are made, since they take their places from these positions.
    this.#resetEndpoints();
    this.beginPoint = this.addChild(
      new GradientEndpointHandle(this, GRADIENT_ENDPOINT_TYPE.Begin, this.globalBeginPos),
    );
    this.endPoint = this.addChild(new GradientEndpointHandle(this, GRADIENT_ENDPOINT_TYPE.End, this.globalEndPos));
    // With a single stop the second entry is undefined, so the same stop does not get a handle at
    // both ends.
    const ends = [configArr[0], configArr.length > 1 ? configArr[configArr.length - 1] : undefined];
    ends.forEach((stop, ratio) => {
      if (stop) this.colorScales.push(this.addChild(new GradientStopHandle(this, stop.color, ratio)));
    });
    this.#redraw();
  }

  get attachedDisplay(): SceneElement {
    return this.attachedDisplayArr[0];
  }

  replaceAttachedDisplay(next: SceneElement, previous: SceneElement): void {
    // Replaces in place to keep the order, because the first entry is the one the line is measured
    // on. An element that is not in the list is ignored.
    const index = this.attachedDisplayArr.indexOf(previous);
    if (index >= 0) this.attachedDisplayArr[index] = next;
  }

  // ---- the line

  #resetEndpoints(): void {
    const { x, y, width, height } = this.attachedDisplay.getLocalBounds();
    const toGlobal = (px: number, py: number) => pairOf(this.attachedDisplay.toGlobal({ x: px, y: py }));
    // A linear gradient runs from the middle of the left side to the middle of the right, a radial
    // one starts at the centre. For a local box of 200 by 100 at the origin that is (0, 50) or
    // (100, 50), both ending at (200, 50).
    const beginX = this.gradientType === GradientType.LINEAR ? x : x + width / 2;
    this.globalBeginPos = toGlobal(beginX, y + height / 2);
    this.globalEndPos = toGlobal(x + width, y + height / 2);
    this.globalRyPos = toGlobal(beginX, y + height);
  }

  #redraw(): void {
    this.clear()
      .lineStyle({ width: 1, color: 0, native: true })
      .moveTo(...this.globalBeginPos)
      .lineTo(...this.globalEndPos)
      .finishPath();
    // Colour handles keep only a ratio, so they have to be placed again whenever an end of the
    // line moves.
    for (const stop of this.colorScales) stop.place();
  }

  #moveEndpoints(): void {
    this.beginPoint.update(this.globalBeginPos);
    this.endPoint.update(this.globalEndPos);
    this.#redraw();
  }

  updateByEndpoint({ endpointType, center }: GradientEndpointHandle): void {
    // The dragged handle has already moved itself, so only the line takes over its centre. The
    // second radius has no branch, as its place is read from its handle.
    if (endpointType === GRADIENT_ENDPOINT_TYPE.Begin) this.globalBeginPos = center;
    else if (endpointType === GRADIENT_ENDPOINT_TYPE.End) this.globalEndPos = center;
    this.#redraw();
  }

  getDistanceInfo(): Pair {
    const { globalBeginPos: begin, globalEndPos: end } = this;
    return [end[0] - begin[0], end[1] - begin[1]];
  }
  getPositionByRatio(ratio: number): Pair {
    const [dx, dy] = this.getDistanceInfo();
    return [this.globalBeginPos[0] + ratio * dx, this.globalBeginPos[1] + ratio * dy];
  }
  getProjectionPositionRatio({ global }: ScenePointerEvent): number {
    return projectionParameter(pairOf(global), this.globalBeginPos, this.globalEndPos);
  }

  /** By an eighth of a turn, clockwise. */
  rotateColorScale(): void {
    const isLinear = this.gradientType === GradientType.LINEAR;
    // Fixed before either end is turned, since the midpoint would shift once the first end had
    // moved. A radial gradient turns about its centre, so its begin point stays where it is.
    const centre = isLinear ? this.getPositionByRatio(0.5) : this.globalBeginPos;
    const turn = (point: Pair) => rotateAbout(centre, point, GRADIENT_TURN_STEP);
    this.globalBeginPos = turn(this.globalBeginPos);
    this.globalEndPos = turn(this.globalEndPos);
    this.radialRyEndpoint?.update(turn(this.radialRyEndpoint.center));
    this.#moveEndpoints();
  }

  updateGradientType(type: GradientType): void {
    // The type has to be set first, because laying the line anew depends on it. Any earlier
    // dragging or turning of the line is lost here.
    this.gradientType = type;
    this.#resetEndpoints();
    // Also runs when the type stays radial, so that there are never two handles for the second
    // radius.
    this.removeRadialRyEndpoint();
    if (type === GradientType.RADIAL) this.addRadialRyEndpoint();
    this.#moveEndpoints();
  }
  addRadialRyEndpoint(): void {
    this.radialRyEndpoint = this.addChild(
      new GradientEndpointHandle(this, GRADIENT_ENDPOINT_TYPE.Ry, this.globalRyPos),
    );
  }
  removeRadialRyEndpoint(): void {
    this.radialRyEndpoint?.destroy();
    this.radialRyEndpoint = undefined;
  }

  // ---- its colours

  getColorScaleIndex(stop: GradientStopHandle): number {
    return this.colorScales.indexOf(stop);
  }
  updateColorScaleRatio(index: number, ratio: number): void {
    // Both ends are allowed. Written as a negation so that NaN, which fails every comparison, is
    // turned away too.
    if (!(ratio >= 0 && ratio <= 1)) return;
    this.colorScales[index].updateRatio(ratio);
    this.configArr[index].ratio = ratio;
  }
  updateColorScaleColor(index: number, color: GradientLineStop['color'], alpha: number): void {
    // The handle shows the colour opaque. Alpha goes into the stop array only, and the colour is
    // kept there in the form it was given.
    this.colorScales[index].updateColor(toColorNumber(color));
    Object.assign(this.configArr[index], { color, alpha });
  }
  addColorScale(index: number, color: GradientLineStop['color'], ratio: number, alpha: number): void {
    // Handle and stop go in at the same index, as later changes address both arrays by it. The
    // index is the caller's choice and nothing is sorted by ratio.
    this.colorScales.splice(index, 0, this.addChild(new GradientStopHandle(this, color, ratio)));
    this.configArr.splice(index, 0, { color, ratio, alpha });
  }
  removeColorScale(index: number): void {
    for (const stop of this.colorScales.splice(index, 1)) stop.destroy();
    this.configArr.splice(index, 1);
  }
  reverseColorScale(): void {
    // Only the ratios are mirrored, the order of both arrays stays. Stops that ran upwards
    // therefore run downwards afterwards.
    for (const stop of this.colorScales) stop.updateRatio(1 - stop.ratio);
    for (const stop of this.configArr) stop.ratio = 1 - stop.ratio;
  }

  // ---- with the element

  /** Remembers where the line lies on the element, so that it can follow. */
  quit(): void {
    const toLocal = (point: Pair) => this.attachedDisplay.toLocal(pointOf(point));
    // Points are kept in the element's own coordinates together with its box, so that both a move
    // and a change of size can be worked out later.
    this.#recorded = {
      bounds: this.attachedDisplay.getLocalBounds(),
      begin: toLocal(this.globalBeginPos),
      end: toLocal(this.globalEndPos),
      ry: this.radialRyEndpoint && toLocal(this.radialRyEndpoint.center),
    };
    this.preRotation = 0;
  }

  /** Radians. */
  updateEndPoints(rotation: number): void {
    if (!this.#recorded) return;
    const { bounds: old, begin, end, ry } = this.#recorded;
    const { x, y, width, height } = this.attachedDisplay.getLocalBounds();
    // A box without width or height would divide by zero, so the point then falls on the left or
    // top edge.
    const share = (distance: number, size: number) => (size ? distance / size : 0);
    const follow = (point: PointLike): Pair => {
      // Keeps the point at the same share of the box. A point 50 into a width of 200 has the share
      // 0.25 and lands 100 into a width of 400.
      const place: Pair = [
        x + width * share(point.x - old.x, old.width),
        y + height * share(point.y - old.y, old.height),
      ];
      const turned = rotateAbout([x + width / 2, y + height / 2], place, rotation - this.preRotation);
      return pairOf(this.attachedDisplay.toGlobal(pointOf(turned)));
    };
    this.globalBeginPos = follow(begin);
    this.globalEndPos = follow(end);
    if (ry) this.radialRyEndpoint?.update(follow(ry));
    this.#moveEndpoints();
    this.preRotation = rotation;
  }

  /** The gradient's geometry in an element's coordinates. */
  constructGradientData(element: SceneElement) {
    // Uses the element passed in, not the first attached one, so one line on the canvas gives each
    // element its own local geometry.
    const toLocal = (point: Pair) => element.toLocal(pointOf(point));
    const begin = toLocal(this.globalBeginPos);
    const end = toLocal(this.globalEndPos);
    if (this.gradientType === GradientType.LINEAR) return { x1: begin.x, y1: begin.y, x2: end.x, y2: end.y };
    const ry = toLocal(this.radialRyEndpoint?.center ?? this.globalRyPos);
    // The circle below has the radius 0.5, so it must be scaled by twice the wanted radius. A
    // radius of 100 needs a scale of 200.
    const dx = 2 * pairDistance(pairOf(begin), pairOf(end));
    const dy = 2 * pairDistance(pairOf(begin), pairOf(ry));
    // The translations before and after the rotation make it turn about the middle of the scaled
    // circle instead of the corner of its box.
    const { a, b, c, d, tx, ty } = new Matrix()
      .scale(dx, dy)
      .translate(-dx / 2, -dy / 2)
      .rotate(angleBetween([1, 0], [end.x - begin.x, end.y - begin.y]))
      .translate(dx / 2, dy / 2);
    return { cx: 0.5, cy: 0.5, r: 0.5, matrix: [a, b, c, d, tx, ty] };
  }
}
