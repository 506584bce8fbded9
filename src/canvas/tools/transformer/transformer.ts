import { Matrix, type MatrixLike } from '@/geometry/matrix';
import type { PointLike } from '@/geometry/point';
import { applyWorldMatrixToElements } from '@/geometry/transforms';
import type { BoundsLike, SceneElement } from '../../contracts';
import { isRightButton, type ScenePointerEvent } from '../../scene';
import { isFarFrom, MoveFollower } from './drag';
import { HANDLE_CURSORS, HANDLE_DIRECTIONS, HANDLE_NAMES, type BoxHandleName, type HandleName } from './handle-table';
import { holdElements, type GestureSnapshot } from './gesture-snapshot';
import { OrientedBounds } from './oriented-bounds';
import { resizing } from './resizing';
import { rotating, turnTowards } from './rotating';
import { skewing, skewTowards, type SkewHandle } from './skewing';
import { TransformerFrame } from './transformer-frame';
import { TransformerHandle } from './transformer-handle';
import type { TransformerOptions } from './transformer-options';
import { keepInArea, translating } from './translating';

export type TransformType = 'none' | 'translate' | 'scale' | 'rotate' | 'skew';

/** Of the frame's own cursors, by the zone that the pointer is over. */
const CURSOR_KEYS: Record<string, string> = {
  none: 'translate',
  topCenter: 'boxScaleTop',
  middleLeft: 'boxScaleLeft',
  middleRight: 'boxScaleRight',
  bottomCenter: 'boxScaleBottom',
};

interface Press {
  /** In the drawing's units, so that it stays there when the view moves. */
  at: PointLike;
  /** The part of the frame that was pressed, if it is one that scales or turns. */
  zone: string | null;
}

/** What the pointer does until it is let go. */
interface Gesture {
  from: GestureSnapshot;
  /** Where the elements were, if there is an area that they may not leave. */
  box?: BoundsLike;
  bringBack(): void;
}

/**
 * What the hand does with the frame: drags on it and its handles move, scale, turn and skew the selected elements. It
 * measures and transforms in screen coordinates; each element takes the result over as its own position, scale, skew and
 * rotation. Emits "transformchange" after every step and "transformcommit" at the end of a drag.
 */
export class Transformer extends TransformerFrame {
  #transformType: TransformType = 'none';
  #press: Press | null = null;
  /** A press of the right button belongs to a menu. */
  #isMenuPress = false;
  #gesture: Gesture | null = null;
  /** By how much the area that the elements may not leave has held them back from the pointer; on the screen. */
  #moveDelta = { x: 0, y: 0 };
  #shiftKey = false;
  #isTranslateChange = false;
  #appliedMatrix = new Matrix();
  #follower = new MoveFollower(event => this.onPointerMove(event));
  #options: TransformerOptions;

  constructor(options: TransformerOptions = {}) {
    super(options);
    this.#options = options;
    this.#addHandles(options.handleConstructor ?? TransformerHandle);
    // A gesture reaches only the innermost node that was hit, whichever part of the frame that is.
    const boxHandles = HANDLE_NAMES.map(name => this.handles[name]);
    for (const part of [this.wireframe, ...this.wireframe.boxScalingHandles, ...boxHandles])
      part.on('DOUBLE_CLICK', (...gesture) => this.emit('DOUBLE_CLICK', ...gesture));

    this.on('pointerdown', (event: ScenePointerEvent) => this.onPointerDown(event));
    const onUp = (event: ScenePointerEvent) => this.onPointerUp(event);
    this.on('pointerup', onUp).on('pointerupoutside', onUp).on('pointercancel', onUp);
    this.updateGroupBounds();
  }

