/*
 * Turns canvas elements into plain records and folds these into a tree one level deep, for lists
 * and exports. The exports pick their elements, sort them front first, copy a fixed set of keys
 * from each and hand the copies to `mergeGroups`. That step adds the selection state from the
 * canvas and gives each group tag one node with its members as children.
 */
import type { ElementRecord, SceneElement } from '../contracts';
import { byGroupTag, descending, isGroupTag } from '../grouping';
import type { QCanvas } from './q-canvas';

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

/** The elements within their groups, as lists show them. */
export class ObjectTreeMixin {
  getTreeNodesJson(elements: readonly SceneElement[]): ElementRecord[] {
    return elements.map(element => Object.fromEntries(LEAF_KEYS.map(key => [key, (element as ElementRecord)[key]])));
  }

  getTreeNodesJsonByGroupTag(this: QCanvas, tag: string): ElementRecord[] {
    return this.getTreeNodesJson(this.getElementsByGroupTag(tag));
  }

  /** Gathers leaves (or whole records) by group. */
  mergeGroups(this: QCanvas, leaves: readonly ElementRecord[], { needAllChildren = false } = {}): TreeNode[] {
    const selected = new Set(this.selected.map(({ id }) => id));
    // Grouped once up front, so that `allChildren` can also hold members that are missing from
    // `leaves`, as when the pointer hit one element of a larger group.
    const all = needAllChildren ? byGroupTag(this.getInteractiveElements()) : undefined;
    for (const leaf of leaves) {
      // Written into the given records themselves, so callers that pass whole records see
      // `selected` and `name` change on them.
      leaf.selected = selected.has(leaf.id ?? '');
      leaf.name ??= '';
    }
    return [...byGroupTag(leaves as (ElementRecord & { groupTag: string })[])].map(([tag, members]) => {
      const [first] = members;
      if (!isGroupTag(tag)) {
        const { name, id, ...rest } = first;
        return { name, id, ...rest, isLastSelected: this.lastSelectedKey === id, children: null };
      }
      // The code below reads the entry, so a tag without one gets it here, with the `zOrder` of
      // the first member, which is the front one when the list came sorted.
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
    // `filter` also makes a new array, so the sort in place leaves the order of
    // `currentPenetrableTargets` alone.
    return this.elementsToTreeJson(this.currentPenetrableTargets.filter(({ destroyed }) => !destroyed));
  }
}
