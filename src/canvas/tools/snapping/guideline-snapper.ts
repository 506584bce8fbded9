/*
 * Follows a drag and snaps the dragged items to the places of others. A press stores where the box
 * lies relative to the pointer; each followed move first takes back an earlier pull by that
 * offset, then, if snapping is enabled, compares the box with the targets and pulls it or draws
 * guides. Targets are measured at the first comparison and kept until the lists change, or the
 * pointer is pressed or released. Within one move a step object carries the measured box along for
 * reuse. Subclasses decide which points of a box count.
 */
import EventEmitter from 'eventemitter3';
import { Matrix } from '@/geometry/matrix';
import type { PointLike } from '@/geometry/point';
import { Rectangle, type RectangleLike } from '@/geometry/rectangle';
import { applyWorldMatrixToElements } from '@/geometry/transforms';
import type { CanvasPlugin, GroupMap, ToolCanvas } from '../../contracts';
import { GUIDE_SNAPPER_DEFAULTS } from '../../defaults';
import { BUILD_IN_PLUGIN_EVENT, MODE_EVENT } from '../../enums';
import type { ScenePointerEvent } from '../../scene';
import { type GuidelineKind, GuidelineTrigger, GuideLineDirection } from '../settings';
import type { SelectionTransformer } from '../transformer/selection-transformer';
import type { CanvasViewport } from '../view/canvas-viewport';
import { DrawnGuides } from './drawn-guides';
import { createGuideLineCoordinate, handleCoordinate, type Coincidence } from './guide-lines';
import { SnapIndex } from './snap-index';
import { calcDisplayBounds, workAreaOf, type SnapItem, type SnapTarget } from './snap-targets';

export type SnapperOptions = typeof GUIDE_SNAPPER_DEFAULTS;
export type SnapperPlugin = CanvasPlugin & { transformer?: SelectionTransformer; canvas?: ToolCanvas };

interface SnapTargets {
  boxes: Rectangle[];
  x: SnapIndex;
  y: SnapIndex;
}

/** What is known while one move of the pointer is followed. */
interface Step {
  /** Around what moves, which may be thousands: it is measured once, and then moves along. */
  box: Rectangle | null;
  /** Not all of the selection has moved: its frame has to be measured again. */
  isFrameStale: boolean;
}

/** Screen pixels, on a display with two device pixels for each. */
const REACH = 8;
const NO_POINTS = [0, 0, 0];

const deviceRatio = () => (globalThis as { devicePixelRatio?: number }).devicePixelRatio || 1;

/**
 * Draws guides where the moving items lie level with others, and pulls them onto such a place when they come near. The
 * pull is undone with the next move, so the items stay with the pointer however many guides they cross.
 */
export abstract class GuidelineSnapper extends EventEmitter {
  abstract readonly name: GuidelineKind;
  /**
   * Left undefined, it acts as neither hovering nor pressing: moves are followed without a press,
   * and the stored click is used.
   */
  triggerModel: GuidelineTrigger | undefined = undefined;
  plugin: SnapperPlugin | undefined;
  context: CanvasViewport | undefined = undefined;
  pointerdown = false;
  container = new DrawnGuides('GUIDELINE');
  /**
   * In the viewport's units: points closer than this count as coinciding, so rounding doesn't hide
   * a guide.
   */
  accuracy = 0.001;
  /** From the pointer to the top-left corner of the moving box. */
  dValue = { x: 0, y: 0 };
  selectedGroupTags: string[] = [];
  groupMap: GroupMap = {};
  viewportInfo: { x: number; y: number; scale: number } | undefined = undefined;
  options: SnapperOptions;
  /** False for snappers that hear of a move before their items have followed the pointer. */
  protected readonly movesAfterItems: boolean = true;
  #selected: SnapItem[] = [];
  #unSelected: SnapItem[] = [];
  #extraElements: SnapItem[] = [];
  #clickCoordinate: PointLike | undefined;
  /** Measured once for a whole drag. */
  #targets: SnapTargets | null = null;
  /** The last step has pulled the items away from the pointer. */
  #pulled = false;
  #step: Step | null = null;

  constructor({ plugin, ...options }: Partial<SnapperOptions> & { plugin?: SnapperPlugin } = {}) {
    super();
    this.plugin = plugin;
    this.options = { ...GUIDE_SNAPPER_DEFAULTS, ...options };
  }

  /** The points of an item that are compared on one axis. */
  protected abstract handleBounds(min: number, max: number): number[];
  /**
   * Extra elements may be compared at other points than the rest: a path node, for one, meets the
   * others' centres but also the edges of these.
   */
  protected abstract handleExtraDisplayBounds(min: number, max: number): number[];

