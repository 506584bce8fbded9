/*
 * Applies one record of attributes to elements of the canvas and tells plug-ins, listeners and the
 * undo log about it. Most changes run through `updateDisplayObjectsAttributes`: it finds the
 * elements, announces new text outlines, updates the layer table, changes geometry and the
 * remaining keys, and only then reports and logs the result. `updateSelectedAttributes` uses that
 * same path to treat the selection as one block, unless a plug-in of the current sub-edit mode
 * takes the change over. The class has no fields of its own; the methods work on the layer map,
 * transformer and viewport of the canvas they are called on.
 */
import { cloneDeep } from 'lodash-es';
import { DEFAULT_COLOR_NAME } from '@/protocol/canvas-defaults';
import type { ElementRecord, SceneElement } from '../contracts';
import { BUILD_IN_PLUGIN_EVENT, CANVAS_EVENT, OPERATION_TYPE, SUB_EDIT_MODE } from '../enums';
import { byGroupTag } from '../grouping';
import type { LayerEntry } from './config-manager';
import { type ElementQuery, idsOf } from './display-layer';
import type { QCanvas } from './q-canvas';
import { moveUnit, rotateUnit, sizeUnit } from './unit-geometry';

export interface AttributeOptions {
  action?: unknown;
  /**
   * Counts as true when left out, so a caller that wants no undo step has to pass false.
   */
  needRecordOperationLog?: boolean;
  /**
   * Without a query the selection is changed.
   */
  displayObjectsQuery?: ElementQuery;
  /** The change is final, no preview. */
  isApply?: boolean;
  /** All elements are moved and sized as one; otherwise each group by itself. */
  displaysAsGroup?: boolean;
  /** Place, size and angle of what is locked stay. */
  keepsLocked?: boolean;
  forceResetSelectedBounds?: boolean;
}

/**
 * `orderData` stands for a whole new table; without it, `layerTag` picks the one entry that `name`
 * and `visible` change.
 */
interface LayerAttributes {
  layerTag?: string;
  name?: string;
  visible?: boolean;
  orderData?: Record<string, LayerEntry>;
}

/**
 * One finite number among these keys is enough to start a change of geometry.
 */
const GEOMETRY_KEYS = ['x', 'y', 'width', 'height', 'angle'] as const;
/**
 * NaN, Infinity and numeric strings such as '12' are refused, so they leave the geometry as it is.
 */
const isNumber = (value: unknown): value is number => typeof value === 'number' && Number.isFinite(value);

/** Every change of attributes that comes from outside the canvas. */
export class AttributesMixin {
  updateDisplayObjectsAttributes(this: QCanvas, attributes: ElementRecord, options: AttributeOptions = {}): void {
    this.endTryingOn();
    const { needRecordOperationLog: needRecord = true, displayObjectsQuery, isApply = false, action } = options;
    const elements = this.getViewportDisplayObjects(displayObjectsQuery ?? 'selected');
    // The same id goes into the message to plug-ins and into the log record, which ties the two
    // together. A preview carries null.
    const actionTag = isApply ? this.generatorRecordId() : null;
    // Has to come before the change, because it compares the present style of the elements with
    // the new one. Afterwards both would be equal and no difference would be found.
    const endAnnouncement = this.announceOutlineChange(elements, attributes, isApply);
    const { layerAttributes } = attributes;
    // Done before the check for elements, so a layer can be renamed or hidden even when the query
    // finds nothing.
    if (layerAttributes) this.updateLayerTable(layerAttributes);
    if (layerAttributes && 'visible' in layerAttributes) this.refreshDisplaysAttr(elements);
    // Nothing was announced in this case, since an empty list has no differing style, so
    // `endAnnouncement` need not be called. The layer change is still reported and logged, with an
    // empty list.
    if (!elements.length) {
      this.reportChange(attributes);
      if (needRecord) this.recordOperationLogWithProps([], {});
      return;
    }
    this.changeElements(elements, attributes, options);
    endAnnouncement();

    const displayInfo = elements.map(({ id }) => ({ id, attr: attributes }));
    this.emit(BUILD_IN_PLUGIN_EVENT.MESSAGE_TO_PLUGIN, {
      eventName: CANVAS_EVENT.DISPLAY_ATTR_CHANGED,
      data: { displayInfo, options: { isApply, actionTag, action } },
    });
    // Texture is asked for only when the picture itself came with the change; other changes do
    // without it in the records and in the log.
    const texture = !!attributes.base64;
    const selectedJSON = this.recordsOf(elements, { texture });
    this.reportChange(attributes, { selectedJSON });
    if (needRecord)
      this.recordOperationLog(elements, { type: OPERATION_TYPE.UPDATE, actionTag, effectData: { texture } });
    this.emitTransformerCommit({ attr: attributes, selectedJSON });
  }

