/*
 * Gives tests a real application in the document, and reaches into Vue's vnode tree to find
 * components that have no handle of their own.
 */
import { createApp, h, nextTick, shallowReactive } from 'vue';
import type { Component, VNode } from 'vue';

/** Mounts a component for a test; `set` changes its props, `find` gives the vnode of a component by name. */
export async function mount(
  component: Component,
  props: Record<string, unknown> = {},
  slots?: Record<string, unknown>,
) {
  const root = document.createElement('div');
  document.body.appendChild(root);
  const current = shallowReactive({ ...props });
  // Spreading reads every prop inside the render function, so changing or adding one through `set`
  // redraws the component.
  const app = createApp({ render: () => h(component, { ...current }, slots) });
  app.mount(root);
  await nextTick();

  /** The n-th component of that name, depth first. */
  function find(name: string, index = 0): VNode & { props: Record<string, unknown> } {
    const found: VNode[] = [];
    const visit = (node: VNode | null | undefined) => {
      if (!node) return;
      const type = node.type as { name?: string; __name?: string };
      // Plain elements have a string as type and are passed over. Components from single-file
      // sources often carry only `__name`. Case doesn't count.
      if (typeof type === 'object' && (type.name ?? type.__name)?.toLowerCase() === name.toLowerCase())
        found.push(node);
      if (node.component) visit(node.component.subTree);
      if (Array.isArray(node.children)) node.children.forEach(child => visit(child as VNode));
    };
    // Vue sets `_instance` only in development or with devtools enabled; otherwise the tree is
    // taken from the root element.
    visit(app._instance?.subTree ?? (root as unknown as { _vnode: VNode })._vnode);
    if (!found[index]) throw new Error(`No component "${name}"`);
    return found[index] as VNode & { props: Record<string, unknown> };
  }

  return {
    root,
    find,
    async set(patch: Record<string, unknown>) {
      Object.assign(current, patch);
      await nextTick();
    },
    unmount: () => app.unmount(),
  };
}
