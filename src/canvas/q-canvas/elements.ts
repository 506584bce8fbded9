import type { MatrixLike } from '@/geometry/matrix';
import type { ElementRecord, GradientLineStop, GroupMap, SceneElement } from '../contracts';
import { ALIGN_TYPE, BUILD_IN_PLUGIN_EVENT, CANVAS_EVENT, DISPLAY_CONTAINER, OPERATION_TYPE } from '../enums';
import { ascending, byGroupTag, defaultGroupEntry, newGroupTag } from '../grouping';
import { createDisplayByType } from '../model/kinds';
import { copyOfRecord } from '../model/record';
import type { SceneNode } from '../scene';
import { GradientEditor } from '../tools/gradient-editor';
import { calculateGroupOrientedBounds } from '../tools/transformer/measure';
import { type ElementQuery, idsOf } from './display-layer';
import { moveCornerTo, setMatrixWithin } from './element-placement';
import type { QCanvas } from './q-canvas';

export interface AddByJSONOptions {
  /** Give every element a new id; its old one becomes `sourceId`. */
  createNewID?: boolean;
  /** Elements leave their groups, but for those of `groupTags`, which get new tags. */
  createNewGroupTag?: boolean;
  groupTags?: readonly string[];
  container?: string;
  ignoreUpdateZOrder?: boolean;
  needEmit?: boolean;
  fromProjectInit?: boolean;
  formHistory?: boolean;
}

export interface RemoveOptions {
  deepDestroy?: boolean;
  actionTag?: string | null;
  forceUploadCloud?: boolean;
  [key: string]: unknown;
}

/** Makes elements from records, moves them and takes them away again. */
export class ElementsMixin {
  /** Builds elements that are on no canvas yet. What can't be built is left out. */
  createDisplayByJSON(
    this: QCanvas,
    records: readonly ElementRecord[],
    createNewID = false,
    createNewGroupTag = true,
    groupTags: readonly string[] = [],
  ): SceneElement[] {
    const { viewType, hoverColor } = this.configManager.displayConfig;
    const elements = records.flatMap(record => {
      const own = createNewID ? copyOfRecord(record) : record;
      return this.buildElement({ ...own, viewType, hoverColor }) ?? [];
    });
    if (createNewGroupTag) this.regroupCopies(elements, groupTags, this.groupMap);
    return elements;
  }

  /** One element from its record, at the place that the record names. */
  buildElement(this: QCanvas, record: ElementRecord): SceneElement | null {
    const { matrixByViewport, ...own } = record;
    const element = createDisplayByType<SceneElement>(own.type ?? '', own);
    if (!element) return null;
    this.tempLayer.addChild(element);
    if (matrixByViewport) setMatrixWithin(element, this.viewport, matrixByViewport, own.localSkew);
    else moveCornerTo(element, this.viewport, { x: own.x ?? 0, y: own.y ?? 0 }, own.localSkew);
    this.tempLayer.removeChild(element);
    return element;
  }

  /** Copies never join the groups of their originals: kept groups get a tag and an entry of their own. */
  regroupCopies(this: QCanvas, elements: SceneElement[], keptTags: readonly string[], entries: GroupMap): void {
    const kept = elements.filter(({ groupTag }) => keptTags.includes(groupTag));
    const others = elements.filter(element => !kept.includes(element));
    this.keepStateOfGroup(others);
    for (const element of others) element.groupTag = '';
    for (const [oldTag, members] of byGroupTag(kept)) {
      const groupTag = newGroupTag();
      for (const member of members) member.groupTag = groupTag;
      this.groupMap[groupTag] = { ...(entries[oldTag] ?? defaultGroupEntry(groupTag)), groupTag };
    }
    for (const element of elements) this.keepStateOfOrigin(element);
  }

  /** A group or layer of another canvas that has hidden or locked the element isn't here to go on with that. */
  keepStateOfOrigin(this: QCanvas, element: SceneElement): void {
    const group = this.groupMap[element.groupTag] ?? defaultGroupEntry('');
    const isLayerShown = this.layerMap[element.layerTag ?? '']?.visible ?? true;
    if (!element.visible && group.visible && isLayerShown) element.visibleState = false;
    if (!element.enableTransform && group.enableTransform) element.lockState = true;
  }

  addDisplayToContainerByJSON(
    this: QCanvas,
    records: readonly ElementRecord[],
    options: AddByJSONOptions = {},
  ): SceneElement[] {
    const { createNewID, createNewGroupTag, groupTags, container = DISPLAY_CONTAINER.VIEWPORT } = options;
    // A drag that is going on is a step before, to which undo leads back: that was without them. What only comes late
    // belongs to every state, as if it had been there from the beginning.
    if (!options.fromProjectInit) this.transformer.endDrag();
    const elements = this.createDisplayByJSON(records, createNewID, createNewGroupTag, groupTags);
    elements.sort(ascending);
    if (container === DISPLAY_CONTAINER.TEMP_LAYER) {
      this.beforeAddToDisplayLayer(elements);
      for (const element of elements) this.tempLayer.addChild(element);
      return elements;
    }
    for (const element of elements)
      this.addToDisplayLayer(element, { autoSelected: false, ignoreUpdateZOrder: true, ignoreAfterHook: true });
    if (!options.ignoreUpdateZOrder && elements.length) {
      this.placeNewElements(elements);
      this.renumber(this.getInteractiveElements().sort(ascending));
    }
    this.afterAddToDisplayLayer(elements, options);
    return elements;
  }