  // ---- what is compared

  get selected(): SnapItem[] {
    return this.#selected;
  }
  set selected(items: SnapItem[]) {
    this.#selected = items;
    this.#targets = null;
  }
  get unSelected(): SnapItem[] {
    return this.#unSelected;
  }
  set unSelected(items: SnapItem[]) {
    this.#unSelected = items;
    this.#targets = null;
  }
  get extraElements(): readonly SnapItem[] {
    return this.#extraElements;
  }

  addExtraCompareTarget(items: readonly SnapItem[]): void {
    this.#extraElements = [...new Set([...this.#extraElements, ...items])];
    this.#targets = null;
  }
  removeExtraCompareTarget(items: readonly SnapItem[]): void {
    this.#extraElements = this.#extraElements.filter(item => !items.includes(item));
    this.#targets = null;
  }
  clearExtraCompareTarget(): void {
    this.#extraElements = [];
    this.#targets = null;
  }

  setContext(viewport: CanvasViewport | undefined): void {
    this.context = viewport;
  }
  setGroupSelection(groupTags: string[], groupMap: GroupMap): void {
    this.selectedGroupTags = groupTags;
    this.groupMap = groupMap;
  }
  updateOptions(options: Partial<SnapperOptions>): void {
    Object.assign(this.options, options);
  }

  onTransformSelected(_transformer: SelectionTransformer): void {}

