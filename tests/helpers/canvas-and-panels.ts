/** Lengths and places in tenths of a millimetre. */
export interface Shown {
  /** Groups and single elements, from the front to the back. */
  objects: string[];
  layers: string[];
  /** Place and size of what is selected; nothing while they are being typed. */
  frame: (number | undefined)[];
  /** The selection can be placed by numbers, or there is none. */
  isFree: boolean;
}

/** Runs in a project's page: what the canvas holds, and what the panels say of it. */
export function readCanvasAndPanels(): { canvas: Shown; panels: Shown } {
  const canvas = QCanvasManager.canvas as any;
  const elements = [...canvas.getInteractiveElements()].sort((one, other) => other.zOrder - one.zOrder);
  const keysOf = (selector: string, name: string) =>
    [...document.querySelectorAll<HTMLElement>(selector)].map(row => row.dataset[name]!);
  const keys = [...new Set<string>(elements.map(({ id, groupTag }) => (groupTag.startsWith('g-') ? groupTag : id)))];
  const isSelected = canvas.selected.length > 0;
  const hasFrame = isSelected && !document.activeElement!.closest('.transform-section');
  const { minX, minY, maxX, maxY } = canvas.transformer.worldGroupBounds;
  // The fields round to hundredths first.
  const toTenths = (value: number) => Math.round(Math.round(value * 100) / 10);
  const fieldOf = (name: string) =>
    document.querySelector<HTMLInputElement>(`.transform-section [aria-label="${name}"]`) ?? undefined;
  const readField = (name: string) => {
    const field = fieldOf(name);
    const isShown = field && !field.closest('[inert]') && field.getClientRects().length > 0;
    return isShown ? Math.round(parseFloat(field.value) * 10) : undefined;
  };
  // The list shows a group's elements as rows below it.
  const isListedAlone = (key: string) => keys.includes(key) || !elements.some(({ id }) => id === key);
  return {
    canvas: {
      objects: keys,
      layers: [...new Set<string>(elements.map(({ layerTag }) => layerTag))].sort(),
      frame: hasFrame ? [minX, minY, maxX - minX, maxY - minY].map(toTenths) : [],
      isFree: !isSelected || canvas.isEnableTransform(),
    },
    panels: {
      objects: keysOf('.object-item', 'key').filter(isListedAlone),
      layers: keysOf('[data-layer]', 'layer').sort(),
      frame: hasFrame ? ['X', 'Y', 'W', 'H'].map(readField) : [],
      isFree: !isSelected || !fieldOf('X')?.disabled,
    },
  };
}
