import type { SceneElement } from '../contracts';
import { CHANGE_LAYER_TYPE } from '../enums';
import { ascending, descending, isGrouped, isGroupTag, orderStep } from '../grouping';
import { Change } from '../scene';
import type { QCanvas } from './q-canvas';

export interface MoveBeside {
  elements: readonly string[];
  /** The element that they are put next to. */
  target: string;
  /** Else they come to lie behind it. */
  inFront?: boolean;
  /** They become members of the target's group. */
  joins?: boolean;
  /** Nothing but whole groups moves. */
  isGroupMove?: boolean;
}

/** Which element lies in front of which: the higher `zOrder`. */
export class DrawingOrderMixin {
  curMaxZOrder(this: QCanvas): number {
    return this.getInteractiveElements().reduce((highest, { zOrder }) => Math.max(highest, zOrder), 0);
  }

  /** Lets the list of the display layer follow the orders, so that walks meet the elements as they are drawn. */
  refreshDisplayListZOrder(this: QCanvas): void {
    const { displayLayer } = this.viewport;
    displayLayer.children.sort(ascending);
    displayLayer.invalidate(Change.Children);
  }

  /** A group's place is that of its front-most member. */
  refreshGroupOrder(this: QCanvas, elements = this.getInteractiveElements()): void {
    for (const { groupTag, zOrder } of [...elements].sort(ascending)) {
      const entry = this.groupMap[groupTag];
      if (entry) entry.zOrder = zOrder;
    }
  }

  /** Numbers the elements 1, 2, … in the order of the list. Answers those that had another number. */
  renumber(this: QCanvas, list: readonly SceneElement[]): SceneElement[] {
    const changed = list.filter(({ zOrder }, index) => zOrder !== index + 1);
    list.forEach((element, index) => (element.zOrder = index + 1));
    this.refreshGroupOrder([...list]);
    this.refreshDisplayListZOrder();
    return changed;
  }

  topOfSelection(this: QCanvas): { order: number; groupTag: string | null } {
    const [top] = [...this.selected].sort(descending);
    if (!top) return { order: 0, groupTag: null };
    return { order: top.zOrder, groupTag: isGrouped(top) ? top.groupTag : null };
  }

  /** Finds the place of the element that has just been added: in front of the selection, else of everything. */
  updateAllDisplaysOrder(this: QCanvas, skip = false): void {
    const elements = this.getInteractiveElements();
    const last = elements.at(-1);
    if (skip || !last) return;
    if (last.zOrder) this.placeNewElements([last]);
    else {
      let highest = this.curMaxZOrder();
      for (const element of elements) if (!element.zOrder) element.zOrder = ++highest;
    }
    this.renumber(elements.sort(ascending));
  }

  /** Puts several new elements, in their order, in front of the selection, else of everything. */
  placeNewElements(this: QCanvas, added: readonly SceneElement[]): void {
    const fresh = new Set(added);
    const others = this.getInteractiveElements().filter(element => !fresh.has(element));
    // Members of a group that has just been made lie closer together than whole numbers.
    this.renumber(others.sort(ascending));
    const top = this.topOfSelection();
    const step = top.order ? orderStep(added.length) : 1;
    const base = top.order || others.length;
    const joined = top.groupTag && !this.selectedGroupTags.includes(top.groupTag) ? top.groupTag : undefined;
    if (joined) this.keepStateOfGroup(added);
    [...added].sort(ascending).forEach((element, index) => {
      element.zOrder = base + step * (index + 1);
      if (joined) element.groupTag = joined;
    });
  }

  changeSelectedLayer(this: QCanvas, type: string, needRecord = true): void {
    if (!Object.hasOwn(CHANGE_LAYER_TYPE, type) || !this.selected.length) return;
    const arrange = new Arrangement(this.getInteractiveElements(), this.selected, this.selectedGroupTags);
    const changed = this.renumber(arrange.run(type as CHANGE_LAYER_TYPE));
    this.reportChange('zOrder');
    // Every record holds the order of all: those that kept their number needn't be written again.
    if (needRecord) this.recordOperationLog(changed);
  }

  /** As the object list does it. */
  updateDisplaysZOrderAfterZOrder(
    this: QCanvas,
    { elements, target, inFront = false, joins = false, isGroupMove = false }: MoveBeside,
  ): void {
    const all = this.getInteractiveElements().sort(ascending);
    const wanted = new Set(elements);
    const moved = all.filter(({ id }) => wanted.has(id));
    if (!moved.length) return;
    // As above, there must be room beside the target.
    const changedBefore = this.renumber(all);
    const neighbour = all.find(({ id }) => id === target);
    let below = this.curMaxZOrder();
    if (neighbour && inFront) below = neighbour.zOrder;
    else if (neighbour) below = (joins ? neighbour : backmostOfGroup(neighbour, all)).zOrder - 1;

    const joined = joins ? neighbour?.groupTag : undefined;
    let changingGroup: SceneElement[] = [];
    if (joined) changingGroup = moved.filter(({ groupTag }) => groupTag !== joined);
    else if (!isGroupMove) changingGroup = leavingTheirGroup(moved, all, this.selectedGroupTags);
    this.keepStateOfGroup(changingGroup);
    for (const element of changingGroup) element.groupTag = joined ?? '';

    const step = orderStep(moved.length);
    moved.forEach((element, index) => (element.zOrder = below + step * (index + 1)));
    this.clearGroupMap();
    this.refreshDisplaysAttr(moved);
    const changed = this.renumber(all.sort(ascending));
    // A selected group may have lost a member that isn't selected, or got one.
    const selected = [...this.selected];
    const whole = this.wholeGroupsIn(selected);
    this.executeSelect(
      selected,
      this.selectedGroupTags.filter(tag => whole.includes(tag)),
    );
    this.recordOperationLog([...new Set([...moved, ...changedBefore, ...changed])]);
    this.reportChange('zOrder');
  }
}

