/*
 * Carries out what the user does to layers: selecting, hiding, renaming, and moving elements
 * between them. A layer is addressed by its colour, which `elementsOnLayer` turns into the ids of
 * its elements where an action concerns them. Changes go to the canvas of the editor store, and
 * showing, hiding and moving are also reported to the analytics.
 */
import { gtmLayerAndObjectList } from '@/platform/analytics/editor-events';
import { DEFAULT_LAYER_COLOR } from '@/protocol/canvas-defaults';
import { useEditorStore } from '@/project/stores/editor-store';

/** What has no layer of its own lies on the default one. */
export const elementsOnLayer = (color: string): string[] =>
  useEditorStore().allDisplays.flatMap(({ id, layerTag }) =>
    id && (layerTag || DEFAULT_LAYER_COLOR) === color ? id : [],
  );

/**
 * `x` carries the number of layers on the current canvas, 0 when there is none.
 */
export function trackLayers(location: 'layer_panel' | 'right_click_menu' | 'Bottom_bar', type: string): void {
  const { canvasList, currentId } = useEditorStore();
  const layers = canvasList.find(({ id }) => id === currentId)?.layerData ?? {};
  gtmLayerAndObjectList({ mode: 'layer', location, type, x: Object.keys(layers).length });
}

export function selectLayer(color: string): void {
  const editor = useEditorStore();
  editor.exitCanvasAllEditing();
  editor.selectSpecDisplays(elementsOnLayer(color));
}

/**
 * `isVisible` is the state before the toggle: true sends `visible: false` to the canvas and
 * reports "hide".
 */
export function toggleLayerVisible(
  color: string,
  isVisible: boolean,
  location: 'layer_panel' | 'right_click_menu',
): void {
  const editor = useEditorStore();
  editor.exitCanvasAllEditing();
  editor.canvas?.updateDisplayObjectsAttributes(
    { layerAttributes: { layerTag: color, visible: !isVisible } },
    { displayObjectsQuery: elementsOnLayer(color), displaysAsGroup: false },
  );
  trackLayers(location, isVisible ? 'hide' : 'show');
}

export function renameLayer(color: string, name: string): void {
  const editor = useEditorStore();
  editor.canvas?.updateDisplayObjectsAttributes(
    { layerAttributes: { layerTag: color, name } },
    { displayObjectsQuery: [] },
  );
  // `followLayers` answers a new tree by copying the canvas's layer data to the store, which is
  // how the new name gets to the list.
  editor.updateTree();
}

/** What an element says of its layer. */
export interface LayerPlace {
  layerColor: string;
  /**
   * `elementsOnLayer` goes by this one alone: an element that has just a `layerColor` counts as
   * lying on the default layer.
   */
  layerTag: string;
}

/** Puts what is selected on a layer. */
export function moveToLayer(layer: LayerPlace, location: 'right_click_menu' | 'Bottom_bar'): void {
  useEditorStore().canvas?.updateSelectedAttributes(layer);
  trackLayers(location, 'layer_moved');
}