  /**
   * Geometry goes to whole units, the remaining keys to each element. Reporting and logging are
   * left to the caller.
   */
  changeElements(
    this: QCanvas,
    elements: SceneElement[],
    attributes: ElementRecord,
    { keepsLocked, displaysAsGroup }: AttributeOptions,
  ): void {
    // Locked elements drop out of the geometry only; the other attributes below still reach them.
    const moving = keepsLocked ? this.transformer.withoutLocked(elements) : elements;
    this.updateUnitGeometry(moving, attributes, displaysAsGroup);
    // What has its own handling is taken out first. With { x: 5, opacity: 1 } only { opacity: 1 }
    // is left for each element; otherwise the x meant for a whole unit would be handed to each of
    // its members.
    const { x, y, width, height, angle, textsFixupAnchor, layerAttributes, ...rest } = attributes;
    if (Object.keys(rest).length) for (const element of elements) this.applyRecordTo(element, rest);
    for (const element of elements) this.reportAwaitedPicture(element);
    if ('enableTransform' in attributes) this.refreshLockStyle();
    // Comes after geometry and style, so the fix-up works on texts that already have their new
    // values.
    for (const text of this.getViewportDisplayObjects(textsFixupAnchor ?? [])) text.applyTextAnchorFixup?.();
    if (attributes.layerTag || attributes.layerColor) {
      this.updateLayerMapByInteractiveElements(DEFAULT_COLOR_NAME);
      this.refreshDisplaysAttr(elements);
    }
  }

  /** Size, then place, then a turn: of everything as one, or of each group. */
  updateUnitGeometry(this: QCanvas, elements: SceneElement[], attributes: ElementRecord, asOne = false): void {
    // With no element or no finite geometry value nothing is moved, and no `transformCommit` is
    // called either.
    if (!elements.length || !GEOMETRY_KEYS.some(key => isNumber(attributes[key]))) return;
    const { x, y, width, height, angle } = attributes;
    // A unit is a list of elements that one call sizes, places and turns together.
    const units = asOne ? [elements] : [...byGroupTag(elements).values()];
    for (const unit of units) {
      // `moveUnit` below finds the unit already sized, and `rotateUnit` finds it sized and placed,
      // so swapping these lines can change where a unit ends up.
      if (isNumber(width) || isNumber(height)) sizeUnit(this.viewport, unit, { width, height });
      if (isNumber(x) || isNumber(y)) moveUnit(this.viewport, unit, { x, y });
      if (isNumber(angle)) rotateUnit(unit, angle);
    }
    // Each element hears one kind, even if several things changed. Width with angle gives 'scale',
    // angle with x gives 'rotate', and x alone gives 'translate'.
    const kind = isNumber(width) || isNumber(height) ? 'scale' : isNumber(angle) ? 'rotate' : 'translate';
    for (const element of elements) element.transformCommit?.(kind);
  }

  /**
   * When `orderData` is given it replaces the table and the other three values are ignored.
   */
  updateLayerTable(this: QCanvas, { layerTag, name, visible, orderData }: LayerAttributes): void {
    // The changes go into a deep copy, so neither the caller's object nor the present table is
    // altered, and `layerMap` becomes a new object on each call.
    const map = cloneDeep(orderData ?? this.layerMap);
    if (!orderData && layerTag) {
      // The name is kept here even when the table has no entry for this tag. `undefined` means
      // unchanged, while an empty name is written.
      if (name !== undefined) this.layerNamesRecord[layerTag] = name;
      const entry = map[layerTag];
      if (entry && name !== undefined) entry.name = name;
      if (entry && visible !== undefined) entry.visible = visible;
    }
    this.layerMap = map;
  }

