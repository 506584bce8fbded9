import type { SceneElement } from '../contracts';
import { ascending, defaultGroupEntry, isGroupTag, newGroupTag, orderStep } from '../grouping';
import type { ElementQuery } from './display-layer';
import type { QCanvas } from './q-canvas';

/** Groups are no containers: their members share a tag and lie next to each other in the drawing order. */
export class GroupsMixin {
  /** Groups elements that an operation has just added. A single one only goes to its place. */
  createGroupByZOrder(this: QCanvas, elements?: SceneElement[], baseOrder = this.curMaxZOrder()): string {
    if (!elements?.length) return '';
    let tag = '';
    if (elements.length === 1) elements[0].zOrder = baseOrder + 1;
    else tag = this.joinGroup(elements, baseOrder);
    this.reportChange('group');
    return tag;
  }

  createGroup(this: QCanvas, query: ElementQuery = 'selected', { needRecord = true, autoSelect = true } = {}): void {
    const elements = this.getViewportDisplayObjects(query);
    if (!elements.length) return;
    const prevSelectedGroupTags = [...this.selectedGroupTags];
    // Whole numbers: there is room between them then.
    this.renumber(this.getInteractiveElements().sort(ascending));
    const front = [...elements].sort(ascending).at(-1)!;
    const group = isGroupTag(front.groupTag) ? this.groupMap[front.groupTag] : undefined;
    const tag = this.joinGroup(elements, group?.zOrder ?? front.zOrder);
    this.clearGroupMap();
    this.refreshDisplayListZOrder();
    this.refreshDisplaysAttr(elements);
    if (autoSelect) this.executeSelect(elements, [tag]);
    this.reportChange('group');
    if (needRecord) this.recordOperationLogWithProps(elements, { prevSelectedGroupTags, nextSelectedGroupTags: [tag] });
  }

  /** What a group hides or locks stays hidden or locked when it leaves the group. */
  keepStateOfGroup(this: QCanvas, elements: readonly SceneElement[]): void {
    for (const element of elements) {
      const group = this.groupMap[element.groupTag];
      if (group?.visible === false) element.parseJSON({ visibleState: false });
      if (group?.enableTransform === false) element.parseJSON({ lockState: true });
    }
  }

  /** Gives the elements a tag in common and numbers them upwards from just above the base. */
  joinGroup(this: QCanvas, elements: readonly SceneElement[], baseOrder: number): string {
    this.keepStateOfGroup(elements);
    const tag = newGroupTag();
    const step = orderStep(elements.length);
    const entry = (this.groupMap[tag] = defaultGroupEntry(tag));
    [...elements].sort(ascending).forEach((element, index) => {
      element.groupTag = tag;
      entry.zOrder = element.zOrder = baseOrder + step * (index + 1);
    });
    return tag;
  }

  breakGroup(this: QCanvas, query: ElementQuery = 'selected', { needEmit = true, needRecord = true } = {}): void {
    const elements = this.getViewportDisplayObjects(query);
    if (!elements.length) return;
    const prevSelectedGroupTags = [...this.selectedGroupTags];
    this.keepStateOfGroup(elements);
    const broken = new Set<string>();
    for (const element of elements) {
      if (this.selectedGroupTags.includes(element.groupTag)) broken.add(element.groupTag);
      element.groupTag = '';
    }
    this.selectedGroupTags = this.selectedGroupTags.filter(tag => !broken.has(tag));
    this.refreshDisplaysAttr(elements);
    this.selected = elements;
    if (needEmit) this.reportChange('group');
    this.clearGroupMap();
    if (needRecord)
      this.recordOperationLogWithProps(elements, { prevSelectedGroupTags, nextSelectedGroupTags: [...broken] });
  }
}
