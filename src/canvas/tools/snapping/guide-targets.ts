/*
 * Collects the places that moving items are compared with, and measures both sides in the
 * viewport's units. Assigning the selected or still items, or changing the extra ones, drops the
 * cached targets, so that the next gathering measures them afresh. A gathering turns each visible
 * item into a box and its points on both axes, adds the work area, and sorts the points into one
 * index per axis. The moving side comes from the transformer's frame where that can be used,
 * otherwise from the items themselves, and is kept while a step runs.
 */
import EventEmitter from 'eventemitter3';
import type { PointLike } from '@/geometry/point';
import { Rectangle, type RectangleLike } from '@/geometry/rectangle';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import type { GroupMap, CanvasPlugin, SceneElement, ToolCanvas } from '../../contracts';
import { GUIDE_SNAPPER_DEFAULTS } from '../../defaults';
import { SceneNode } from '../../scene';
import { GuidelineKind, GuidelineTrigger } from '../settings';
import { calculateGroupOrientedBounds } from '../transformer/measure';
import type { SelectionTransformer } from '../transformer/selection-transformer';
import { RulerGuideLine } from '../view/ruler-guide-line';
import { SnapIndex } from './snap-index';
import type { CanvasViewport } from '../view/canvas-viewport';

export type SnapperOptions = typeof GUIDE_SNAPPER_DEFAULTS;
export type SnapperPlugin = CanvasPlugin & { transformer?: SelectionTransformer; canvas?: ToolCanvas };
/** What moves and what it is compared with: elements, nodes of a path, ruler guides. */
export type SnapItem = SceneElement | RulerGuideLine;

interface SnapTarget {
  box: Rectangle;
  x: readonly number[];
  y: readonly number[];
}
/**
 * A target has the same place in the boxes as in the lists given to both indexes, so a hit's
 * target number finds its box.
 */
interface SnapTargets {
  boxes: Rectangle[];
  x: SnapIndex;
  y: SnapIndex;
}

/** Screen pixels, on a display with two device pixels for each. */
const REACH = 8;
/**
 * Stands in when a subclass gives no points for an axis; three entries, so that reading the first
 * and the third still yields numbers.
 */
const NO_POINTS = [0, 0, 0];

/**
 * Read anew at each call, because the ratio can change when the window moves to another display; 1
 * where it is absent or zero.
 */
const deviceRatio = () => (globalThis as { devicePixelRatio?: number }).devicePixelRatio || 1;

/** What a snapper compares, and the measures of both sides. */
export abstract class GuideTargets extends EventEmitter {
  abstract readonly name: GuidelineKind;
  triggerModel: GuidelineTrigger | undefined = undefined;
  plugin: SnapperPlugin | undefined;
  context: CanvasViewport | undefined = undefined;
  pointerdown = false;
  container = new SceneNode();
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
  protected targets: SnapTargets | null = null;
  protected pulled = false;
  /** Within one step, what moves is measured once, and its box moves along: it may hold thousands. */
  protected isStepping = false;
  protected box: Rectangle | null = null;
  protected isFrameStale = false;

  constructor({ plugin, ...options }: Partial<SnapperOptions> & { plugin?: SnapperPlugin } = {}) {
    super();
    this.plugin = plugin;
    // A copy, so that later updates leave the shared defaults alone. A key passed as undefined
    // still replaces its default.
    this.options = { ...GUIDE_SNAPPER_DEFAULTS, ...options };
    this.container.name = 'GUIDELINE';
    this.container.interactiveChildren = false;
  }

  /** The points of an item that are compared on one axis. */
  protected abstract handleBounds(min: number, max: number): number[];
  protected abstract handleExtraDisplayBounds(min: number, max: number): number[];

  get selected(): SnapItem[] {
    return this.#selected;
  }
  set selected(items: SnapItem[]) {
    // Held by reference: frameAround recognises the transformer's frame by this very array, so a
    // copy would force a full measurement.
    this.#selected = items;
    this.targets = null;
  }
  get unSelected(): SnapItem[] {
    return this.#unSelected;
  }
  set unSelected(items: SnapItem[]) {
    this.#unSelected = items;
    this.targets = null;
  }
  get extraElements(): readonly SnapItem[] {
    return this.#extraElements;
  }

