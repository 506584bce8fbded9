/*
 * Works out which rows of the object list show the hover. Trees are flattened into records by key,
 * one for the whole list and one for what is hovered, and the two are compared. updateTreeData has
 * to run before updateHoverData, or groups are measured against old member counts.
 */
import { defineStore } from 'pinia';
import { shallowRef } from 'vue';

export interface TreeItem {
  id: string;
  groupTag?: string;
  children?: TreeItem[] | null;
  isHover?: boolean;
  [field: string]: unknown;
}

/**
 * A node with children must have a groupTag, since that is its key; its members find their group
 * by the same tag.
 */
const keyOf = (node: TreeItem) => (node.children?.length ? node.groupTag! : node.id);

/** What the pointer is over, for the rows of the object list. */
export const useCanvasStore = defineStore('canvasStore', () => {
  const hoverData = shallowRef<Record<string, TreeItem>>({});
  const allTreeDataMap = shallowRef<Record<string, TreeItem>>({});

  function transformTreeData(nodes: readonly TreeItem[]): Record<string, TreeItem> {
    const byKey: Record<string, TreeItem> = {};
    for (const node of nodes) {
      byKey[keyOf(node)] = node;
      if (node.children?.length) Object.assign(byKey, transformTreeData(node.children));
    }
    return byKey;
  }

  /** A whole group shows the hover on its own row, not on its members'. */
  function setHoverData(): void {
    const hovered = hoverData.value;
    const all = allTreeDataMap.value;
    const isWhole = (key = '') =>
      Boolean(hovered[key]?.children?.length) && hovered[key].children!.length === all[key]?.children?.length;
    hoverData.value = Object.fromEntries(
      Object.entries(hovered).map(([key, node]) => {
        // With all 3 members of a group hovered, the group's row is marked and the members' are
        // not. With 2 of 3, the group isn't whole, so those two rows are marked instead.
        const isHover = node.children?.length ? isWhole(key) : !isWhole(node.groupTag);
        // Copies the node, so the mark never lands on the caller's tree.
        return [key, { ...node, isHover }];
      }),
    );
  }

  return {
    hoverData,
    allTreeDataMap,
    transformTreeData,
    setHoverData,
    updateTreeData(nodes: readonly TreeItem[]): void {
      allTreeDataMap.value = transformTreeData(nodes);
    },
    updateHoverData(nodes: readonly TreeItem[]): void {
      hoverData.value = transformTreeData(nodes);
      setHoverData();
    },
  };
});
