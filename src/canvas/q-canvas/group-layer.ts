/*
 * Holds the table from group tag to entry and keeps the members in step with it. Membership lies
 * in the elements' own `groupTag`, so members are found by searching the elements. Attribute
 * changes pass through setGroupMapAttributesById, which refreshes the members concerned;
 * editGroupById puts a history step and notices to plugins around it.
 */
import type { GroupEntry, GroupMap, SceneElement } from '../contracts';
import { BUILD_IN_PLUGIN_EVENT, CANVAS_EVENT, OPERATION_TYPE } from '../enums';
import { defaultGroupEntry } from '../grouping';
import { interactiveParts } from './display-layer';
import type { QCanvas } from './q-canvas';
import type { RefreshParts } from './visibility-and-lock';

/** The table of groups: what they are called, and whether they show and may be moved. */
export class GroupLayerMixin {
  getGroupMap(this: QCanvas): GroupMap {
    return this.groupMap;
  }

  getSelectedGroupTags(this: QCanvas): string[] {
    return this.selectedGroupTags;
  }

  /**
   * The entries are copied, so later changes to a group's attributes don't reach the result. Tags
   * without an entry are left out.
   */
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
    // Just keys that the entry already has are taken over; others are dropped silently. `false`
    // counts as a value, `undefined` doesn't.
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
    // The log is written after the entry and its members have changed, so the step describes the
    // new state.
    this.recordOperationLog(members, { type: OPERATION_TYPE.UPDATE });
    const selectedJSON = this.recordsOf(this.getInteractiveElements());
    this.reportChange('groupMapAttributes', { selectedJSON });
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
    // Elements in the temp layer count as members too; without them, their groups would lose their
    // entries here.
    const elements = [...this.getInteractiveElements(), ...interactiveParts(this.tempLayer)];
    const used = new Set(elements.map(({ groupTag }) => groupTag));
    // A new table replaces the old one, so a reference taken earlier from getGroupMap no longer
    // follows the canvas.
    this.groupMap = Object.fromEntries(Object.entries(this.groupMap).filter(([tag]) => used.has(tag)));
  }

  getElementsByGroupTag(this: QCanvas, tag: string): SceneElement[] {
    return this.getInteractiveElements().filter(({ groupTag }) => groupTag === tag);
  }
}