  addExtraCompareTarget(items: readonly SnapItem[]): void {
    this.#extraElements = [...new Set([...this.#extraElements, ...items])];
    this.targets = null;
  }
  removeExtraCompareTarget(items: readonly SnapItem[]): void {
    this.#extraElements = this.#extraElements.filter(item => !items.includes(item));
    this.targets = null;
  }
  clearExtraCompareTarget(): void {
    this.#extraElements = [];
    this.targets = null;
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

  protected gatherTargets(): SnapTargets {
    // The two point methods are passed unbound, hence the call with this. Destroyed and hidden
    // items are dropped before they are measured.
    const measure = (items: readonly SnapItem[], points: (min: number, max: number) => number[]) =>
      items
        .filter(item => !item.destroyed && item.visible)
        .map(item => {
          const box = this.toLocal(this.calcDisplayBounds(item));
          const x = points.call(this, box.left, box.right) ?? NO_POINTS;
          return { box, x, y: points.call(this, box.top, box.bottom) ?? NO_POINTS };
        });
    // The order matters: at equal distances SnapIndex takes the earlier target, so an element wins
    // over the work area.
    const targets: SnapTarget[] = [
      ...measure(this.#unSelected, this.handleBounds),
      ...measure(this.#extraElements, this.handleExtraDisplayBounds),
      ...this.#workArea(),
    ];
    return {
      boxes: targets.map(({ box }) => box),
      x: new SnapIndex(targets.map(({ x }) => x)),
      y: new SnapIndex(targets.map(({ y }) => y)),
    };
  }

  #workArea(): SnapTarget[] {
    const { context } = this;
    if (!context) return [];
    const { worldWidth, worldHeight, worldPadding } = context;
    // A size of 400 with paddings 10 and 20 gives 0, 200, 400, 10 and 380. A padding of zero is
    // left out, since it would only repeat an edge.
    const lines = (size: number, before: number, after: number) => [
      0,
      size / 2,
      size,
      ...(before ? [before] : []),
      ...(after ? [size - after] : []),
    ];
    return [
      {
        box: new Rectangle(0, 0, worldWidth, worldHeight),
        x: lines(worldWidth, worldPadding.left, worldPadding.right),
        y: lines(worldHeight, worldPadding.top, worldPadding.bottom),
      },
    ];
  }

  /** The upright box on the screen. */
  calcDisplayBounds(items: SnapItem | readonly SnapItem[]): Rectangle {
    if (Array.isArray(items)) {
      const areElements = !items.some(
        item => item instanceof RulerGuideLine || item.type === DISPLAY_TYPE.ANCHOR_POINT,
      );
      // Plain elements are measured in one go, at angle 0; an empty list goes on to the empty
      // rectangle below.
      if (areElements && items.length) return calculateGroupOrientedBounds(items, 0).innerBounds;
      const boxes = (items as SnapItem[]).map(item => this.calcDisplayBounds(item));
      return boxes.slice(1).reduce((all, box) => all.enlarge(box), boxes[0] ?? new Rectangle());
    }
    const item = items as SnapItem;
    if (item instanceof RulerGuideLine) return item.getRealBounds();
    // A node has no extent here, so its edges and its middle fall on the same point.
    if (item.type === DISPLAY_TYPE.ANCHOR_POINT) {
      const { tx, ty } = item.worldTransform;
      return new Rectangle(tx, ty, 0, 0);
    }
    return calculateGroupOrientedBounds([item], 0).innerBounds;
  }

  /** A rectangle of the screen in the viewport's units. */
  toLocal({ x, y, width, height }: RectangleLike): Rectangle {
    const { context } = this;
    if (!context) return new Rectangle();
    const { scale } = context;
    // With the viewport at x 100 and scale 2, a screen x of 300 becomes 100, and a width of 50
    // becomes 25.
    return new Rectangle((x - context.x) / scale.x, (y - context.y) / scale.y, width / scale.x, height / scale.y);
  }

  get adsorptionDistance(): number {
    // Dividing by the scale keeps the reach the same on the screen at any zoom: with one device
    // pixel per screen pixel and scale 2 it is 8 / 2 / 2 = 2 units.
    return (REACH * (deviceRatio() / 2)) / (this.context?.scale.x ?? 1);
  }

  /** The box around what moves, in the viewport's units; nothing when nothing can move. */
  get worldGroupBounds(): Rectangle | null {
    // A copy is handed out, so that a caller who changes it leaves the kept box as it was.
    if (this.box) return this.box.clone();
    const moving = this.selected.filter(item => !item.destroyed && item.enableTransform);
    const bounds = this.frameAround(moving)?.groupBounds;
    // A turned frame's own box isn't the upright one, so its bounds serve only at rotation 0.
    const known = bounds?.rotation === 0 ? bounds.innerBounds : undefined;
    const box = moving.length ? this.toLocal(known ?? this.calcDisplayBounds(moving)) : null;
    if (this.isStepping) this.box = box?.clone() ?? null;
    return box;
  }

  /** The selection's frame, if it holds just what moves: it needn't measure thousands of elements again. */
  protected frameAround(moving: readonly SnapItem[]): SelectionTransformer | undefined {
    const transformer = this.plugin?.transformer;
    // The moving items were filtered from the selection, so equal lengths mean that none was left
    // out.
    const isFramed = transformer?.selected === this.#selected && moving.length === this.#selected.length;
    return isFramed ? transformer : undefined;
  }

  get selectedReferencePoints(): { sHorizontal: number[]; sVertical: number[] } {
    return this.referencePointsOf(this.worldGroupBounds ?? new Rectangle());
  }

  protected referencePointsOf({ left, right, top, bottom }: Rectangle) {
    return {
      sHorizontal: this.handleBounds(left, right) ?? NO_POINTS,
      sVertical: this.handleBounds(top, bottom) ?? NO_POINTS,
    };
  }

  /** On the screen. What follows a hovering pointer is held at its centre. */
  get clickCoordinate(): PointLike | undefined {
    if (this.triggerModel !== GuidelineTrigger.HOVER) return this.#clickCoordinate;
    return this.selected.length ? this.calcDisplayBounds(this.selected).center : undefined;
  }
  set clickCoordinate(point: PointLike | undefined) {
    this.#clickCoordinate = point;
  }
}
