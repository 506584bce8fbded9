import { defineStore } from 'pinia';
import { ref } from 'vue';
import { EDIT_MODE, SUB_EDIT_MODE } from '@/canvas/enums';
import { useEditorState } from './editor-state';

export const ARRANGE_MENU_KEYS = {
  ARRANGE_LAYER_TOP: 'TOP',
  ARRANGE_LAYER_DOWN: 'DOWN',
  ARRANGE_LAYER_UP: 'UP',
  ARRANGE_LAYER_END: 'END',
  ARRANGE_ALIGN_LEFT: 'alignToLeft',
  ARRANGE_ALIGN_VERTICAL_CENTER: 'alignToVerticalCenter',
  ARRANGE_ALIGN_RIGHT: 'alignToRight',
  ARRANGE_ALIGN_TOP: 'alignToTop',
  ARRANGE_ALIGN_HORIZONTAL_CENTER: 'alignToHorizontalCenter',
  ARRANGE_ALIGN_BOTTOM: 'alignToBottom',
  ARRANGE_ALIGN_CENTER: 'alignCenter',
  ARRANGE_ALIGN_HORIZONTAL_DISTRIBUTE: 'horizontalDistribute',
  ARRANGE_ALIGN_VERTICAL_DISTRIBUTE: 'verticalDistribute',
  ARRANGE_REFLECT_HORIZONTAL: 'flipX',
  ARRANGE_REFLECT_VERTICAL: 'flipY',
} as const;

const SIDES = [
  'alignToLeft',
  'alignToVerticalCenter',
  'alignToRight',
  'alignToTop',
  'alignToHorizontalCenter',
  'alignToBottom',
];
const ORDER = ['TOP', 'DOWN', 'UP', 'END'];
const FLIPS = ['flipX', 'flipY'];

/** Which commands for arranging stay usable while something is edited inside an element, by menu, button or key. */
export const useEditCapStore = defineStore('editingCapabilities', () => {
  const capabilities = ref<Record<string, string[]>>({
    VECTOR_ADD: [],
    VECTOR_EDITOR: SIDES,
    BITMAP_MASK: [],
    TEXT_EDIT: [...ORDER, ...SIDES, 'alignCenter', ...FLIPS],
    COMPOUND_PATH_EDIT: [...SIDES, 'alignCenter', ...FLIPS, 'horizontalDistribute', 'verticalDistribute'],
  });

  function currentMode(): string | undefined {
    const { opMode, subOpMode, subOpModeOtherData } = useEditorState();
    const isAdding = subOpModeOtherData?.mode === 'ADD';
    if (subOpMode === SUB_EDIT_MODE.VECTOR_EDITOR && !isAdding) return 'VECTOR_EDITOR';
    if (isAdding) return 'VECTOR_ADD';
    if (opMode === EDIT_MODE.BITMAP_MASK) return 'BITMAP_MASK';
    if (subOpMode === SUB_EDIT_MODE.TEXT_EDIT) return 'TEXT_EDIT';
    return subOpMode === SUB_EDIT_MODE.COMPOUND_PATH_EDIT ? 'COMPOUND_PATH_EDIT' : undefined;
  }

  return {
    capabilities,
    /** Null lets the menu decide alone. */
    getEnabledByMenuKey(key: string): boolean | null {
      const mode = currentMode();
      return mode ? capabilities.value[mode].includes(key) : null;
    },
  };
});
