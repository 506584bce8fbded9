import { DEFAULT_LAYER_COLOR } from '@/protocol/canvas-defaults';

interface LayeredElement {
  layerTag?: string;
  layerColor?: string;
}

/** How many layers imported elements lie on; one without a layer gets the default one. */
export function getImportLayerCount(elements: LayeredElement[]): number {
  for (const element of elements)
    if (!element.layerTag) Object.assign(element, { layerTag: DEFAULT_LAYER_COLOR, layerColor: DEFAULT_LAYER_COLOR });
  return new Set(elements.map(element => element.layerTag)).size;
}

export interface LayerRow {
  key: string;
  order: number;
  label: string;
  visible: boolean;
  color: string;
  locked: boolean;
  isLeaf: boolean;
}

/** Layers by colour as rows of a list, the topmost first. */
export function convertToLayerTreeData(
  layers: Record<string, { name: string; order: number; visible?: boolean }>,
): LayerRow[] {
  return Object.entries(layers)
    .map(([color, { name, order, visible = true }]) => ({
      key: color,
      order,
      label: name,
      visible,
      color,
      locked: false,
      isLeaf: true,
    }))
    .sort((a, b) => b.order - a.order);
}

/** Puts the children of groups in place of their group, one level deep. */
export function convertTreeDataToDisplays<Node extends object>(tree: (Node & { children?: Node[] })[]): Node[] {
  return tree.flatMap(node => node.children ?? [node]);
}

interface Box {
  x: number;
  y: number;
  width: number;
  height: number;
}

const TOLERANCE = 0.0099;

/** True when a box lies inside an area, give or take a hair. */
export function collision(box: Box, area: Box): boolean {
  const left = area.x === -Infinity ? 0 : area.x;
  const top = area.y === -Infinity ? 0 : area.y;
  return (
    box.x >= left - TOLERANCE &&
    box.y >= top - TOLERANCE &&
    box.x + box.width <= left + area.width + TOLERANCE &&
    box.y + box.height <= top + area.height + TOLERANCE
  );
}
