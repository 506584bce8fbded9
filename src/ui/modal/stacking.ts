import { reactive } from 'vue';

/** The stacking of a page's floating windows: their z-indices, and their ids with the top one first. */
const stack = reactive({ zIndices: new Map<string, number>(), order: [] as string[] });

export function registerWindow(id: string, zIndex: number): void {
  stack.zIndices.set(id, zIndex);
  raiseWindow(id);
}

export function unregisterWindow(id: string): void {
  stack.zIndices.delete(id);
  stack.order = stack.order.filter(other => other !== id);
}

export function raiseWindow(id: string): void {
  if (stack.order[0] !== id) stack.order = [id, ...stack.order.filter(other => other !== id)];
}

/** The z-index that a window takes at its place in the order. */
export function stackedZIndex(id: string): number | undefined {
  const place = stack.order.indexOf(id);
  if (place < 0) return undefined;
  const values = [...stack.zIndices.values()].sort((a, b) => b - a);
  return place === 0 && values[0] === values[1] ? values[0] + 1 : values[place];
}