  removeElements(
    this: QCanvas,
    query: ElementQuery = 'selected',
    needRecord = false,
    needEmit = true,
    options: RemoveOptions = {},
  ): string[] | null {
    const { deepDestroy: _deepDestroy, actionTag, ...extra } = options;
    const elements = this.getViewportDisplayObjects(query);
    if (!elements.length) {
      console.warn('There are no elements to be destroyed.');
      return null;
    }
    const ids = idsOf(elements);
    const records = this.recordsOf(elements);
    const curAttributes = new Map(needRecord ? elements.map(element => [element.id, this.snapshotOf(element)]) : []);
    const selectedGroupTags = [...this.selectedGroupTags];
    // The last first: each is looked for from the end.
    for (const element of elements.toReversed()) this.removeDisplay(element);
    this.forgetRemoved();

    if (needEmit) {
      this.emit(CANVAS_EVENT.DISPLAYS_REMOVED, records, { canvasId: this.id, ...extra });
      this.emit(BUILD_IN_PLUGIN_EVENT.MESSAGE_TO_PLUGIN, {
        eventName: CANVAS_EVENT.DISPLAYS_REMOVED,
        data: { removeEles: records },
      });
    }
    if (needRecord)
      this.recordFinalOperationLog(
        {
          allIDs: new Set(idsOf(this.getInteractiveElements())),
          curIDs: new Set(ids),
          curAttributes,
          selectedIDs: ids,
          selectedGroupTags,
          type: OPERATION_TYPE.DELETE,
        },
        { needRecord: true, actionTag },
      );
    return ids;
  }

  /** Layers that are empty now, and what was selected of the elements that have gone. */
  forgetRemoved(this: QCanvas): void {
    const used = new Set(this.getInteractiveElements().map(({ layerTag }) => layerTag));
    if (Object.keys(this.layerMap).some(tag => !used.has(tag)))
      this.layerMap = Object.fromEntries(Object.entries(this.layerMap).filter(([tag]) => used.has(tag)));
    const { transformer } = this;
    if (transformer.selected.some(({ destroyed }) => destroyed)) {
      transformer.selected = transformer.selected.filter(({ destroyed }) => !destroyed);
      const tags = new Set(transformer.selected.map(({ groupTag }) => groupTag));
      this.selectedGroupTags = this.selectedGroupTags.filter(tag => tags.has(tag));
    }
  }

  removeSelected(this: QCanvas, { needEmit = true, needRecord = true } = {}): void {
    if (this.modeManager.curSubEditMode) {
      this.modeManager.removeSelected();
      return;
    }
    const elements = this.transformer.filterTransformDisplays();
    if (!elements.length) return;
    this.transformer.endDrag();
    const actionTag = this.generatorRecordId();
    const ids = this.removeElements(elements, needRecord, needEmit, { actionTag });
    if (ids)
      this.emit(BUILD_IN_PLUGIN_EVENT.MESSAGE_TO_PLUGIN, {
        eventName: CANVAS_EVENT.DISPLAYS_REMOVED,
        data: { removeEles: ids.map(id => ({ id })), actionTag },
      });
  }

  updateDisplaysMatrix(
    this: QCanvas,
    query: ElementQuery,
    entries: readonly { displayId: string; matrix: MatrixLike }[],
    { needRecord = false, autoSelected = false } = {},
  ): void {
    const displays = this.getViewportDisplayObjects(query);
    for (const element of displays) {
      const entry = entries.find(({ displayId }) => displayId === element.id);
      if (entry) element.setFromMatrix(element.localTransform.clone().prepend(entry.matrix));
    }
    if (needRecord) this.reportCommit({ type: 'matrix', displays });
    if (autoSelected) this.updateSelectedByIds(displays);
  }

  // ---- commands on the selection

  align(this: QCanvas, type: string): void {
    if (!Object.values<string>(ALIGN_TYPE).includes(type)) return;
    const plugin = this.modeManager.curSubEditMode?.curPlugin;
    if (plugin?.align) {
      plugin.align(type);
      return;
    }
    if (!this.selected.length || !this.isEnableTransform()) return;
    const group = [...byGroupTag(this.selected).values()].map(members => (members.length > 1 ? members : members[0]));
    this.alignController.execute({
      type,
      group,
      // The frame stays turned after an angle was typed; places are upright.
      groupBounds: calculateGroupOrientedBounds(this.selected, 0).innerBounds,
      viewport: this.viewport,
      canMove: element => this.transformer.checkEnableTransform(element),
      withShiftKey: this.isMutilSelectWithShift,
      isFrameSelectMode: this.isFrameSelectMode,
    });
    this.reportChange('matrix');
    this.reportCommit({ type: 'matrix' });
    this.isMutilSelectWithShift = false;
    this.isFrameSelectMode = false;
  }

  /** Starts the on-canvas gradient editor for the selection. */
  initScaleLine(this: QCanvas, stops: GradientLineStop[], isStroke: boolean): SceneNode | null {
    if (!this.selected.length) return null;
    const editor = new GradientEditor(this.selected, stops, isStroke, this.viewport);
    const attr = { paintType: 'gradient' };
    const selectedJSON = this.recordsOf(this.selected);
    this.reportChange(attr, { selectedJSON });
    this.emitTransformerCommit({ attr, selectedJSON });
    return editor;
  }
}
