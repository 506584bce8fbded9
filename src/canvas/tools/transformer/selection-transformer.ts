/*
 * Holds the selected elements of a canvas and lets code move, turn, flip and size them as one, on
 * top of the frame that the base class handles. Callers give sizes and positions in viewport
 * units; these are converted to global ones before a matrix or a corner is passed on, so zoom and
 * pan are accounted for here. The aspect lock is derived from the elements and has to be derived
 * again when they change. `resizeElementsToSize` does the same sizing for elements that needn't be
 * selected, and emits nothing.
 */
import { nanoid } from 'nanoid';
import { Matrix, type MatrixLike } from '@/geometry/matrix';
import type { PointLike } from '@/geometry/point';
import { applyWorldMatrixToElements } from '@/geometry/transforms';
import type { BoundsLike, ElementRecord, SceneElement } from '../../contracts';
import { SELECTION_TRANSFORMER_DEFAULTS } from '../../defaults';
import type { ScenePointerEvent } from '../../scene';
import type { CanvasViewport } from '../view/canvas-viewport';
import { isSinglePointer } from './drag';
import { calculateGroupOrientedBounds, calculateScaleRatio } from './measure';
import { Transformer } from './transformer';
import type { TransformerOptions } from './transformer-options';

export interface SelectionTransformerOptions extends TransformerOptions {
  /** The smallest width and height, in viewport units, that a handle drag can leave. */
  elementMinWidth?: number;
  enableDBClick?: boolean;
}

/**
 * In viewport units. A missing side keeps its present length, or follows the other one under an
 * aspect lock.
 */
interface Size {
  width?: number;
  height?: number;
}

/** The selection of one canvas with its frame. */
export class SelectionTransformer extends Transformer {
  enableEmit = true;
  elementMinWidth: number;
  isPointDown = false;
  /**
   * The pointer of the latest accepted press; moves and releases of other pointers are dropped.
   */
  pointerId: number | null | undefined = undefined;
  enableClearSelected = true;
  enableDBClick: boolean;

  constructor(
    readonly viewport: CanvasViewport,
    options: SelectionTransformerOptions = {},
  ) {
    const merged = { ...SELECTION_TRANSFORMER_DEFAULTS, ...options };
    // `viewport` and the fields above get their values only after this call returns, so an
    // override that ran during it would find them unset.
    super(merged);
    this.elementMinWidth = merged.elementMinWidth;
    this.enableDBClick = merged.enableDBClick;
  }

  // ---- what is selected

  get selected(): SceneElement[] {
    return this.group;
  }
  /**
   * The lock is derived before "SELECT" is emitted, so listeners already find the one of the new
   * selection. An empty array deselects and still emits; null or undefined leaves the selection as
   * it is.
   */
  set selected(elements: SceneElement[]) {
    if (elements) {
      this.setSelection(elements);
      this.updateLockRatio();
      this.emit('SELECT');
    }
    this.#showLock();
  }

  get selectedIDs(): string[] {
    return this.group.map(({ id }) => id);
  }
  /**
   * The selection takes the order of the viewport's elements, not that of `ids`. Unknown ids are
   * passed over and duplicates count once.
   */
  set selectedIDs(ids: string[]) {
    const wanted = new Set(ids);
    this.selected = this.viewport.getInteractiveElements().filter(({ id }) => wanted.has(id));
  }

  get unSelected(): SceneElement[] {
    const selected = new Set(this.group);
    const others = [
      ...this.viewport.getInteractiveElements(),
      ...(this.viewport.tempLayer ? this.viewport.getInteractiveElements({ scope: 'tempLayer' }) : []),
    ];
    // An element without `snapAble` is kept; only an explicit false leaves it out.
    return others.filter(element => !selected.has(element) && element.snapAble !== false);
  }

  clear(): void {
    // With nothing selected this returns without a further "SELECT".
    if (this.group.length && this.enableClearSelected) this.selected = [];
  }

  toggleEnableClearSelected(flag: boolean): void {
    this.enableClearSelected = flag;
  }
  toggleEnableDBClick(flag: boolean): void {
    this.enableDBClick = flag;
  }

  /** Destroys the selected elements and every container that this leaves empty. */
  removeSelected(): void {
    for (const element of this.group) this.viewport.removeElement(element);
    this.clear();
  }

  // ---- the aspect lock follows the elements

  changeSelectLockRadio(flag: boolean): void {
    if (!this.group.length) return;
    // The flag has to be stored on the elements too, or the next `updateLockRatio` would bring
    // back their old lock.
    for (const element of this.group) element.lockRatio = flag;
    this.lockAspectRatio = flag;
  }

  updateLockRatio(): void {
    // One locked element locks the whole selection; an empty one is unlocked.
    this.lockAspectRatio = this.group.some(element => element.lockRatio === true);
  }

