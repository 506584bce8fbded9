/*
 * Lets the contours of a compound path be edited as separate elements and joins them again
 * afterwards. During the edit, target and contours lie on the temp layer above the dimmed display
 * layer; the target shows the common fill, and a change to a contour asks for a throttled rebuild
 * of the target's path. Starting, ending, adding and removing can be recorded as undo steps, which
 * name elements by id because undo may replace the objects. Init must run before an edit starts.
 */
import EventEmitter from 'eventemitter3';
import { omit, pick, throttle } from 'lodash-es';
import { nanoid } from 'nanoid';
import { Matrix } from '@/geometry/matrix';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import type {
  CanvasPlugin,
  ElementRecord,
  OperationRecord,
  PluginMessage,
  SceneElement,
  ToolCanvas,
} from '../contracts';
import { BUILD_IN_PLUGIN_EVENT, CANVAS_EVENT, DISPLAY_EVENT, OPERATION_TYPE } from '../enums';
import { getMatrixWithin } from '../model/element-transform';
import { pickInheritableAttributes } from '../model/inherited-attributes';
import { divideNotes, renewNotes } from '../model/outline-notes';
import type { PathElement } from '../model/path-element';
import { reparentKeepingTransform } from '../model/placement';
import {
  COMPOUND_PATH_EDIT_COMMAND,
  COMPOUND_PATH_EDIT_MESSAGE,
  COMPOUND_PATH_EDIT_PLUGIN_CONFIG,
  COMPOUND_PATH_EDIT_PLUGIN_NAME,
} from './settings';
import type { CanvasViewport } from './view/canvas-viewport';
import type { SelectionTransformer } from './transformer/selection-transformer';

export interface CompoundPathEditOptions {
  target?: PathElement | string | null;
  /** What a target that is gone was, and the ids that its contours had. */
  targetJSON?: ElementRecord;
  pathIds?: readonly string[];
  willRecord?: boolean;
  isByHistory?: boolean;
  autoSelected?: boolean;
}

export const isPath = (element: unknown): element is PathElement =>
  (element as PathElement)?.type === DISPLAY_TYPE.PATH;

