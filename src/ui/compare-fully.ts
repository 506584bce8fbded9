import type { VNode } from 'vue';

/** Has a node compared child by child: its list of dynamic parts no longer tells what changes. */
export function compareFully(node: VNode): void {
  (node as VNode & { dynamicChildren: VNode[] | null }).dynamicChildren = null;
}