const membersOf = (groupTag: string, elements: readonly SceneElement[]) =>
  elements.filter(element => element.groupTag === groupTag);

/** The element itself when it is in no group. */
function backmostOfGroup(element: SceneElement, sorted: readonly SceneElement[]): SceneElement {
  return isGrouped(element) ? membersOf(element.groupTag, sorted)[0] : element;
}

/** A selected group keeps its members, and so does one that is moved as a whole, unless it has only one. */
function leavingTheirGroup(
  moved: readonly SceneElement[],
  all: readonly SceneElement[],
  selectedGroups: readonly string[],
): SceneElement[] {
  return moved.filter(element => {
    if (!isGrouped(element) || selectedGroups.includes(element.groupTag)) return false;
    const count = membersOf(element.groupTag, moved).length;
    return count === 1 || count < membersOf(element.groupTag, all).length;
  });
}

/**
 * The arrange commands on a list of elements. Members of a group that is only partly selected never leave it; all others
 * step over whole groups.
 */
class Arrangement {
  readonly #list: SceneElement[];
  readonly #selected: SceneElement[];
  readonly #isSelected: Set<SceneElement>;
  /** What is selected as a whole: nothing selected steps over it. */
  readonly #moving: Set<SceneElement>;
  /** The numbers at the start of the command. */
  readonly #order: Map<SceneElement, number>;

  constructor(
    list: readonly SceneElement[],
    selected: readonly SceneElement[],
    readonly wholeGroups: readonly string[],
  ) {
    this.#list = [...list].sort(ascending);
    this.#selected = [...selected].sort(ascending);
    this.#isSelected = new Set(selected);
    this.#moving = new Set(selected.filter(element => !isGrouped(element) || this.#isWhole(element)));
    this.#order = new Map(this.#list.map(element => [element, element.zOrder]));
  }

  run(type: CHANGE_LAYER_TYPE): SceneElement[] {
    const down = type === CHANGE_LAYER_TYPE.DOWN || type === CHANGE_LAYER_TYPE.END;
    if (down) {
      this.#list.reverse();
      this.#selected.reverse();
    }
    if (type === CHANGE_LAYER_TYPE.UP || type === CHANGE_LAYER_TYPE.DOWN)
      for (const element of [...this.#selected].reverse()) this.#step(element);
    else this.#toEnd(down ? -1 : 1);
    return down ? this.#list.reverse() : this.#list;
  }

  /** One place further along the list. */
  #step(element: SceneElement): void {
    const own = this.#list.indexOf(element);
    for (let i = own + 1; i < this.#list.length; i++) {
      const past = !this.#moving.has(this.#list[i]) && this.#placeBeyond(element, this.#list[i]);
      if (!past) continue;
      const position = this.#list.indexOf(past);
      this.#list.splice(own, 1);
      this.#list.splice(position, 0, element);
      return;
    }
  }

  /** The element behind which a step over `other` ends; nothing when there is no such step. */
  #placeBeyond(element: SceneElement, other: SceneElement): SceneElement | undefined {
    const lastOfGroup = () => this.#list.findLast(({ groupTag }) => groupTag === other.groupTag);
    if (!isGrouped(element)) return isGrouped(other) ? lastOfGroup() : other;
    if (this.#isSelected.has(other)) return undefined;
    if (this.#isWhole(element)) return isGrouped(other) ? lastOfGroup() : other;
    return other.groupTag === element.groupTag ? other : undefined;
  }

  #toEnd(direction: number): void {
    const movedInGroup = new Map<string, number>();
    for (const element of this.#selected) {
      const { groupTag } = element;
      if (!isGroupTag(groupTag) || this.#isWhole(element)) {
        this.#list.splice(this.#list.indexOf(element), 1);
        this.#list.push(element);
        continue;
      }
      const end = this.#list.findLast(other => other.groupTag === groupTag && !this.#isSelected.has(other));
      if (!end || (this.#order.get(end)! - this.#order.get(element)!) * direction <= 0) continue;
      const offset = movedInGroup.get(groupTag) ?? 0;
      const position = this.#list.indexOf(end) + offset;
      this.#list.splice(this.#list.indexOf(element), 1);
      this.#list.splice(position, 0, element);
      movedInGroup.set(groupTag, offset + 1);
    }
  }

  #isWhole({ groupTag }: SceneElement): boolean {
    return this.wholeGroups.includes(groupTag);
  }
}
