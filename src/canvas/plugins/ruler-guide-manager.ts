/*
 * Keeps the guide lines of one canvas, lets the pointer drag them and records additions, moves and
 * removals as undo steps made of snapshots of the whole list. A press leads to onGuideDragStart,
 * which fills #drag and prepares the snapper; moves go through the snapper, and onGuideDragEnd
 * removes, records or just releases the guide. What the manager needs from outside it asks for by
 * events, and the answers come back through setAdsorptionObject and setCanvasMode. setViewport has
 * to be called before guides can be made. Undo, redo and import all end in importData, which
 * replaces the guide objects, so a reference to a guide must not be kept across them.
 */
import EventEmitter from 'eventemitter3';
import type { PointLike } from '@/geometry/point';
import {
  BUILD_IN_PLUGIN_EVENT,
  EDIT_MODE,
  MODE_ACTION,
  RECORD_ACTION,
  SELECTION_ACTION,
  SUB_EDIT_MODE,
  VIEW_ACTION,
} from '../enums';
import { SceneInteraction, SceneNode, type ScenePointerEvent } from '../scene';
import { GUIDE_LINE_MESSAGE, GUIDE_SOURCE } from '../tools/settings';
import { isFarFrom } from '../tools/transformer/drag';
import { TransformerHandle } from '../tools/transformer/transformer-handle';
import { AxisAdsorptionSnapper, type SnapItem, type SnapperOptions } from '../tools/snapping';
import { RulerAreaCursorState } from '../tools/view/ruler-canvas';
import {
  GuideLineStatus,
  GuideOrientation,
  RULER_GUIDE_DEFAULTS,
  RulerGuideLine,
  type RulerGuideConfig,
} from '../tools/view/ruler-guide-line';
import type { CanvasViewport } from '../tools/view/canvas-viewport';
import type { ModeManager } from '../tools/modes/mode-manager';

const { MESSAGE_TO_MAIN, MESSAGE_TO_PLUGIN } = BUILD_IN_PLUGIN_EVENT;

/**
 * The keys also form the type HistoryCommand. A command leaves as `cmd` of the undo record and as
 * `type` of the RECORD_GUIDE_RULER event.
 */
const RULER_GUIDE_HISTORY_COMMAND = {
  ADD_GUIDE: 'ADD_GUIDE',
  UPDATE_GUIDE: 'UPDATE_GUIDE',
  REMOVE_GUIDE: 'REMOVE_GUIDE',
} as const;
type HistoryCommand = keyof typeof RULER_GUIDE_HISTORY_COMMAND;

/**
 * BUILD_IN_RULER_MESSAGE_TO_OUT and MESSAGE_TO_RULER_PLUGIN are channels the manager emits on; the
 * other names travel inside such messages as `eventName`.
 */
export const RULER_PLUGIN_ACTION = {
  UPDATE_IS_ACTIVE_GUIDE: 'UPDATE_IS_ACTIVE_GUIDE',
  RECORD_GUIDE_RULER: 'RECORD_GUIDE_RULER',
  RULER_PLUGIN_DATA_CHANGE: 'RULER_PLUGIN_DATA_CHANGE',
  BUILD_IN_RULER_MESSAGE_TO_OUT: 'BUILD_IN_RULER_MESSAGE_TO_OUT',
  MESSAGE_TO_RULER_PLUGIN: 'MESSAGE_TO_RULER_PLUGIN',
  CHANGE_RULER_AREA_CURSOR: 'CHANGE_RULER_AREA_CURSOR',
} as const;

/**
 * A snapshot in the order of guideArray. Entries are partial because importData also takes stored
 * ones that hold only orientation and offset.
 */
export type GuideState = Partial<RulerGuideConfig>[];
export type RulerGuideOptions = RulerGuideConfig & { adsorptionConfig?: Partial<SnapperOptions> };

/** Thickness of the rulers: a guide dropped there is taken away. */
const RULER_SIZE = 20;
/**
 * Offsets closer than this count as equal, so rounding during a drag there and back makes no undo
 * step.
 */