  #gatherTargets(): SnapTargets {
    const measure = (items: readonly SnapItem[], points: (min: number, max: number) => number[]) =>
      items
        .filter(item => !item.destroyed && item.visible)
        .map(item => {
          const box = this.toLocal(calcDisplayBounds([item]));
          const x = points.call(this, box.left, box.right) ?? NO_POINTS;
          return { box, x, y: points.call(this, box.top, box.bottom) ?? NO_POINTS };
        });
    const targets: SnapTarget[] = [
      ...measure(this.#unSelected, this.handleBounds),
      ...measure(this.#extraElements, this.handleExtraDisplayBounds),
      ...(this.context ? [workAreaOf(this.context)] : []),
    ];
    return {
      boxes: targets.map(({ box }) => box),
      x: new SnapIndex(targets.map(({ x }) => x)),
      y: new SnapIndex(targets.map(({ y }) => y)),
    };
  }

  // ---- measures

  /** A rectangle of the screen in the viewport's units. */
  toLocal({ x, y, width, height }: RectangleLike): Rectangle {
    const { context } = this;
    if (!context) return new Rectangle();
    const { scale } = context;
    return new Rectangle((x - context.x) / scale.x, (y - context.y) / scale.y, width / scale.x, height / scale.y);
  }

  get adsorptionDistance(): number {
    return (REACH * (deviceRatio() / 2)) / (this.context?.scale.x ?? 1);
  }

  /** The box around what moves, in the viewport's units; nothing when nothing can move. */
  get worldGroupBounds(): Rectangle | null {
    if (this.#step?.box) return this.#step.box.clone();
    const moving = this.selected.filter(item => !item.destroyed && item.enableTransform);
    const bounds = this.#frameAround(moving)?.groupBounds;
    const known = bounds?.rotation === 0 ? bounds.innerBounds : undefined;
    const box = moving.length ? this.toLocal(known ?? calcDisplayBounds(moving)) : null;
    // Kept for the rest of this step; outside a step each reading measures anew.
    if (this.#step) this.#step.box = box?.clone() ?? null;
    return box;
  }

  /** The selection's frame, if it holds just what moves: it needn't measure thousands of elements again. */
  #frameAround(moving: readonly SnapItem[]): SelectionTransformer | undefined {
    const transformer = this.plugin?.transformer;
    const isFramed = transformer?.selected === this.#selected && moving.length === this.#selected.length;
    return isFramed ? transformer : undefined;
  }

  get selectedReferencePoints(): { sHorizontal: number[]; sVertical: number[] } {
    return this.referencePointsOf(this.worldGroupBounds ?? new Rectangle());
  }

  /**
   * The names follow the axis along which the points lie: sHorizontal holds x values, which are
   * compared with the x index and also bound the horizontal guides.
   */
  protected referencePointsOf({ left, right, top, bottom }: Rectangle) {
    return {
      sHorizontal: this.handleBounds(left, right) ?? NO_POINTS,
      sVertical: this.handleBounds(top, bottom) ?? NO_POINTS,
    };
  }

  /** On the screen. What follows a hovering pointer is held at its centre. */
  get clickCoordinate(): PointLike | undefined {
    if (this.triggerModel !== GuidelineTrigger.HOVER) return this.#clickCoordinate;
    return this.selected.length ? calcDisplayBounds(this.selected).center : undefined;
  }
  set clickCoordinate(point: PointLike | undefined) {
    this.#clickCoordinate = point;
  }

  // ---- pointer

  onPointerdown(event: ScenePointerEvent): void {
    this.pointerdown = true;
    this.#pulled = false;
    this.clickCoordinate = { x: event.global.x, y: event.global.y };
    // Items may have changed since the last drag without a new list being assigned.
    this.#targets = null;
    if (this.context) this.viewportInfo = placeOf(this.context);
    this.calDeltaToSelected();
  }

  calDeltaToSelected(): void {
    const isHovering = this.triggerModel === GuidelineTrigger.HOVER;
    // A hovering pointer has no press, so the present place of the viewport counts; otherwise the
    // place noted at the press does.
    const view = isHovering && this.context ? placeOf(this.context) : this.viewportInfo;
    const click = this.clickCoordinate;
    const bounds = this.worldGroupBounds;
    if (!view || !click || !bounds) return;
    // With the viewport at 100, scale 2, a click at 300 and the box at 80: 80 - (300 - 100) / 2 =
    // -20, so the box begins 20 units before the pointer. Without a click, a viewport place or a
    // box, the former offset stays.
    this.dValue = {
      x: bounds.x - (click.x - view.x) / view.scale,
      y: bounds.y - (click.y - view.y) / view.scale,
    };
  }

  onPointerup(): void {
    this.pointerdown = false;
    this.#targets = null;
    this.clear();
  }

  onObjectMoving(event: ScenePointerEvent): void {
    if (!this.isFollowing()) return;
    // The step lives for this one call; the finally block ends it even if following fails, or a
    // later reading would return an outdated box.
    this.#step = { box: null, isFrameStale: false };
    try {
      this.#follow(event, this.#step);
    } finally {
      this.#step = null;
    }
  }

  #follow(event: ScenePointerEvent, step: Step): void {
    // This must come before the comparison: left pulled, the items would carry the old shift into
    // the next move. Drawn guides count as a sign too, and items that haven't followed the pointer
    // are brought to it here.
    if (this.#pulled || this.container.children.length || !this.movesAfterItems) this.correctPosition(event);
    this.#pulled = false;
    this.clear();
    // With pulling switched off, the items have still been put back and the old guides removed.
    if (!this.options.enableAdsorb) return;
    this.compareWithUnselected();
    // Once at the end, so that a correction and a pull in the same step cost one measurement.
    if (step.isFrameStale) this.plugin?.transformer?.updateGroupBoundsNoDrawWireframe?.();
  }

  protected isFollowing(): boolean {
    return this.selected.length > 0 && (this.triggerModel !== GuidelineTrigger.DOWN || this.pointerdown);
  }

  /** Back to where the pointer holds the items. */
  correctPosition(event: ScenePointerEvent): void {
    const offset = this.offsetToPointer(event);
    if (offset) this.moveItems(offset.x, offset.y);
  }

  protected offsetToPointer({ global, moveDelta }: ScenePointerEvent): PointLike | null {
    const { context, dValue } = this;
    const bounds = this.worldGroupBounds;
    if (!context || !bounds) return null;
    // Reverses calDeltaToSelected: with the same viewport and an offset of -20, a pointer at 320
    // wants the box at 110 - 20 = 90; a box at 85 has to move by 5.
    return {
      x: (global.x + (moveDelta?.x ?? 0) - context.x) / context.scale.x + dValue.x - bounds.x,
      y: (global.y + (moveDelta?.y ?? 0) - context.y) / context.scale.y + dValue.y - bounds.y,
    };
  }

  protected canMove(item: SnapItem): boolean {
    const { groupTag } = item;
    // For a member of a selected group the group alone decides, and a group that isn't in the map
    // counts as fixed. Other items must be unlocked and transformable themselves.
    if (groupTag.startsWith('g-') && this.selectedGroupTags.includes(groupTag))
      return !!this.groupMap[groupTag]?.enableTransform;
    return !item.lockState && item.enableTransform;
  }

  /** By a distance in the viewport's units. */
  protected moveItems(dx: number, dy: number): void {
    const { context } = this;
    if (!context || (!dx && !dy)) return;
    // Elements are moved in screen pixels: 5 units at scale 2 become 10.
    const matrix = new Matrix().translate(dx * context.scale.x, dy * context.scale.y);
    const moving = this.selected.filter(item => !item.destroyed && this.canMove(item));
    applyWorldMatrixToElements(moving, matrix);
    // The frame is shifted by the same matrix if it holds just these items; otherwise it is marked
    // for measuring at the end of the step.
    const frame = this.#frameAround(moving);
    frame?.moveGroupBounds(matrix);
    const step = this.#step;
    if (!step) return;
    if (!frame) step.isFrameStale = true;
    const { box } = step;
    // If some of the selection stayed behind, the box may have changed its shape, and null makes
    // the next reading measure it.
    const movesWhole = box && moving.length === this.selected.length;
    step.box = movesWhole ? new Rectangle(box.x + dx, box.y + dy, box.width, box.height) : null;
  }

  // ---- compare, pull and draw

  compareWithUnselected(drawOnly = false): void {
    const bounds = this.worldGroupBounds;
    if (!bounds) return;
    const { sHorizontal, sVertical } = this.referencePointsOf(bounds);
    const reach = this.adsorptionDistance;
    const { boxes, x, y } = (this.#targets ??= this.#gatherTargets());
    const { hits: onX, min: dx } = x.compare(sHorizontal, reach, this.accuracy);
    const { hits: onY, min: dy } = y.compare(sVertical, reach, this.accuracy);
    // Zero means already level, and a distance as long as the reach means that nothing is near.
    // With a reach of 4, a left edge at 97 and a target at 100 give 3, which pulls.
    const isNear = (distance: number) => distance !== 0 && Math.abs(distance) < reach;
    if (!drawOnly && (isNear(dx) || isNear(dy))) {
      // In this class drawing is left to the second comparison that follows the pull; its drawOnly
      // keeps a rounding remainder from pulling again.
      this.moveSelectedGraphical(dx, dy);
      return;
    }
    const { VERTICAL, HORIZONTAL } = GuideLineDirection;
    // A shared x gives a vertical guide, so its extent runs from the target's top to its bottom,
    // and the box's points on y are its reference.
    const vertical = onX.map(({ coordinate, target }): Coincidence => {
      const { top, bottom } = boxes[target];
      return { coordinate, min: top, max: bottom };
    });
    const horizontal = onY.map(({ coordinate, target }): Coincidence => {
      const { left, right } = boxes[target];
      return { coordinate, min: left, max: right };
    });
    this.#draw(vertical, sVertical, VERTICAL);
    this.#draw(horizontal, sHorizontal, HORIZONTAL);
  }

  /** Pulls the items; a distance beyond the snapper's reach counts as none. */
  moveSelectedGraphical(dx: number, dy: number): void {
    const reach = this.adsorptionDistance;
    this.moveItems(Math.abs(dx) < reach ? dx : 0, Math.abs(dy) < reach ? dy : 0);
    // Tells the next move to put the items back to the pointer first.
    this.#pulled = true;
    this.compareWithUnselected(true);
    // Sent after the pull, so that listeners get the centre where the items now lie.
    this.emitAdsorptionPosition();
  }

  emitAdsorptionPosition(): void {
    const bounds = this.worldGroupBounds;
    if (!bounds) return;
    this.emit(BUILD_IN_PLUGIN_EVENT.MESSAGE_TO_PLUGIN, {
      eventName: MODE_EVENT.SELECT_ATTR_CHANGED,
      data: { attrs: bounds.center },
    });
  }

  #draw(found: readonly Coincidence[], reference: readonly number[], direction: GuideLineDirection): void {
    const { options, context } = this;
    const records = handleCoordinate(found, reference);
    const segments = createGuideLineCoordinate(records, options.alignLineColor, options.distanceLineColor);
    this.container.createLine(segments, direction, options, context?.scale.x ?? 1);
  }

  updateTextScale(zoom: number): void {
    this.container.updateTextScale(zoom);
  }

  clear(): void {
    this.container.clear();
  }

  reset(): void {
    this.clear();
    // Assigning through the setters also drops the measured targets. Options, viewport and trigger
    // stay as they are.
    this.selected = [];
    this.unSelected = [];
    this.clearExtraCompareTarget();
    this.pointerdown = false;
    this.dValue = { x: 0, y: 0 };
  }
}

/**
 * Copies the numbers, so that panning after the press doesn't change what was noted. The
 * horizontal scale serves for both axes.
 */
function placeOf({ x, y, scale }: CanvasViewport) {
  return { x, y, scale: scale.x };
}
