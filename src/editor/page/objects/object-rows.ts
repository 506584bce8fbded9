import type { ElementRecord } from '@/canvas/model/record';
import type { TreeNode } from '@/canvas/q-canvas/object-tree';
import type { ObjectRow } from '../context-menu/object-row';

export const GROUP = 'GROUP';

/** An element or a group of the object list. */
export interface ListRow extends ObjectRow {
  zOrder: number;
  /** Of its layer; a group has its front-most member's. */
  color?: string;
  /** Key of the group that it is a member of. */
  parent?: string;
  children?: ListRow[];
}

export interface ObjectRows {
  /** Groups and what is in none, front-most first. */
  top: ListRow[];
  byKey: Map<string, ListRow>;
  /** Elements in the order of the list. */
  elements: ElementRecord[];
  /** Keys of what is selected, in the order of the list; wholly selected groups among them. */
  selected: string[];
  lastSelected?: string;
}

export const isGroupRow = ({ type }: ObjectRow): boolean => type === GROUP;

/** The elements that a row stands for. */
export const elementsOf = (row: ListRow): string[] => (row.children ?? [row]).map(({ key }) => key);

function toRow(record: ElementRecord, parent?: string): ListRow {
  const { id, name, zOrder, layerTag, layerColor, type, selected, isCompoundPath, text } = record;
  const { lockState, visibleState, enableTransform, visible } = record;
  return {
    key: id!,
    value: name ?? '',
    zOrder: zOrder ?? 0,
    color: layerTag || layerColor,
    type: type!,
    selected,
    isCompoundPath,
    text,
    lockState,
    visibleState,
    enableTransform,
    visible,
    parent,
  };
}

export function buildRows(tree: readonly TreeNode[]): ObjectRows {
  const rows: ObjectRows = { top: [], byKey: new Map(), elements: [], selected: [] };
  const note = (row: ListRow) => {
    rows.byKey.set(row.key, row);
    if (row.selected) rows.selected.push(row.key);
    return row;
  };
  for (const node of tree) {
    if (node.isLastSelected) rows.lastSelected = node.children ? node.groupTag : node.id;
    if (!node.children) {
      rows.elements.push(node);
      rows.top.push(note(toRow(node)));
      continue;
    }
    const tag = node.groupTag!;
    const { enableTransform, visible, selected } = node;
    const group: ListRow = {
      key: tag,
      value: node.groupName as string,
      type: GROUP,
      selected,
      enableTransform,
      visible,
      zOrder: node.children[0]?.zOrder ?? 0,
      color: node.children[0]?.layerTag || node.children[0]?.layerColor,
    };
    rows.top.push(note(group));
    group.children = node.children.map(member => note(toRow(member, tag)));
    rows.elements.push(...node.children);
  }
  return rows;
}

/** The rows that can be scrolled to: members only while their group is open. */
export const listRows = (top: readonly ListRow[], open: ReadonlySet<string>): ListRow[] =>
  top.flatMap(row => (row.children && open.has(row.key) ? [row, ...row.children] : row));