  #showLock(): void {
    this.onUpdateState({ lockRatio: this.lockAspectRatio });
  }

  update(): void {
    // The elements go first, since the lock is read from them afterwards.
    for (const element of this.group) element.transformUpdate?.();
    this.updateLockRatio();
    this.#showLock();
  }

  commit(payload?: { type?: string }): void {
    for (const element of this.group) element.transformCommit?.(payload?.type);
    this.#showLock();
  }

  override changeMode(mode: string): void {
    super.changeMode(mode);
    this.#showLock();
  }

  override updateOptions(options: SelectionTransformerOptions): void {
    super.updateOptions(options);
    // An option left out keeps its present value instead of going back to the default.
    this.elementMinWidth = options.elementMinWidth ?? this.elementMinWidth;
    this.enableDBClick = options.enableDBClick ?? this.enableDBClick;
  }

  // ---- bounds in viewport units

  override get worldGroupBounds(): BoundsLike {
    // The top-left and bottom-right corners of a turned frame aren't the extremes of what it
    // covers, so the elements are then measured again in an upright box.
    const bounds = this.groupBounds.rotation === 0 ? this.groupBounds : calculateGroupOrientedBounds(this.group, 0);
    const { x: minX, y: minY } = this.viewport.toLocal(bounds.topLeft);
    const { x: maxX, y: maxY } = this.viewport.toLocal(bounds.bottomRight);
    return { minX, minY, maxX, maxY };
  }

  protected override get drawingTransform(): Matrix {
    return this.viewport.worldTransform;
  }
  protected override get leastSize(): number {
    return this.elementMinWidth;
  }

  get worldGroupBoundsCenter(): PointLike {
    const { minX, minY, maxX, maxY } = this.worldGroupBounds;
    return { x: (minX + maxX) / 2, y: (minY + maxY) / 2 };
  }

  /**
   * Position and size are those of the upright box, even when `angle`, in degrees, tells of a
   * turned frame. Each read makes a new id, so two records of the same selection differ.
   */
  get groupJSON(): ElementRecord {
    const { minX, minY, maxX, maxY } = this.worldGroupBounds;
    return {
      x: minX,
      y: minY,
      width: maxX - minX,
      height: maxY - minY,
      id: nanoid(),
      type: 'GROUP',
      angle: (this.groupBounds.rotation * 180) / Math.PI,
      lockRatio: this.lockAspectRatio,
    } as ElementRecord;
  }

  // ---- changes to the whole selection

  /** Global pixels; 0 is no limit. */
  setLimitSize(width: number, height: number): void {
    this.limitSize = { width, height };
  }

  /** The deltas are in viewport units, whatever the elements' parents do to their coordinates. */
  translateSelected({ deltaX = 0, deltaY = 0 }: { deltaX?: number; deltaY?: number }): void {
    // Subtracting two converted points cancels the pan and leaves the zoom: at zoom 2 and pan 50,
    // a delta of 10 gives 70 - 50 = 20 global pixels.
    const from = this.viewport.toGlobal({ x: 0, y: 0 });
    const to = this.viewport.toGlobal({ x: deltaX, y: deltaY });
    this.multiplyTransformDisplays(new Matrix(1, 0, 0, 1, to.x - from.x, to.y - from.y));
    this.emit('transformchange', 'matrix');
  }

  flipSelected({ flipX = false, flipY = false }: { flipX?: boolean; flipY?: boolean }): void {
    // The mirror line runs through the centre: with that at x = 100, a point at 130 goes to 30,
    // then -30, and ends at 70.
    this.updateSelectedTransform(this.#aboutCenter(matrix => matrix.scale(flipX ? -1 : 1, flipY ? -1 : 1)));
  }

  rotateSelected(angle: number): void {
    if (typeof angle !== 'number' || !Number.isFinite(angle)) return;
    const radians = (angle * Math.PI) / 180;
    const turn = this.#aboutCenter(matrix => matrix.rotate(radians));
    // Set before `updateSelectedTransform` emits the change; the frame is measured again only
    // after the elements have turned.
    this.groupBounds.rotation = radians;
    this.updateSelectedTransform(turn);
    this.updateGroupBounds(radians);
  }

  /**
   * Moves the centre to the origin, applies the change there and moves it back, so the centre
   * stays where it is. It's the centre of the upright box around the elements that may be
   * transformed.
   */
  #aboutCenter(change: (matrix: Matrix) => Matrix): Matrix {
    const { x, y } = calculateGroupOrientedBounds(this.filterTransformDisplays(), 0).center;
    return change(new Matrix().translate(-x, -y)).translate(x, y);
  }

  updateSelectedTransform(matrix: MatrixLike): void {
    this.multiplyTransformDisplays(matrix);
    this.emit('transformchange', 'matrix');
  }

  updateGroupSize(width?: number, height?: number, lock = this.lockAspectRatio): void {
    if (!isNumber(width) && !isNumber(height)) return;
    // `targetCorner` measures an upright box, so the frame has to be upright as well before its
    // corner is dragged there.
    if (this.groupBounds.rotation !== 0) this.updateGroupBounds(0);
    this.scaleGroup('bottomRight', targetCorner(this.viewport, this.group, { width, height }, lock));
  }

  updateGroupPosition(x?: number, y?: number): void {
    if (!isNumber(x) && !isNumber(y)) return;
    const corner = calculateGroupOrientedBounds(this.group, 0).topLeft;
    const present = this.viewport.toLocal(corner);
    // A coordinate that isn't given is filled with the present one, so the selection doesn't move
    // along that axis.
    const target = this.viewport.toGlobal({ x: isNumber(x) ? x : present.x, y: isNumber(y) ? y : present.y });
    this.translateGroup({ x: target.x - corner.x, y: target.y - corner.y });
  }

  // ---- only the pointer that pressed the frame moves it

  protected override onPointerDown(event: ScenePointerEvent): void {
    if (!isSinglePointer(event)) return;
    this.pointerId = event.pointerId;
    super.onPointerDown(event);
  }
  protected override onPointerMove(event: ScenePointerEvent): void {
    // A second finger pauses the drag, even for the pointer that began it.
    if (isSinglePointer(event) && event.pointerId === this.pointerId) super.onPointerMove(event);
  }
  protected override onPointerUp(event: ScenePointerEvent): void {
    // The number of fingers isn't checked here: the release of the pressing pointer must get
    // through while another finger is still down.
    if (event.pointerId === this.pointerId) super.onPointerUp(event);
  }
}