const SAME_OFFSET = 0.0001;
const interaction = new SceneInteraction();

const placeOnPage = ({ originalEvent: { clientX: x, clientY: y } }: ScenePointerEvent): PointLike => ({ x, y });

const isSame = (a: unknown, b: unknown) =>
  typeof a === 'number' && typeof b === 'number' ? Math.abs(a - b) < SAME_OFFSET : a === b;

/** Compares some fields of two guides or of two lists of them; without fields, everything. */
export function guidesDiffer<T extends object>(
  a: T | T[] | null | undefined,
  b: T | T[] | null | undefined,
  keys?: string[],
): boolean {
  // Compares the JSON text, so the order of the keys matters and members that are undefined do not
  // count.
  if (!keys) return JSON.stringify(a) !== JSON.stringify(b);
  // With fields given, a missing side counts as different, even when both are missing.
  if (!a || !b) return true;
  if (Array.isArray(a) && Array.isArray(b))
    return a.length !== b.length || a.some((item, i) => guidesDiffer(item, b[i], keys));
  return keys.some(key => !isSame((a as Record<string, unknown>)[key], (b as Record<string, unknown>)[key]));
}

/**
 * What a drag has to remember from press to release. It lives in #drag, where null means that
 * nothing is being dragged.
 */
interface GuideDrag {
  guide: RulerGuideLine;
  /**
   * The guides before the drag. For a new guide this is taken before it is made, so that undo
   * takes it away.
   */
  prevState: GuideState;
  isNew: boolean;
  /** The node that was pressed: it hears the pointer wherever it goes. */
  source: SceneNode;
  pressedAt: PointLike;
  /**
   * A new guide starts over the ruler, so the delete cursor waits until the pointer has been
   * outside once. It decides the cursor only, not whether the guide is removed at the end.
   */
  hasLeftRuler: boolean;
}

/** Owns the guides of one canvas: dragging, removing, undo steps and the stored form. */
export class RulerGuideManager extends EventEmitter {
  options: RulerGuideOptions;
  viewport: CanvasViewport | undefined = undefined;
  readonly rulerGuideContainer = new SceneNode();
  guideArray: RulerGuideLine[] = [];
  #drag: GuideDrag | null = null;
  /**
   * What a dragged guide can snap to besides the other guides; refilled by setAdsorptionObject
   * when a drag begins.
   */
  #adsorptionObjects: SnapItem[] = [];
  #modeManager: ModeManager | null = null;
  readonly snapper = new AxisAdsorptionSnapper();

  constructor(options: Partial<RulerGuideOptions> = {}) {
    super();
    this.options = { ...RULER_GUIDE_DEFAULTS, ...options };
    this.rulerGuideContainer.name = 'rulerGuideContainer';
    this.updateOptions({});
  }

  setViewport(viewport: CanvasViewport): void {
    this.viewport = viewport;
    this.snapper.setContext(viewport);
    viewport.addChild(this.snapper.container);
  }

  /**
   * Unit, digits and pixels per unit reach the guides that exist; other options apply to guides
   * made later. They are spread last for the snapper, so they win over the same keys in
   * adsorptionConfig. A key passed as undefined overwrites the stored value.
   */
  updateOptions(options: Partial<RulerGuideOptions>): void {
    Object.assign(this.options, options);
    const { unit, fractionDigits, pixelPerUnit } = this.options;
    const shared = { unit, fractionDigits, pixelPerUnit };
    this.snapper.updateOptions({ ...this.options.adsorptionConfig, ...shared });
    for (const guide of this.guideArray) guide.parseConfig(shared);
  }

  setAdsorptionObject({ selected = [], unSelected = [], extraElements = [] }: Record<string, SnapItem[] | undefined>) {
    this.#adsorptionObjects = [...selected, ...unSelected, ...extraElements];
  }
  setCanvasMode(modeManager: ModeManager): void {
    this.#modeManager = modeManager;
  }

