import { debounce } from 'lodash-es';
import { nextTick, onScopeDispose, watch } from 'vue';
import { DEFAULT_LAYER_COLOR } from '@/protocol/canvas-defaults';
import { useEditorStore } from '@/project/stores/editor-store';

const PAUSE = 100;

/** New elements go to the layer on which the user works; the list of layers follows the canvas. */
export function followLayers(): void {
  const editor = useEditorStore();
  const layers = () => editor.canvasList.find(({ id }) => id === editor.currentId)?.layerData ?? {};

  const chooseHighest = debounce(() => {
    const { data } = editor.selected;
    if (!data.length) return;
    const known = layers();
    let layer: string | undefined = data[0].layerColor;
    let order = known[layer ?? '']?.order ?? 0;
    for (const { layerTag, layerColor } of data) {
      const own = String(layerTag || layerColor);
      if ((known[own]?.order ?? -1) <= order) continue;
      layer = own;
      order = known[own].order;
    }
    if (layer) editor.current_layer_update({ currentLayer: layer });
  }, PAUSE);
  onScopeDispose(() => chooseHighest.cancel());

  watch(
    () => editor.selected,
    ({ data }) => {
      if (data.length) {
        chooseHighest();
        return;
      }
      const all = editor.allDisplays;
      const current = editor.canvasList.find(({ id }) => id === editor.currentId)?.currentLayer;
      const known = all.find(({ layerTag }) => layerTag === current) ?? all[0];
      // Also told when it stays: a canvas that was opened, or has come back, doesn't know it yet.
      editor.current_layer_update({ currentLayer: known?.layerTag ?? DEFAULT_LAYER_COLOR });
    },
  );

  watch(
    () => editor.treeData,
    () => editor.layer_data_update({ layerData: editor.canvas?.getLayerMapData() ?? {} }),
  );

  watch(
    () => editor.currentId,
    async () => {
      await nextTick();
      editor.updateTree();
    },
  );
}