/**
 * Zero passes, NaN and the infinities don't.
 */
const isNumber = (value: unknown): value is number => typeof value === 'number' && Number.isFinite(value);

/** Where the bottom-right corner goes when the elements get a size; on the screen. */
function targetCorner(viewport: CanvasViewport, elements: SceneElement[], size: Size, lock: boolean): PointLike {
  const bounds = calculateGroupOrientedBounds(elements, 0);
  const min = viewport.toLocal(bounds.topLeft);
  const max = viewport.toLocal(bounds.bottomRight);
  const oldWidth = max.x - min.x;
  const oldHeight = max.y - min.y;
  let width = isNumber(size.width) ? size.width : oldWidth;
  let height = isNumber(size.height) ? size.height : oldHeight;
  if (lock) {
    const ratio = oldHeight / oldWidth;
    // Width wins when both are given. Locked, a box of 100 by 50 asked for a width of 200 gets a
    // height of 100, so its corner moves by (100, 50). A width of 0 is passed over in favour of
    // the height.
    if (size.width) height = width * ratio;
    else if (size.height) width = height / ratio;
  }
  return viewport.toGlobal({ x: max.x + width - oldWidth, y: max.y + height - oldHeight });
}

/** Sizes elements as one unit about the top-left corner of their box. The caller reports the change. */
export function resizeElementsToSize(
  viewport: CanvasViewport,
  elements: SceneElement[],
  { width, height, lockAspectRatio }: Size & { lockAspectRatio?: boolean },
): void {
  const bounds = calculateGroupOrientedBounds(elements, 0);
  if (!isNumber(width) && !isNumber(height)) return;
  // Both sides are divisors in `calculateScaleRatio`, so a flat or empty box is left as it is.
  if (!(bounds.innerBounds.width > 0) || !(bounds.innerBounds.height > 0)) return;
  const lock = lockAspectRatio ?? elements.some(element => element.lockRatio === true);
  const corner = targetCorner(viewport, elements, { width, height }, lock);
  // The corner acts as a dragged handle: from a width of 100 to 250 it moves by 150, and 1 + 150 /
  // 100 gives 2.5. Zoom scales both lengths and so cancels out.
  let { sx, sy } = calculateScaleRatio(corner, bounds.bottomRight, { bounds, lockAspectRatio: lock });
  // A size of zero leaves its direction alone.
  if (isNumber(width) && Math.abs(width) < 1e-12) sx = 1;
  if (isNumber(height) && Math.abs(height) < 1e-12) sy = 1;
  const { x, y } = bounds.topLeft;
  // A factor of 0 would flatten the elements for good, as no later scaling could restore them;
  // it's replaced by 1.
  applyWorldMatrixToElements(
    elements,
    new Matrix()
      .translate(-x, -y)
      .scale(sx || 1, sy || 1)
      .translate(x, y),
  );
}