/** Takes a path apart into one element for each contour, and joins them again at the end. */
export class CompoundPathEditPlugin extends EventEmitter implements CanvasPlugin {
  readonly name = COMPOUND_PATH_EDIT_PLUGIN_NAME;
  readonly type = 'build-in';
  viewport!: CanvasViewport;
  transformer!: SelectionTransformer;
  canvas!: ToolCanvas;
  #target: PathElement | undefined;
  /**
   * The edit changes the target's z-order and visibility; the join and the drafts put these values
   * back.
   */
  #before = { zOrder: 0, visible: true };
  readonly #contours = new Set<PathElement>();
  #detach: (() => void)[] = [];
  #points: number | undefined;
  #isStale = false;
  /**
   * A rebuild done directly, as for a draft, clears the flag, so a throttled call that is still
   * waiting then does nothing.
   */
  readonly #rebuildSoon = throttle(() => {
    if (this.#isStale) this.#rebuild();
  }, COMPOUND_PATH_EDIT_PLUGIN_CONFIG.renderThrottleDelay);

  get paths(): PathElement[] {
    return [...this.#contours];
  }
  get showFill(): boolean {
    return !!this.#target?.hasVisibleFill();
  }
  get actId(): string | null {
    return this.#target?.id ?? null;
  }

  /** Large drawings follow only when a drag ends. */
  get allowRealTimeRender(): boolean {
    const forced = (globalThis as { COMPOUND_PATH_EDIT_ALLOW_REAL_TIME_RENDER?: boolean })
      .COMPOUND_PATH_EDIT_ALLOW_REAL_TIME_RENDER;
    if (forced !== undefined) return forced;
    // Counted once and kept until a contour is adopted or removed.
    this.#points ??= this.paths.reduce((sum, path) => sum + path.countGraphicsPoints(), 0);
    return this.#points < COMPOUND_PATH_EDIT_PLUGIN_CONFIG.completeRealTimeRenderMaxGraphicsPoints;
  }

  init(viewport: CanvasViewport, transformer: SelectionTransformer, canvas: ToolCanvas): void {
    this.viewport = viewport;
    this.transformer = transformer;
    this.canvas = canvas;
  }

  onMessage({ eventName, data }: PluginMessage): void {
    if (eventName === COMPOUND_PATH_EDIT_MESSAGE.START_EDIT) this.startEditModeAction(data?.options);
    else if (eventName === COMPOUND_PATH_EDIT_MESSAGE.END_EDIT) this.endEditModeAction(data?.options);
  }

  startEditModeAction(options: CompoundPathEditOptions = {}): void {
    const { target: wanted, targetJSON, pathIds, willRecord = true, isByHistory = false } = options;
    const found = typeof wanted === 'string' ? this.canvas.find<PathElement>(wanted) : wanted;
    const target = found ?? (targetJSON && this.#create(targetJSON));
    if (!isPath(target)) return;
    // A target that had to be created anew takes the wanted id, so other undo steps that name it
    // can still find it.
    if (typeof wanted === 'string') target.id = wanted;
    const { displayLayer } = this.viewport;
    displayLayer.interactiveChildren = false;
    displayLayer.alpha = COMPOUND_PATH_EDIT_PLUGIN_CONFIG.displayLayerAlpha;
    this.canvas.select([]);

    // The contours take their place from the target's local transform, so the target must have its
    // new parent before it is split.
    reparentKeepingTransform(target, displayLayer);
    this.#target = target;
    // Must be read before the z-order becomes -1 and the visibility changes below.
    this.#before = pick(target, 'zOrder', 'visible');
    const contours = this.#split(target, pathIds);
    target.zOrder = -1;
    // The contours are given no fill, so the target stays visible to show it; without a fill there
    // is nothing for it to show.
    target.visible = target.visible && this.showFill;
    this.viewport.tempLayer!.addChild(target, ...contours);
    // Comes after the split, because the step stores the ids of the contours.
    if (willRecord) this.#recordSwitch('START_EDIT', [target, ...contours], OPERATION_TYPE.COMPOUND_PATH_ENTER);

    (target as SceneElement).snapAble = false;
    this.#report('onStartEdit', 'startedit', isByHistory, contours.length);
  }

  #create(options: ElementRecord): PathElement | undefined {
    return this.canvas.create<PathElement>(DISPLAY_TYPE.PATH, options);
  }

  #split(target: PathElement, ids?: readonly string[]): PathElement[] {
    const own = this.#copiedAttributes();
    const contours = [...target.toPathData().iterateContoursAsPathData()];
    const notes = divideNotes(target.customData, () => contours);
    let index = 0;
    for (const [at, contour] of contours.entries()) {
      // What is noted on a contour goes wherever that goes, and comes back with it.
      const path = this.#create({ ...own, customData: notes[at], dPath: contour.toString() });
      if (!path) continue;
      // The index counts the paths that were really created, and a contour that yields none uses
      // up neither id nor z-order. So ids from an earlier edit go out in the same order: the first
      // path gets ids[0] and z-order 1.
      if (ids?.[index]) path.id = ids[index];
      // The new path's transform is relative to the target's coordinates; the target's own
      // transform in front of it puts the path where its contour was.
      path.setFromMatrix(Matrix.product(target.localTransform, path.localTransform));
      path.zOrder = ++index;
      this.#adopt(path);
    }
    return this.paths;
  }

  #copiedAttributes(): ElementRecord {
    const target = this.#target!;
    const { viewType } = target;
    const { sourceId: _sourceId, zOrder: _zOrder, ...own } = pickInheritableAttributes(target);
    // Visibility comes from the saved values, for the target itself may be hidden during the edit.
    return { ...own, visible: this.#before.visible, ...(viewType && { viewType }) };
  }

  #adopt(path: PathElement): void {
    path.name = `Contour ${path.id.slice(0, 8)}`;
    path.groupTag = '';
    // Runs before the listener is attached, so this change doesn't ask for a rebuild.
    path.parseJSON({ isFill: false, fill: { visible: false } });
    path.interactive = true;
    this.#contours.add(path);
    this.#points = undefined;
    this.#listen(path, DISPLAY_EVENT.ATTRS_CHANGED, () => this.requestRebuild());
  }

  #listen(emitter: EventEmitter, event: string, listener: () => void): void {
    emitter.on(event, listener);
    this.#detach.push(() => emitter.off(event, listener));
  }

  onTransformerChange(): void {
    if (this.allowRealTimeRender) this.requestRebuild();
  }
  onTransformerCommit(): void {
    this.requestRebuild();
  }

  requestRebuild(): void {
    // Without a visible fill the joined path isn't seen during the edit, so the work is left to
    // the draft and the join, which rebuild directly.
    if (!this.#target || !this.showFill) return;
    this.#isStale = true;
    this.#rebuildSoon();
  }

  #rebuild(): void {
    this.#isStale = false;
    const target = this.#target;
    if (!target) return;
    // Leads from the viewport's coordinates into the target's. With the target at (50, 40) and a
    // contour at (70, 40), neither scaled nor turned, the contour's points shift by (20, 0).
    const toTarget = getMatrixWithin(target, this.viewport).invert();
    const contours = this.paths.map(path => {
      const matrix = Matrix.product(toTarget, getMatrixWithin(path, this.viewport));
      const own = path.toPathData();
      // Where nothing has moved, the path keeps its numbers.
      const data = isIdentity(matrix) ? own : own.transform(matrix);
      return { customData: path.customData, toPathData: () => data };
    });
    // No separator is needed, because path data opens with a move command.
    const dPath = contours.map(contour => contour.toPathData().toString()).join('');
    if (dPath) target.parseJSON({ dPath });
    else target.updatePath({ dPath });
    target.customData = renewNotes(target.customData, contours);
  }

  /** The joined path as it is now: while its contours are edited, it isn't among the elements. */
  draft(): ElementRecord | undefined {
    const target = this.#target;
    // At the end of the edit they are gone before the path is back.
    if (!target || !this.#contours.size) return undefined;
    // Rebuilds at once rather than through the throttle, so that the record holds the latest
    // changes.
    this.#rebuild();
    return target.dPath && target.isVaild() ? { ...target.toJSON(this.viewport), ...this.#before } : undefined;
  }

  endEditModeAction(options: CompoundPathEditOptions = {}): void {
    const target = this.#target;
    // Sent first, so that listeners hear of the end while the target and its contours are still in
    // place.
    this.emit(BUILD_IN_PLUGIN_EVENT.MESSAGE_TO_MAIN, {
      eventName: CANVAS_EVENT.OPERATION_EXEC,
      data: { name: 'compoundPathEdit', stage: 'beforeEnd', data: { add: [{ id: target?.id }] } },
    });
    // The join rebuilds by itself, so a call that is still waiting has no use.
    this.#rebuildSoon.cancel();
    if (target) this.#join(target, options);
    this.canvas.reportEdit('path');
  }

  /** Puts the path back among the elements, in place of its contours; without any contour left, it goes. */
  #join(target: PathElement, options: CompoundPathEditOptions): void {
    const { willRecord = true, isByHistory = false, autoSelected = true } = options;
    (target as SceneElement).snapAble = true;
    // Rebuilding and collecting the ids both read the contours, so they must come before these are
    // dropped.
    this.#rebuild();
    const isValid = !!target.dPath && target.isVaild();
    const pathIds = this.paths.map(({ id }) => id);
    this.canvas.select([]);
    this.#dropContours();
    const { displayLayer } = this.viewport;
    displayLayer.interactiveChildren = true;
    displayLayer.alpha = 1;

    Object.assign(target, this.#before);
    if (!isValid) this.viewport.tempLayer!.removeChild(target);
    // The target's record is taken after its z-order and visibility were restored above, so the
    // step doesn't keep the values of the edit.
    if (willRecord) this.#recordSwitch('END_EDIT', isValid ? [target] : [], OPERATION_TYPE.COMPOUND_PATH_EXIT, pathIds);
    this.canvas.add(target, { autoSelected: isValid && autoSelected, ignoreUpdateZOrder: true });
    if (!isValid) this.canvas.destroy(target);
    this.#report('onEndEdit', 'endedit', isByHistory, pathIds.length);
    // Cleared last, because recording and reporting still read the target.
    this.#target = undefined;
  }

  #dropContours(): void {
    // The listeners go first, so a change that a contour reports while it is destroyed can't ask
    // for a rebuild.
    for (const detach of this.#detach) detach();
    this.#detach = [];
    for (const path of this.#contours) path.destroy();
    this.#contours.clear();
  }

  #report(hook: 'onStartEdit' | 'onEndEdit', type: string, isByHistory: boolean, contourNum: number): void {
    // A hook that throws must not break the switch: at the end of an edit the target is cleared
    // only after this call.
    try {
      COMPOUND_PATH_EDIT_PLUGIN_CONFIG.lifecycle?.[hook]?.({ type, id: this.actId, contourNum, isByHistory });
    } catch (error) {
      console.warn('[ CompoundPath Edit ]', error);
    }
  }

  generateRecordId(): string | null {
    return this.canvas.recordId() ?? null;
  }

  #stepData(more: object): OperationRecord['data'] {
    const { id: target } = this.#target!;
    // Replaying a step must not record another one, hence willRecord is false. The flag for
    // history stands after the spread, so the extra data can't change it.
    return Object.freeze({ willRecord: false, autoSelected: false, target, ...more, isByHistory: true });
  }

  #recordSwitch(
    command: 'START_EDIT' | 'END_EDIT',
    objs: PathElement[],
    type: string,
    pathIds = this.paths.map(({ id }) => id),
  ): void {
    // The step of the end also carries the target's record. If the target is gone when the edit is
    // opened again, it can be created from that, and pathIds give the contours their former ids.
    const data = this.#stepData({ ...(command === 'END_EDIT' && { targetJSON: this.#withoutPath() }), pathIds });
    const options = { type, actionTag: this.generateRecordId() };
    this.canvas.record(objs, { cmd: COMPOUND_PATH_EDIT_COMMAND[command], data }, options);
  }

  /** The path itself comes from its contours. */
  #withoutPath(): ElementRecord {
    const record = this.#target!.toJSON();
    return { ...omit(record, 'dPath', 'width', 'height'), x: record.offsetX, y: record.offsetY };
  }

  #recordPaths(
    command: 'ADD_PATH' | 'REMOVE_PATH',
    paths: PathElement[],
    pathJSONs: Record<string, ElementRecord>,
  ): void {
    const pathIds = paths.map(({ id }) => id);
    const data = this.#stepData({ pathIds });
    const options = { willRecord: false };
    // Both functions hold ids and records instead of objects, so they still work after undo has
    // replaced a path. They pass willRecord as false, or each undo would add a step.
    const remove = () => {
      this.removePaths(this.queryObjects(pathIds), options);
      this.selectObjectByIDs(pathIds);
      return { skipRedraw: true };
    };
    const add = () => {
      const again = pathIds.flatMap(id => this.createPathWithJSON(pathJSONs[id], id) ?? []);
      this.addPaths(again, options);
      this.selectObjectByIDs(pathIds);
      return { skipRedraw: true };
    };
    // Undoing an addition is a removal and the other way round, so one pair of functions serves
    // both commands.
    const isAdding = command === 'ADD_PATH';
    const step: OperationRecord = {
      cmd: COMPOUND_PATH_EDIT_COMMAND[command],
      data,
      pathJSONs,
      prevSelectedIDs: pathIds,
      nextSelectedIDs: pathIds,
      onUndo: isAdding ? remove : add,
      onRedo: isAdding ? add : remove,
    };
    this.canvas.record(isAdding ? paths : [], step);
  }

  #recordsOf(paths: readonly PathElement[]): Record<string, ElementRecord> {
    return Object.fromEntries(paths.map(path => [path.id, path.toJSON(this.viewport)]));
  }

  addPaths(paths: readonly unknown[], { willRecord = true }: { willRecord?: boolean } = {}): void {
    if (!this.#target) return;
    const added = paths.filter(isPath).filter(path => !this.#contours.has(path));
    if (!added.length) return;
    for (const path of added) this.#adopt(path);
    for (const path of added) this.viewport.tempLayer!.addChild(path);
    this.requestRebuild();
    if (willRecord) this.#recordPaths('ADD_PATH', added, this.#recordsOf(added));
  }

  removePaths(paths: readonly unknown[], { willRecord = true }: { willRecord?: boolean } = {}): void {
    // Delete answers whether the path was a contour, so the filter removes and selects in one go,
    // and a path listed twice counts once.
    const removed = paths.filter(isPath).filter(path => this.#contours.delete(path));
    if (!removed.length) return;
    this.#points = undefined;
    // Taken while the paths are still on the temp layer, as the records are made relative to the
    // viewport.
    const records = this.#recordsOf(removed);
    this.viewport.tempLayer!.removeChild(...removed);
    this.requestRebuild();
    if (willRecord) this.#recordPaths('REMOVE_PATH', removed, records);
  }

  /** A contour from its record, at the place that the record names. */
  createPathWithJSON(record: ElementRecord | undefined, id: string): PathElement | undefined {
    if (!record || !this.#target) return undefined;
    const { offsetX: x, offsetY: y } = record;
    // Later parts win: the contour takes the target's inheritable attributes over those of its
    // record, then the place from the two offsets and the given id.
    return this.#create({ ...record, ...this.#copiedAttributes(), x, y, id });
  }

  /** Copies of copied contours; answers them. */
  importPaths(records: readonly ElementRecord[]): PathElement[] {
    // The copies aren't contours yet; that takes a call of addPaths with the result. Records of
    // other types are dropped.
    return records.flatMap(record => {
      if (record.type !== DISPLAY_TYPE.PATH) return [];
      return this.createPathWithJSON({ ...record, sourceId: record.id }, nanoid()) ?? [];
    });
  }

  queryObjects(ids: readonly string[]): PathElement[] {
    return ids.flatMap(id => this.canvas.find<PathElement>(id) ?? []);
  }
  selectObjectByIDs(ids: readonly string[]): void {
    this.canvas.select(this.queryObjects(ids));
  }

  /** Undo has put other objects in the place of some contours. */
  refresh(): void {
    const present = this.viewport.getInteractiveElements({ scope: 'tempLayer' }) as unknown[];
    // The target lies on the temp layer too; taken for a contour, it would be joined into itself.
    const contours = present.filter(isPath).filter(path => path !== this.#target);
    for (const path of this.#contours) if (!contours.includes(path)) this.#contours.delete(path);
    for (const path of contours) if (!this.#contours.has(path)) this.#adopt(path);
    this.requestRebuild();
    // What was joined while they were half restored must not be seen.
    this.#rebuildSoon.flush();
  }
}

function isIdentity({ a, b, c, d, tx, ty }: Matrix): boolean {
  // Inverting and multiplying matrices leaves tiny remainders, so 1e-12 counts as no movement,
  // while a shift of 0.001 counts as one.
  return [a - 1, b, c, d - 1, tx, ty].every(value => Math.abs(value) < 1e-9);
}
