import type { ElementRecord, GroupEntry, GroupMap, SceneElement } from '../contracts';
import { BUILD_IN_PLUGIN_EVENT, CANVAS_EVENT, OPERATION_TYPE } from '../enums';
import { byGroupTag, defaultGroupEntry, descending, isGroupTag } from '../grouping';
import { interactiveParts, type ElementQuery } from './display-layer';
import type { QCanvas } from './q-canvas';

/** Which of both states to work out anew; a `value` becomes the element's own wish first. */
export interface RefreshParts {
  visible?: { value?: boolean };
  lock?: { value?: boolean };
}

export interface TreeNode extends ElementRecord {
  children: ElementRecord[] | null;
  allChildren?: ElementRecord[] | null;
}

const LEAF_KEYS = [
  'id',
  'name',
  'groupTag',
  'layerColor',
  'layerTag',
  'type',
  'zOrder',
  'enableTransform',
  'lockState',
  'visible',
  'visibleState',
  'isCompoundPath',
  'text',
] as const;

/** Groups and layers: whether their elements show and may be moved, and the tree that lists them. */
export class GroupLayerMixin {
  // ---- group table

  getGroupMap(this: QCanvas): GroupMap {
    return this.groupMap;
  }

  getSelectedGroupTags(this: QCanvas): string[] {
    return this.selectedGroupTags;
  }

  getPasteGroupMap(this: QCanvas): GroupMap {
    return Object.fromEntries(
      this.selectedGroupTags.flatMap(tag => (this.groupMap[tag] ? [[tag, { ...this.groupMap[tag] }]] : [])),
    );
  }

  addGroupMapItem(this: QCanvas, tag: string): GroupEntry {
    return (this.groupMap[tag] = defaultGroupEntry(tag));
  }

  setGroupMapAttributesById(this: QCanvas, tag: string, attributes: Partial<GroupEntry>): void {
    const entry = this.groupMap[tag] ?? this.addGroupMapItem(tag);
    for (const [key, value] of Object.entries(attributes))
      if (value === undefined) console.warn(`Group ${tag} got no value for "${key}".`);
      else if (Object.hasOwn(entry, key)) Object.assign(entry, { [key]: value });
    const parts: RefreshParts = {};
    if (attributes.visible !== undefined) parts.visible = {};
    if (attributes.enableTransform !== undefined) parts.lock = {};
    if (parts.visible || parts.lock) this.refreshDisplaysAttr(this.getElementsByGroupTag(tag), parts);
  }

  editGroupById(this: QCanvas, tag: string, attributes: Partial<GroupEntry>): void {
    const members = this.getElementsByGroupTag(tag);
    const shown = 'visible' in attributes;
    if (shown) this.notifyVisibleChangedToPlugin(tag, { visible: attributes.visible ?? true });
    this.setGroupMapAttributesById(tag, attributes);
    this.recordOperationLog(members, { type: OPERATION_TYPE.UPDATE });
    const selectedJSON = this.recordsOf(this.getInteractiveElements());
    this.reportChange('groupMapAttributes', false, { selectedJSON });
    if (shown) this.notifyVisibleChangedToPlugin(tag, attributes);
  }

  notifyVisibleChangedToPlugin(this: QCanvas, tag: string, { visible }: Partial<GroupEntry>): void {
    this.sendVisibleState(this.getElementsByGroupTag(tag), visible);
  }

  sendVisibleState(this: QCanvas, elements: SceneElement[], visibleState: boolean | undefined): void {
    this.emit(BUILD_IN_PLUGIN_EVENT.MESSAGE_TO_PLUGIN, {
      eventName: CANVAS_EVENT.DISPLAY_ATTR_CHANGED,
      data: { displayInfo: elements.map(({ id }) => ({ id, attr: { visibleState } })) },
    });
  }

  /** Drops the entries of groups without members. */
  clearGroupMap(this: QCanvas): void {
    const elements = [...this.getInteractiveElements(), ...interactiveParts(this.tempLayer)];
    const used = new Set(elements.map(({ groupTag }) => groupTag));
    this.groupMap = Object.fromEntries(Object.entries(this.groupMap).filter(([tag]) => used.has(tag)));
  }

  getElementsByGroupTag(this: QCanvas, tag: string): SceneElement[] {
    return this.getInteractiveElements().filter(({ groupTag }) => groupTag === tag);
  }

  // ---- visibility and lock

  /** An element shows when it, its group and its layer are to be seen; it moves when neither it nor its group is locked. */
  refreshDisplaysAttr(
    this: QCanvas,
    query: ElementQuery,
    { visible, lock }: RefreshParts = { visible: {}, lock: {} },
  ): void {
    for (const element of this.getViewportDisplayObjects(query)) {
      const group = this.groupMap[element.groupTag];
      const layer = element.layerTag ? this.layerMap[element.layerTag] : undefined;
      const attributes: ElementRecord = {};
      if (visible) {
        attributes.visibleState = visible.value ?? element.visibleState;
        attributes.visible = attributes.visibleState && (group?.visible ?? true) && (layer?.visible ?? true);
      }
      if (lock) {
        attributes.lockState = lock.value ?? element.lockState;
        attributes.enableTransform = !attributes.lockState && (group?.enableTransform ?? true);
      }
      const changes = Object.entries(attributes).some(([key, value]) => element[key as keyof SceneElement] !== value);
      if (changes) element.parseJSON(attributes);
    }
    if (lock) this.refreshLockStyle();
  }

  refreshVisibleState(this: QCanvas, query: ElementQuery = 'selected', value?: boolean): void {
    this.refreshDisplaysAttr(query, { visible: { value } });
  }