  /** The selection, or the queried elements, as one block. `angle` is what the frame shall show. */
  updateSelectedAttributes(
    this: QCanvas,
    attributes: ElementRecord,
    query: ElementQuery = 'selected',
    { needRecord = true, isApply = true, action }: { needRecord?: boolean; isApply?: boolean; action?: unknown } = {},
  ): void {
    // A plug-in with its own handler takes the change over completely: the query, `isApply` and
    // `action` don't reach it, and nothing below runs.
    const plugin = this.modeManager.curSubEditMode?.curPlugin;
    if (plugin?.updateDisplayObjectsAttributes) {
      plugin.updateDisplayObjectsAttributes(attributes, { displaysAsGroup: false, needRecord });
      return;
    }
    const { angle } = attributes;
    const turned = isNumber(angle);
    // The transformer gives radians, while attributes are in degrees.
    const present = turned ? (this.transformer.getGroupBounds().rotation * 180) / Math.PI : 0;
    // The turn is passed on as a difference. If the frame stands at 30 degrees and 45 is wanted,
    // the angle handed over is 15.
    this.updateDisplayObjectsAttributes(turned ? { ...attributes, angle: angle - present } : attributes, {
      displayObjectsQuery: query,
      displaysAsGroup: true,
      keepsLocked: true,
      needRecordOperationLog: needRecord,
      isApply,
      action,
    });
    // The frame gets the wanted angle itself, 45 in that example and not the difference of 15.
    if (turned && this.isEnableTransform()) this.transformer.updateGroupboundsRotation(angle);
  }

  /** Plug-ins hear before and after a change by which the letters of texts get other outlines. Call the answer then. */
  announceOutlineChange(
    this: QCanvas,
    elements: SceneElement[],
    attributes: ElementRecord,
    isApply: boolean,
  ): () => void {
    // The three kinds of change are checked separately, each with its own tag. A record that
    // changes both weld and alignment therefore sends two pairs of messages.
    const changesWeld = styleDiffers(elements, attributes, 'isWeld');
    const actionTag = this.startTextMessage(elements, changesWeld, isApply);
    const align = this.sendStartTextAlignMessage(elements, attributes, { isApply });
    const letterCase = this.sendStartChangeTextCaseMessage(elements, attributes, { isApply });
    const ids = idsOf(elements);
    // The same ids are named as added and removed: the elements stay, only their outlines are
    // replaced.
    const end = (tag: string | null) =>
      this.sendOperationMessage(OPERATION_TYPE.WELD, { addIDs: ids, removeIDs: ids }, 'after', tag);
    // Relies on the differences found before the change; they can't be found again once the new
    // style is applied.
    return () => {
      if (align.changeTextAlign) end(align.actionTag);
      if (letterCase.changeCase) end(letterCase.actionTag);
      if (changesWeld) end(actionTag);
    };
  }

  /**
   * The tag is made for every final change, even when the alignment stays the same. The flag alone
   * tells whether an 'after' message is due.
   */
  sendStartTextAlignMessage(
    this: QCanvas,
    elements: SceneElement[],
    attributes: ElementRecord,
    { isApply = false } = {},
  ): { actionTag: string | null; changeTextAlign: boolean } {
    const changeTextAlign = styleDiffers(elements, attributes, 'align');
    return { actionTag: this.startTextMessage(elements, changeTextAlign, isApply), changeTextAlign };
  }

  /**
   * Works like the alignment message, for the switch between upper case and normal letters.
   */
  sendStartChangeTextCaseMessage(
    this: QCanvas,
    elements: SceneElement[],
    attributes: ElementRecord,
    { isApply = false } = {},
  ): { actionTag: string | null; changeCase: boolean } {
    const changeCase = styleDiffers(elements, attributes, 'isUppercase');
    return { actionTag: this.startTextMessage(elements, changeCase, isApply), changeCase };
  }

  /**
   * Sends the 'before' message only if something changes, but returns a tag for each final change.
   * A preview gets null.
   */
  startTextMessage(this: QCanvas, elements: SceneElement[], changes: boolean, isApply: boolean): string | null {
    const actionTag = isApply ? this.generatorRecordId() : null;
    const ids = idsOf(elements);
    if (changes) this.sendOperationMessage(OPERATION_TYPE.WELD, { addIDs: ids, removeIDs: ids }, 'before', actionTag);
    return actionTag;
  }

