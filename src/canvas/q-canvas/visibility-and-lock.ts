/*
 * Works out whether elements are shown and can be moved, and switches both for a selection or a
 * list of ids. An element's own wish (`visibleState`, `lockState`) is kept apart from the result
 * (`visible`, `enableTransform`), which also depends on the shared `groupMap` and, for visibility,
 * `layerMap`. The toggles first choose one target state for all, write it to the selected groups
 * and the remaining elements, then log and report the change. Recomputing goes through
 * `refreshDisplaysAttr`, while `showInvisible` sets wish and result outright.
 */
import type { ElementRecord, SceneElement } from '../contracts';
import { OPERATION_TYPE } from '../enums';
import { type ElementQuery } from './display-layer';
import type { QCanvas } from './q-canvas';

/** Which of both states to work out anew; a `value` becomes the element's own wish first. */
export interface RefreshParts {
  /**
   * Leaving the key out skips this state altogether; `{}` recomputes the result from the wish
   * already stored.
   */
  visible?: { value?: boolean };
  lock?: { value?: boolean };
}

/** Hides and locks elements and groups. */
export class VisibilityMixin {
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
        // With `visibleState` true in a hidden group, `visible` becomes false but the wish stays
        // true, so recomputing after the group is shown brings the element back. A missing group
        // or layer hides nothing.
        attributes.visible = attributes.visibleState && (group?.visible ?? true) && (layer?.visible ?? true);
      }
      if (lock) {
        attributes.lockState = lock.value ?? element.lockState;
        attributes.enableTransform = !attributes.lockState && (group?.enableTransform ?? true);
      }
      // Elements whose worked-out values all match already are not written to.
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
    // Members of a selected group keep their own wish; the group's flag is switched instead.
    const single = byIds ? elements : this.outsideSelectedGroups(elements);
    const groupTags = byIds ? [] : this.selectedGroupTags;
    // One hidden element among three makes this true, so all three are shown, and the next call
    // hides them. When nothing is found it is false.
    const shown =
      single.some(({ visibleState }) => !visibleState) || groupTags.some(tag => this.groupMap[tag]?.visible === false);
    for (const tag of groupTags) this.setGroupMapAttributesById(tag, { visible: shown });
    this.refreshVisibleState(single, shown);
    this.sendVisibleState(elements, shown);
    this.recordOperationLog(elements, { type: OPERATION_TYPE.UPDATE });
    const selectedJSON = this.recordsOf(elements);
    this.reportChange('visibleState', { selectedJSON });
    return shown;
  }

  /** Locks everything when something is unlocked, else unlocks it. Answers whether locked. */
  toggleLockState(this: QCanvas, query: ElementQuery = 'selected', byIds = false): boolean {
    const elements = this.getViewportDisplayObjects(query);
    const single = byIds ? elements : this.outsideSelectedGroups(elements);
    const groupTags = byIds ? [] : this.selectedGroupTags;
    // A group counts as unlocked unless its `enableTransform` is exactly false, so a missing entry
    // leads to locking.
    const locked =
      single.some(({ lockState }) => !lockState) ||
      groupTags.some(tag => this.groupMap[tag]?.enableTransform !== false);
    for (const tag of groupTags) this.setGroupMapAttributesById(tag, { enableTransform: !locked });
    this.refreshLockState(single, locked);
    this.recordOperationLog(elements);
    const selectedJSON = this.recordsOf(elements);
    this.reportChange('lockState', { selectedJSON });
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
    // Groups and layers must be opened too, or the next recomputation would hide their elements
    // again.
    for (const entry of [...Object.values(this.groupMap), ...Object.values(this.layerMap)]) entry.visible = true;
    const elements = this.getInteractiveElements();
    this.updateDisplayObjectsAttributes(
      { visibleState: true, visible: true },
      { displayObjectsQuery: elements, needRecordOperationLog: false },
    );
    this.recordOperationLog(elements, { type: OPERATION_TYPE.UPDATE });
  }

  /**
   * One movable element is enough, and so is an empty list. An element locked by itself still
   * counts when its group is selected and unlocked.
   */
  isEnableTransform(this: QCanvas, elements: SceneElement[] = this.transformer.selected): boolean {
    if (!elements.length) return true;
    return elements.some(
      ({ enableTransform, groupTag }) =>
        enableTransform || (this.selectedGroupTags.includes(groupTag) && !!this.groupMap[groupTag]?.enableTransform),
    );
  }
}