  #addHandles(Handle: typeof TransformerHandle): void {
    const add = (name: HandleName, step: (point: PointLike, event: ScenePointerEvent) => void, visible: boolean) => {
      const onStep = (point: PointLike, event: ScenePointerEvent) => {
        this.#shiftKey = event.shiftKey;
        step(point, event);
      };
      const commit = () => {
        this.#forget();
        this.commitGroup();
      };
      const handle = new Handle(this, name, this.handleStyle, onStep, commit, HANDLE_CURSORS[name]);
      handle.visible = visible;
      this.handles[name] = this.addChild(handle);
      return handle;
    };
    const rotator = add(
      'rotator',
      point => this.rotateGroup('rotator', point, this.#begin('rotator')),
      this.rotateEnabled,
    );
    rotator.name = 'rotator';
    for (const name of HANDLE_NAMES) {
      const handle: TransformerHandle = add(
        name,
        point => this.scaleGroup(handle.handle as BoxHandleName, point, this.#begin(handle.handle)),
        this.scaleEnabled,
      );
      if (name === 'middleCenter') handle.interactive = handle.interactiveChildren = false;
    }
    for (const name of ['skewHorizontal', 'skewVertical'] as const)
      add(name, point => this.skewGroup(name, point, this.#begin(name)), this.skewEnabled);
  }

  get transformType(): TransformType {
    return this.#transformType;
  }
  get isTranslateChange(): boolean {
    return this.#isTranslateChange;
  }

  // ---- pointer

  protected onPointerDown(event: ScenePointerEvent): void {
    this.#isMenuPress = isRightButton(event);
    if (this.#isMenuPress) return;
    this.#press = { at: this.#toDrawing(event.global), zone: this.#zoneAt(event.global) };
    this.#isTranslateChange = false;
    this.#options.onPointerDown?.(event.originalEvent);
    this.#follower.follow(this.stage ?? this);
    this.updateGroupBounds();
    event.stopPropagation();
  }

  /** A press that moves the elements, also where a handle lies. */
  grasp(event: ScenePointerEvent): void {
    this.emit('pointerdown', event);
    if (this.#press) this.#press.zone = null;
  }

  protected onPointerMove(event: ScenePointerEvent): void {
    if (this.#isMenuPress) return;
    const press = this.#press;
    try {
      if (press && (this.#gesture || isFarFrom(this.#toScreen(press.at), event.global)))
        this.#drag(press, event.global);
      else this.cursor = this.#cursorOf(this.#zoneAt(event.global));
    } catch (error) {
      // One failed step must not leave the frame stuck to the pointer.
      console.error('=> transformer move', error);
    }
    event.stopPropagation();
    event.moveDelta = this.#moveDelta;
    this.emit('pointerMoved', event);
  }

  #zoneAt(point: PointLike): string | null {
    return this.wireframe.hitHandleType(this.groupBounds, this.projectionTransform, point);
  }

  #drag({ zone, at }: Press, pointer: PointLike): void {
    if (zone?.startsWith('boxRotate')) this.rotateGroup(zone, pointer, this.#begin(zone));
    else if (zone && zone in HANDLE_DIRECTIONS) this.scaleGroup(zone as BoxHandleName, pointer, this.#begin(zone));
    else if (this.translateEnabled) this.#move(at, pointer);
  }

  #move(grip: PointLike, pointer: PointLike): void {
    const { from, box } = (this.#gesture ??= this.#newGesture(this.#snapshotHeldAt(grip)));
    this.#isTranslateChange = true;
    const to = this.#toDrawing(pointer);
    const way = { x: to.x - from.grip.x, y: to.y - from.grip.y };
    const allowed = box && this.movableArea ? keepInArea(way, box, this.movableArea) : way;
    const { a: zoom } = this.drawingTransform;
    this.#moveDelta = { x: (allowed.x - way.x) * zoom, y: (allowed.y - way.y) * zoom };
    this.#transformType = 'translate';
    this.#apply(from, translating(allowed));
  }

  // ---- from the screen to the drawing and back

  /** From the drawing's units to the screen: scaled and moved, never turned. */
  protected get drawingTransform(): Matrix {
    return new Matrix();
  }
  #toDrawing(point: PointLike): PointLike {
    return this.drawingTransform.applyInverse(point);
  }
  #toScreen(point: PointLike): PointLike {
    return this.drawingTransform.apply(point);
  }

  // ---- gestures

  /** The frame as it is now, held at a handle. */
  #snapshot(handle: string): GestureSnapshot {
    return this.#snapshotHeldAt(this.#toDrawing(this.toGlobal(this.handleAnchors[handle])));
  }

  #snapshotHeldAt(grip: PointLike): GestureSnapshot {
    const { groupBounds, drawingTransform } = this;
    const bounds = new OrientedBounds();
    const { width, height } = groupBounds.innerBounds;
    const { x, y } = this.#toDrawing(groupBounds.center);
    const size = { width: width / drawingTransform.a, height: height / drawingTransform.a };
    bounds.innerBounds.copyFrom({ x: x - size.width / 2, y: y - size.height / 2, ...size });
    bounds.rotation = groupBounds.rotation;
    return { bounds, grip, skewX: this.skewX, skewY: this.skewY, applied: new Matrix() };
  }

  #newGesture(from: GestureSnapshot): Gesture {
    const bringBack = holdElements(this.filterTransformDisplays());
    return { from, bringBack, box: this.movableArea ? this.worldGroupBounds : undefined };
  }

  /** What the gesture of a handle began with: with this step, or with an earlier one. */
  #begin(handle: string): GestureSnapshot {
    this.#gesture ??= this.#newGesture(this.#snapshot(handle));
    return this.#gesture.from;
  }

  /** Brings the elements from where the last step left them to where this one wants them. */
  #apply(from: GestureSnapshot, matrix: Matrix): void {
    const { drawingTransform } = this;
    const step = Matrix.product(matrix, from.applied.clone().invert());
    from.applied = matrix;
    const { tx, ty } = Matrix.product(drawingTransform, step).append(drawingTransform.clone().invert());
    this.prependTransform({ ...step, tx, ty });
  }

  /** Undoes what the pointer is doing, as if it had never begun. False when it isn't doing anything. */
  cancelDrag(): boolean {
    if (!this.#gesture) return false;
    const { from, bringBack } = this.#gesture;
    const { bounds, skewX, skewY } = from;
    this.#forget();
    this.skewX = skewX;
    this.skewY = skewY;
    for (const handle of Object.values(this.handles)) handle.release();
    bringBack();
    this.updateGroupBounds(bounds.rotation);
    this.emit('transformchange', 'matrix');
    return true;
  }

  #forget(): void {
    this.#press = this.#gesture = null;
    this.#moveDelta = { x: 0, y: 0 };
    this.#isTranslateChange = false;
    this.#follower.stop();
  }

  protected onPointerUp(event: ScenePointerEvent): void {
    if (this.#isMenuPress) {
      this.#isMenuPress = false;
      this.updateGroupBounds();
      return;
    }
    this.#options.onPointerUp?.(event.originalEvent);
    if (!this.#press) return;
    this.#endMove();
    event.stopPropagation();
  }

  #endMove(): void {
    // A drag of locked elements moves nothing: it is no step.
    const isStep = !!this.#gesture && this.filterTransformDisplays().length > 0;
    const isTranslateChange = this.#isTranslateChange;
    this.#forget();
    this.#isTranslateChange = isTranslateChange;
    if (isStep) this.commitGroup();
  }

  /** Ends what the pointer does to the frame, where it is. */
  endDrag(): void {
    if (this.#press) this.#endMove();
    for (const handle of Object.values(this.handles)) handle.reset();
    this.emit('dragend');
  }

  #cursorOf(zone: string | null): string {
    const key = zone?.startsWith('boxRotate') ? 'boxRotate' : CURSOR_KEYS[zone ?? 'none'];
    return this.cursors[key] ?? this.cursors.default;
  }

  // ---- transforms

  translateGroup(delta: PointLike): void {
    this.#transformType = 'translate';
    this.prependTransform(translating(delta));
  }

  /** The smallest side that a handle can leave, in the drawing's units. */
  protected get leastSize(): number {
    return 1;
  }

  scaleGroup(handle: BoxHandleName, pointer: PointLike, from = this.#snapshot(handle)): void {
    this.#transformType = 'scale';
    const { lockAspectRatio, centeredScaling, leastSize, limitSize } = this;
    const { a: zoom } = this.drawingTransform;
    const most = { width: limitSize.width / zoom, height: limitSize.height / zoom };
    const options = { handle, lockAspectRatio, centered: centeredScaling, least: leastSize, most };
    this.#apply(from, resizing(from, this.#toDrawing(pointer), options));
  }

  rotateGroup(handle: string, pointer: PointLike, from = this.#snapshot(handle)): void {
    this.#transformType = 'rotate';
    const angle = turnTowards(from, this.#toDrawing(pointer), {
      snaps: this.rotationSnaps,
      tolerance: this.rotationSnapTolerance,
      inSteps: this.#shiftKey,
    });
    this.#apply(from, rotating(from, angle));
    this.skewX = from.skewX + angle;
    this.skewY = from.skewY + angle;
  }