  /**
   * Gives each query its own attributes, then logs and reports all touched elements together, so
   * one undo step covers them.
   */
  updateMultiObjDisplayStyle(
    this: QCanvas,
    {
      needRecord = true,
      data,
    }: { needRecord?: boolean; data: readonly { query: ElementQuery; attr: ElementRecord }[] },
  ): void {
    // An element found by two queries gets both records, in the order of `data`, but is logged and
    // reported once.
    const touched = new Set<SceneElement>();
    for (const { query, attr } of data)
      for (const element of this.getViewportDisplayObjects(query)) {
        element.parseJSON(attr);
        touched.add(element);
      }
    // If no query finds anything, no empty step is logged.
    if (!touched.size) return;
    const elements = [...touched];
    if (needRecord) this.recordOperationLog(elements);
    const selectedJSON = this.recordsOf(elements);
    this.reportChange({}, { selectedJSON });
    this.emitTransformerCommit({ selectedJSON });
  }

  /** Replaces the edited path, or the path of an element; answers its number of points while it is being edited. */
  updateCurEditorPath(
    this: QCanvas,
    { path, points }: { path?: string; points?: unknown[] },
    { needRecord = false, updateDisplay = 'selected' as ElementQuery } = {},
  ): number {
    // An empty path and an empty list of points count as missing, so an edited path can't be
    // emptied this way.
    if (!path && !points?.length) return 0;
    const mode = this.modeManager.curSubEditMode;
    if (this.subEditMode === SUB_EDIT_MODE.VECTOR_EDITOR && mode?.updateCurEditorPath) {
      // Read before the update, because the log needs the nodes as they were.
      const nodes = mode.getCurEditorPathInfo?.()?.curNodes;
      const count = mode.updateCurEditorPath({ path, points });
      if (needRecord) mode.recordSimplifyPathLog?.(nodes);
      return count;
    }
    // Outside the vector editor only the first element found gets the path. No points are counted
    // here, so the answer is 0.
    const [element] = this.getViewportDisplayObjects(updateDisplay);
    element?.parseJSON({ dPath: path });
    if (element && needRecord) this.recordOperationLog([element]);
    return 0;
  }

  /**
   * Gives undefined when no sub-edit mode is active or the mode has no such method. The three
   * calls after it do nothing in that case.
   */
  getCurEditorPathInfo(this: QCanvas): any {
    return this.modeManager.curSubEditMode?.getCurEditorPathInfo?.();
  }
  recordSimplifyPathLog(this: QCanvas, nodes: unknown): void {
    this.modeManager.curSubEditMode?.recordSimplifyPathLog?.(nodes);
  }
  updateAnchorType(this: QCanvas, type: string): void {
    this.modeManager.curSubEditMode?.updateAnchorType?.(type);
  }
  toggleVectorEditorTool(this: QCanvas, tool: { name: string; args?: unknown }): void {
    this.modeManager.curSubEditMode?.toggleTools?.(tool);
  }

  /** Lets plug-ins record and select what they have changed. */
  execEffectAction(
    this: QCanvas,
    {
      record = {},
      selected = {},
    }: {
      record?: { needRecord?: boolean; displays?: SceneElement[]; type?: string; effectData?: Record<string, unknown> };
      selected?: { autoSelected?: boolean; displays?: SceneElement[] };
    },
  ): void {
    // An empty list counts as a missing one: all interactive elements are then logged or selected.
    const orAll = (displays?: SceneElement[]) => (displays?.length ? displays : this.getInteractiveElements());
    if (record.needRecord)
      this.recordOperationLog(orAll(record.displays), { type: record.type, effectData: record.effectData });
    if (selected.autoSelected) this.updateSelectedByIds(orAll(selected.displays));
  }
}

/** Whether the attributes change this key of the text style on any of the elements. */
function styleDiffers(elements: SceneElement[], { style }: ElementRecord, key: 'isWeld' | 'align' | 'isUppercase') {
  // For the two switches false is a real value, but an empty alignment means no change.
  const value = style?.[key];
  if (key === 'align' ? !value : typeof value !== 'boolean') return false;
  // An element without the key also differs: false against undefined counts as a change.
  return elements.some(element => (element as { style?: ElementRecord }).style?.[key] !== value);
}