  refreshLockState(this: QCanvas, query: ElementQuery = 'selected', value?: boolean): void {
    this.refreshDisplaysAttr(query, { lock: { value } });
  }

  /** Shows everything when something is hidden, else hides it. `byIds`: never touches groups. Answers whether shown. */
  toggleVisibleState(this: QCanvas, query: ElementQuery = 'selected', byIds = false): boolean {
    const elements = this.getViewportDisplayObjects(query);
    const single = byIds ? elements : this.outsideSelectedGroups(elements);
    const groupTags = byIds ? [] : this.selectedGroupTags;
    const shown =
      single.some(({ visibleState }) => !visibleState) || groupTags.some(tag => this.groupMap[tag]?.visible === false);
    for (const tag of groupTags) this.setGroupMapAttributesById(tag, { visible: shown });
    this.refreshVisibleState(single, shown);
    this.sendVisibleState(elements, shown);
    this.recordOperationLog(elements, { type: OPERATION_TYPE.UPDATE });
    const selectedJSON = this.recordsOf(elements);
    this.reportChange('visibleState', true, { selectedJSON });
    return shown;
  }

  /** Locks everything when something is unlocked, else unlocks it. Answers whether locked. */
  toggleLockState(this: QCanvas, query: ElementQuery = 'selected', byIds = false): boolean {
    const elements = this.getViewportDisplayObjects(query);
    const single = byIds ? elements : this.outsideSelectedGroups(elements);
    const groupTags = byIds ? [] : this.selectedGroupTags;
    const locked =
      single.some(({ lockState }) => !lockState) ||
      groupTags.some(tag => this.groupMap[tag]?.enableTransform !== false);
    for (const tag of groupTags) this.setGroupMapAttributesById(tag, { enableTransform: !locked });
    this.refreshLockState(single, locked);
    this.recordOperationLog(elements);
    const selectedJSON = this.recordsOf(elements);
    this.reportChange('lockState', null, { selectedJSON });
    return locked;
  }

  outsideSelectedGroups(this: QCanvas, elements: SceneElement[]): SceneElement[] {
    return elements.filter(({ groupTag }) => !this.selectedGroupTags.includes(groupTag));
  }

  toggleVisibleStateByIds(this: QCanvas, ids: string[]): boolean {
    return this.toggleVisibleState(ids, true);
  }
  toggleLockStateByIds(this: QCanvas, ids: string[]): boolean {
    return this.toggleLockState(ids, true);
  }

  showInvisible(this: QCanvas): void {
    for (const entry of [...Object.values(this.groupMap), ...Object.values(this.layerMap)]) entry.visible = true;
    const elements = this.getInteractiveElements();
    this.updateDisplayObjectsAttributes(
      { visibleState: true, visible: true },
      { displayObjectsQuery: elements, needRecordOperationLog: false },
    );
    this.recordOperationLog(elements, { type: OPERATION_TYPE.UPDATE });
  }

  isEnableTransform(this: QCanvas, elements: SceneElement[] = this.transformer.selected): boolean {
    if (!elements.length) return true;
    return elements.some(
      ({ enableTransform, groupTag }) =>
        enableTransform || (this.selectedGroupTags.includes(groupTag) && !!this.groupMap[groupTag]?.enableTransform),
    );
  }

  // ---- object tree

  getTreeNodesJson(elements: readonly SceneElement[]): ElementRecord[] {
    return elements.map(element => Object.fromEntries(LEAF_KEYS.map(key => [key, (element as ElementRecord)[key]])));
  }

  getTreeNodesJsonByGroupTag(this: QCanvas, tag: string): ElementRecord[] {
    return this.getTreeNodesJson(this.getElementsByGroupTag(tag));
  }

  /** Gathers leaves (or whole records) by group. */
  mergeGroups(this: QCanvas, leaves: readonly ElementRecord[], { needAllChildren = false } = {}): TreeNode[] {
    const selected = new Set(this.selected.map(({ id }) => id));
    const all = needAllChildren ? byGroupTag(this.getInteractiveElements()) : undefined;
    for (const leaf of leaves) {
      leaf.selected = selected.has(leaf.id ?? '');
      leaf.name ??= '';
    }
    return [...byGroupTag(leaves as (ElementRecord & { groupTag: string })[])].map(([tag, members]) => {
      const [first] = members;
      if (!isGroupTag(tag)) {
        const { name, id, ...rest } = first;
        return { name, id, ...rest, isLastSelected: this.lastSelectedKey === id, children: null };
      }
      if (!this.groupMap[tag]) this.addGroupMapItem(tag).zOrder = first.zOrder;
      const entry = this.groupMap[tag];
      return {
        ...entry,
        groupName: entry.groupName || '',
        type: 'GROUP',
        selected: this.selectedGroupTags.includes(tag),
        isLastSelected: this.lastSelectedKey === tag,
        children: members,
        allChildren: all ? this.getTreeNodesJson(all.get(tag) ?? []) : null,
      };
    });
  }

  /** Front elements first; sorts the given list. */
  elementsToTreeJson(this: QCanvas, elements: SceneElement[]): TreeNode[] {
    return this.mergeGroups(this.getTreeNodesJson(elements.sort(descending)), { needAllChildren: true });
  }

  exportCanvasJSONTree(this: QCanvas): TreeNode[] {
    return this.elementsToTreeJson(this.getInteractiveElements());
  }

  /** The elements that lay under the pointer at the last right click. */
  exportPenetrableJSONTree(this: QCanvas): TreeNode[] {
    return this.elementsToTreeJson(this.currentPenetrableTargets.filter(({ destroyed }) => !destroyed));
  }
}
