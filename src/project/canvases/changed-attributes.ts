/**
 * Classifies what a canvas event reports as changed, which may be one attribute name, a list of
 * names or an object with names as keys. The exported predicates look for particular names in any
 * of these forms; null contains none.
 */
const has = (changed: unknown, name: string): boolean =>
  changed === name ||
  (Array.isArray(changed)
    ? changed.includes(name)
    : typeof changed === 'object' && !!changed && Object.hasOwn(changed, name));

export const changesText = (changed: unknown): boolean => has(changed, 'text');

export function changesLayer(changed: any): boolean {
  const layer = changed?.layerAttributes;
  return (
    has(changed, 'layerColor') ||
    has(changed, 'layerTag') ||
    has(layer, 'layerTag') ||
    has(layer, 'name') ||
    !!layer?.orderData
  );
}

/** Changes of order and visibility, which leave the shapes as they are. */
export function isArrangement(changed: unknown): boolean {
  // Both names are required: `visible` alone is no arrangement.
  const visibility = has(changed, 'visible') && has(changed, 'visibleState');
  return changed === 'all' || has(changed, 'layerTag') || has(changed, 'layerAttributes') || visibility;
}
