import { defineStore } from 'pinia';
import { ref } from 'vue';
import { useEditorState } from './editor-state';

const defaultLiner = () => ({ colNum: 2, colSpace: 1, rowNum: 2, rowSpace: 1 });
const defaultRadial = () => ({ x: 0, y: 0, copies: 8, start: 0, end: 360, step: 45, rotateSelf: true });

/** Parameters of the array tools. */
export const useBatchCreateStore = defineStore('batchCreateStore', () => {
  const liner = ref(defaultLiner());
  const radial = ref(defaultRadial());
  /** The centre follows the selection. */
  function updateRadialCenter(): void {
    const { x, y } = useEditorState().canvas?.selectedGroupBoundCenter ?? {};
    if (Number.isFinite(x) && Number.isFinite(y)) Object.assign(radial.value, { x, y });
  }
  return {
    liner,
    radial,
    updateRadialCenter,
    resetBatchCreateLinerAttrs(): void {
      liner.value = defaultLiner();
    },
    resetBatchCreateRadialAttrs(): void {
      radial.value = defaultRadial();
      updateRadialCenter();
    },
  };
});