  skewGroup(handle: SkewHandle, pointer: PointLike, from = this.#snapshot(handle)): void {
    this.#transformType = 'skew';
    const snapping = { snaps: this.skewSnaps, tolerance: this.skewSnapTolerance };
    const angle = skewTowards(from, handle, this.#toDrawing(pointer), snapping);
    this.#apply(from, skewing(from, handle, angle));
    if (handle === 'skewHorizontal') this.skewX = angle;
    else this.skewY = angle;
    this.updateGroupBounds(from.bounds.rotation - (this.skewY - from.skewY));
  }

  /** Applies a matrix in screen coordinates to the selection and tells about it. */
  prependTransform(matrix: MatrixLike): void {
    this.multiplyTransformDisplays(matrix);
    if (this.handleMode === 'lock') return;
    if (this.#transformType === 'rotate') {
      const { groupBounds } = this;
      groupBounds.rotation = (groupBounds.rotation + Math.atan2(matrix.b, matrix.a)) % (Math.PI * 2);
      this.draw(false);
    } else if (this.#transformType === 'translate' && this.group.every(element => this.checkEnableTransform(element))) {
      this.moveGroupBounds(matrix);
    } else if (this.#transformType !== 'skew') this.updateGroupBoundsNoDrawWireframe();
    this.emit('transformchange', 'matrix', this.#appliedMatrix.copyFrom(matrix), { fromTransformer: true });
  }

  multiplyTransformDisplays(matrix: MatrixLike): void {
    applyWorldMatrixToElements(this.filterTransformDisplays(), matrix);
  }

  /** A selected group decides for its members. */
  checkEnableTransform(element: SceneElement): boolean {
    const { groupTag } = element;
    if (groupTag.startsWith('g-') && this.selectedGroupTags.includes(groupTag))
      return this.groupMap[groupTag]?.enableTransform ?? element.enableTransform;
    return element.enableTransform;
  }

  withoutLocked(elements: readonly SceneElement[]): SceneElement[] {
    return elements.filter(element => this.checkEnableTransform(element));
  }

  filterTransformDisplays(): SceneElement[] {
    return this.withoutLocked(this.group);
  }

  commitGroup(payload?: { type?: string }): void {
    const type = payload?.type ?? this.#transformType;
    this.#transformType = 'none';
    if (this.transientGroupTilt) {
      this.updateGroupBounds(0);
      this.emit('transformchange', 'matrix');
    }
    this.emit('transformcommit', { type });
    this.updateGroupBounds();
  }

  override destroy(options?: unknown): void {
    this.#follower.stop();
    super.destroy(options);
  }
}