  // ---- messages

  #request(eventName: string, data?: unknown): void {
    this.emit(MESSAGE_TO_MAIN, { eventName, data });
  }
  /**
   * Listeners run before emit returns, so an answer can already be there on the next line;
   * onGuideDragStart counts on that.
   */
  #tellPlugins(eventName: string, data?: unknown, source?: string): void {
    this.emit(MESSAGE_TO_PLUGIN, { eventName, data, source });
  }
  #tellHost(eventName: string, data?: unknown): void {
    this.emit(RULER_PLUGIN_ACTION.BUILD_IN_RULER_MESSAGE_TO_OUT, { eventName, data });
  }
  #tellRuler(eventName: string, data?: unknown): void {
    this.emit(RULER_PLUGIN_ACTION.MESSAGE_TO_RULER_PLUGIN, { eventName, data });
  }

  addGuideToGuideLinePlugin(): void {
    this.#tellPlugins(GUIDE_LINE_MESSAGE.ADD_EXTRA_COMPARE_TARGET, [...this.guideArray]);
  }

  // ---- making

  #makeGuide(config: Partial<RulerGuideConfig>): RulerGuideLine {
    // The snapping options are for the snapper and stay out of the guide. The given config is
    // spread last, so a restored entry keeps its own offset and status.
    const { adsorptionConfig: _, ...options } = this.options;
    const guide = new RulerGuideLine(this.viewport!, { ...options, ...config });
    guide.isFree = place => this.#isFree(place);
    guide.on('pointerdown', (event: ScenePointerEvent) => {
      if (event.button === 0) this.onGuideDragStart(event, guide);
    });
    guide.on('pointerover', () => guide.onPointerOver());
    guide.on('pointerout', () => guide.onPointerOut());
    this.rulerGuideContainer.addChild(guide);
    this.guideArray.push(guide);
    return guide;
  }

  /** What is drawn along a guide begins on it, and what was aligned with it has its handles, nodes and letters there. */
  #isFree(place: PointLike): boolean {
    // Until setCanvasMode has been called, the canvas counts as being in select mode.
    const { curMode = EDIT_MODE.SELECT, curSubEditModeName } = this.#modeManager ?? {};
    const isDrawing = curMode !== EDIT_MODE.SELECT && curMode !== EDIT_MODE.BITMAP_MASK;
    if (isDrawing || curSubEditModeName) return false;
    const rulers = this.rulerGuideContainer.parent;
    // The container hangs on the rulers' node, whose siblings hold what may lie over a guide. The
    // viewport is left out of the test. If the rulers are not attached to a parent, nothing is
    // above and the place is free.
    const above = rulers?.parent?.children.filter(node => node !== rulers && node !== this.viewport) ?? [];
    return !above.some(node => interaction.hitTest(place, node) instanceof TransformerHandle);
  }

  addRulerGuide({
    event,
    orientation = GuideOrientation.VERTICAL,
  }: {
    event: ScenePointerEvent;
    orientation?: GuideOrientation;
  }): void {
    if (!this.viewport || event.button !== 0) return;
    // Has to come before #makeGuide: a snapshot that already held the new guide would make undo
    // bring it back.
    const prevState = this.getGuideState();
    const guide = this.#makeGuide({ orientation });
    guide.updateOffsetByPos({ globalPoint: event.global });
    guide.draw();
    this.onGuideDragStart(event, guide, prevState, true);
  }

  // ---- dragging

  onGuideDragStart(
    event: ScenePointerEvent,
    guide: RulerGuideLine,
    prevState = this.getGuideState(),
    isNew = false,
  ): void {
    // A drag that is still running is finished first. Otherwise #drag would be overwritten and the
    // listeners on the old source could no longer be taken off.
    if (this.#drag) this.onGuideDragEnd(event);
    if (this.#modeManager?.curSubEditModeName === SUB_EDIT_MODE.VECTOR_EDITOR)
      this.#request(MODE_ACTION.BACK_TO_NORMAL_SELECT, { willRecord: true, saveChanged: true });
    const source = event.currentTarget ?? guide;
    this.#drag = { guide, prevState, isNew, source, pressedAt: placeOnPage(event), hasLeftRuler: false };
    guide.onPointerDown();
    // Also sets the other guides back to normal and tells the host that a guide is active.
    this.setAxisStatus(guide, GuideLineStatus.ACTIVE);
    // If the press went on to the viewport, onViewportPointerDown could take the active status
    // away again.
    event.stopPropagation();

    // The answer arrives through RulerPlugin.onMessage and setAdsorptionObject. It must be asked
    // for before the list is read below, or the targets of an earlier drag would be used.
    this.#tellPlugins(GUIDE_LINE_MESSAGE.GET_ADSORPTION_OBJECT, undefined, GUIDE_SOURCE.RULER_GUIDE);
    const { snapper } = this;
    snapper.selected = [guide];
    // Guides are taken out here and added again below without the dragged one, which would
    // otherwise be able to snap to itself.
    snapper.unSelected = this.#adsorptionObjects.filter(item => !(item instanceof RulerGuideLine));
    snapper.clearExtraCompareTarget();
    snapper.addExtraCompareTarget(this.guideArray.filter(other => other !== guide));
    // A vertical guide moves along x only, so only that axis may snap; a horizontal one is the
    // reverse.
    snapper.setEnableAxisAdsorption({ X: guide.isVertical, Y: !guide.isVertical });
    snapper.onPointerdown(event);
    this.#request(VIEW_ACTION.CHANGE_CURSOR, { type: guide.drawInfo.cursor });
    source
      .on('pointermove', this.onGuideDragMove, this)
      .on('pointerup', this.onGuideDragEnd, this)
      .on('pointerupoutside', this.onGuideDragEnd, this)
      .on('pointercancel', this.onGuideDragEnd, this);
  }

  /**
   * A vertical guide is judged by x, a horizontal one by y. On a screen 800 wide, a vertical guide
   * goes at x = 19 or x = 801 and stays at 20 and at 800. Without a viewport there is no far edge.
   */
  #isInRemoveArea({ isVertical }: RulerGuideLine, { global }: ScenePointerEvent): boolean {
    const { screenWidth = Infinity, screenHeight = Infinity } = this.viewport ?? {};
    const place = isVertical ? global.x : global.y;
    return place < RULER_SIZE || place > (isVertical ? screenWidth : screenHeight);
  }

  onGuideDragMove(event: ScenePointerEvent): void {
    const drag = this.#drag;
    if (!drag) return;
    const { guide } = drag;
    this.snapper.onObjectMoving(event);
    guide.onPointerMove();
    const isInRuler = this.#isInRemoveArea(guide, event);
    if (!isInRuler) drag.hasLeftRuler = true;
    const willRemove = isInRuler && drag.hasLeftRuler;
    const { DELETE, NORMAL } = RulerAreaCursorState;
    this.#tellRuler(RULER_PLUGIN_ACTION.CHANGE_RULER_AREA_CURSOR, willRemove ? DELETE : NORMAL);
    guide.cursor = (willRemove && guide.config.cursorConfig.remove) || guide.drawInfo.cursor;
  }

  /**
   * Handles release and cancel alike, so a cancelled drag keeps the place reached so far. There
   * are three ends: the guide is removed, the change is recorded, or nothing is recorded because
   * no offset has changed.
   */
  onGuideDragEnd(event: ScenePointerEvent): void {
    const drag = this.#drag;
    if (!drag) return;
    const { guide, prevState, isNew, source, pressedAt } = drag;
    this.snapper.onPointerup();
    guide.onPointerUp();
    for (const name of ['pointerup', 'pointerupoutside', 'pointercancel']) source.off(name, this.onGuideDragEnd, this);
    source.off('pointermove', this.onGuideDragMove, this);
    // Cleared before removing and recording, whose events run listeners at once: a nested call
    // then finds no drag and returns.
    this.#drag = null;

    // On the page: the canvas may get another place when a press takes the selection away.
    const isMereClick = isNew && !isFarFrom(pressedAt, placeOnPage(event));
    // A new guide that is dropped back was never recorded, so its removal is not either. An older
    // one is recorded with the snapshot from the press, so undo returns it to where the drag
    // began.
    if (isMereClick || this.#isInRemoveArea(guide, event)) this.removeGuide(guide, { prevState, needRecord: !isNew });
    else if (guidesDiffer(prevState, this.getGuideState(), ['offset']))
      this.recordHistory({
        command: isNew ? 'ADD_GUIDE' : 'UPDATE_GUIDE',
        prevState,
        nextState: this.getGuideState(),
        activeGuideId: guide.id,
      });
    // A removed guide is destroyed by now and must not be touched.
    if (!guide.destroyed) guide.cursor = guide.drawInfo.cursor;
    this.#tellRuler(RULER_PLUGIN_ACTION.CHANGE_RULER_AREA_CURSOR, RulerAreaCursorState.NORMAL);
    this.snapper.selected = [];
    this.snapper.unSelected = [];
    this.snapper.clearExtraCompareTarget();
    this.#request(VIEW_ACTION.CHANGE_CURSOR, { type: 'default' });
    this.addGuideToGuideLinePlugin();
  }

  /** Only the arrows across a guide move it. */
  moveAxisByKeyboard(direction: string, delta: number): void {
    // The direction only picks the axis; the sign comes from `delta`. A vertical guide at 50 goes
    // to 49 with 'left' and -1, and 'up' does nothing. Each successful call is an undo step of its
    // own.
    const guide = this.#activeGuides()[0];
    const fitting = guide?.isVertical ? ['left', 'right'] : ['up', 'down'];
    if (!guide || !fitting.includes(direction)) return;
    const prevState = this.getGuideState();
    guide.parseConfig({ offset: guide.config.offset + delta });
    this.recordHistory({ prevState, nextState: this.getGuideState(), activeGuideId: guide.id });
  }

  // ---- removing

  #discard(guides: readonly RulerGuideLine[]): void {
    const wasActive = guides.some(({ config }) => config.status === GuideLineStatus.ACTIVE);
    // Makes a new array instead of cutting the old one, because removeAllRulerGuide passes
    // guideArray itself, and it is still walked below.
    this.guideArray = this.guideArray.filter(guide => !guides.includes(guide));
    // Sent before the guides are destroyed, so that receivers get them intact.
    this.#tellPlugins(GUIDE_LINE_MESSAGE.REMOVE_EXTRA_COMPARE_TARGET, guides);
    for (const guide of guides) guide.destroy();
    if (wasActive) this.#tellHost(RULER_PLUGIN_ACTION.UPDATE_IS_ACTIVE_GUIDE, { isActive: false });
  }

  removeGuide(guide: RulerGuideLine, { prevState = this.getGuideState(), needRecord = true } = {}): void {
    this.#discard([guide]);
    if (needRecord) this.recordHistory({ command: 'REMOVE_GUIDE', prevState, nextState: this.getGuideState() });
  }

  removeActiveRulerGuide(): void {
    for (const guide of this.#activeGuides()) this.removeGuide(guide);
  }

  removeAllRulerGuide({ isNeedRecord = true } = {}): void {
    if (!this.guideArray.length) return;
    const prevState = this.getGuideState();
    this.#discard(this.guideArray);
    if (isNeedRecord) this.recordHistory({ command: 'REMOVE_GUIDE', prevState, nextState: [] });
  }

  // ---- state, stored form and undo

  getGuideState(): GuideState {
    // Copies each config one level deep, so that later changes of offset or status do not reach
    // into a snapshot. Nested objects stay shared.
    return this.guideArray.map(({ config }) => ({ ...config }));
  }

  exportData(): Pick<RulerGuideConfig, 'orientation' | 'offset'>[] {
    return this.guideArray.map(({ config: { orientation, offset } }) => ({ orientation, offset }));
  }

  /**
   * Replaces the guides without an undo step. Anything but a list, or a missing viewport, leaves
   * them as they are; an empty list removes them all. Entries without a finite offset are skipped.
   */
  importData(list: unknown, { isNeedEmit = false } = {}): void {
    if (!Array.isArray(list) || !this.viewport) return;
    this.removeAllRulerGuide({ isNeedRecord: false });
    for (const entry of list as GuideState) if (Number.isFinite(entry?.offset)) this.#makeGuide(entry);
    this.addGuideToGuideLinePlugin();
    // Removing an active guide above has reported `false`; a snapshot can hold an active one, so
    // this must come afterwards.
    if (this.#activeGuides().length) this.#tellHost(RULER_PLUGIN_ACTION.UPDATE_IS_ACTIVE_GUIDE, { isActive: true });
    if (isNeedEmit) this.#tellRuler(RULER_PLUGIN_ACTION.RULER_PLUGIN_DATA_CHANGE);
  }

  restoreAxesState(state: GuideState): void {
    this.importData(state, { isNeedEmit: true });
  }

  recordHistory({
    command = 'UPDATE_GUIDE',
    prevState,
    nextState,
    activeGuideId,
  }: {
    command?: HistoryCommand;
    prevState: GuideState;
    nextState: GuideState;
    activeGuideId?: string;
  }): void {
    const data = { willRecord: false, autoSelected: false, prevState, nextState, activeGuideId, isByHistory: true };
    const ids = activeGuideId ? [activeGuideId] : [];
    // Each step restores the complete list, not a difference. #makeGuide spreads an entry into a
    // new object, so the same snapshot can serve again and again.
    const restore = (state: GuideState) => () => {
      this.restoreAxesState(state);
      return { skipRedraw: true };
    };
    const props = {
      cmd: command,
      data: Object.freeze(data),
      prevSelectedIDs: ids,
      nextSelectedIDs: ids,
      onUndo: restore(prevState),
      onRedo: restore(nextState),
    };
    this.#request(RECORD_ACTION.RECORD, { objs: [], props });
    this.#tellHost(RULER_PLUGIN_ACTION.RECORD_GUIDE_RULER, { type: command });
    this.#tellRuler(RULER_PLUGIN_ACTION.RULER_PLUGIN_DATA_CHANGE);
  }

  // ---- which guide is active

  #activeGuides(): RulerGuideLine[] {
    return this.guideArray.filter(({ config }) => config.status === GuideLineStatus.ACTIVE);
  }

  setAxisStatus(guide?: RulerGuideLine | null, status: GuideLineStatus = GuideLineStatus.NORMAL): void {
    // Keeps at most one guide out of the normal status, and skips those that are normal already.
    for (const other of this.guideArray)
      if (other !== guide && other.config.status !== GuideLineStatus.NORMAL)
        other.parseConfig({ status: GuideLineStatus.NORMAL });
    if (guide) {
      guide.parseConfig({ status });
      this.#request(SELECTION_ACTION.EXEC_SELECT, {});
    }
    const isActive = !!guide && status === GuideLineStatus.ACTIVE;
    // Sent on each call, also when no guide was active before.
    this.#tellHost(RULER_PLUGIN_ACTION.UPDATE_IS_ACTIVE_GUIDE, { isActive });
  }

  clearGuideActive(): void {
    this.setAxisStatus();
  }
  onViewportPointerDown(): void {
    this.clearGuideActive();
  }

  // ---- the view has changed

  updateAllGuidePos(): void {
    for (const guide of this.guideArray) guide.updatePosByFrame();
  }
  redrawAllAxes(): void {
    for (const guide of this.guideArray) guide.draw();
  }

  destroy(): void {
    // The snapper's container hangs on the viewport, so it is taken away here. The guides hang on
    // the ruler, which RulerPlugin.destroy destroys next.
    this.snapper.container.destroy();
    this.removeAllListeners();
  }
}
