/*
 * Tells whether an arranging command may be used while something is edited inside an element. The
 * mode is worked out from the editor state at each question and then looked up in a table of
 * permitted types. Outside these modes the answer is null, which is not a refusal.
 */
import { defineStore } from 'pinia';
import { shallowRef } from 'vue';
import { ALIGN_TYPE, CHANGE_LAYER_TYPE, EDIT_MODE, FLIP_TYPE, SUB_EDIT_MODE } from '@/canvas/enums';
import { useEditorState } from './editor-state';

/**
 * Leads from menu names to the enum values that `CAPABILITIES` lists; `getEnabledByMenuKey`
 * compares with those values.
 */
export const ARRANGE_MENU_KEYS = {
  ARRANGE_LAYER_TOP: CHANGE_LAYER_TYPE.TOP,
  ARRANGE_LAYER_DOWN: CHANGE_LAYER_TYPE.DOWN,
  ARRANGE_LAYER_UP: CHANGE_LAYER_TYPE.UP,
  ARRANGE_LAYER_END: CHANGE_LAYER_TYPE.END,
  ARRANGE_ALIGN_LEFT: ALIGN_TYPE.LEFT,
  ARRANGE_ALIGN_VERTICAL_CENTER: ALIGN_TYPE.VERTICAL_CENTER,
  ARRANGE_ALIGN_RIGHT: ALIGN_TYPE.RIGHT,
  ARRANGE_ALIGN_TOP: ALIGN_TYPE.TOP,
  ARRANGE_ALIGN_HORIZONTAL_CENTER: ALIGN_TYPE.HORIZONTAL_CENTER,
  ARRANGE_ALIGN_BOTTOM: ALIGN_TYPE.BOTTOM,
  ARRANGE_ALIGN_CENTER: ALIGN_TYPE.ALIGN_CENTER,
  ARRANGE_ALIGN_HORIZONTAL_DISTRIBUTE: ALIGN_TYPE.HORIZONTAL_DISTRIBUTE,
  ARRANGE_ALIGN_VERTICAL_DISTRIBUTE: ALIGN_TYPE.VERTICAL_DISTRIBUTE,
  ARRANGE_REFLECT_HORIZONTAL: FLIP_TYPE.FLIP_X,
  ARRANGE_REFLECT_VERTICAL: FLIP_TYPE.FLIP_Y,
} as const;

/**
 * `sides` is what remains after these three, so a member added to `ALIGN_TYPE` counts as a side
 * and becomes permitted in the three modes that use `SIDES`.
 */
const { ALIGN_CENTER, HORIZONTAL_DISTRIBUTE, VERTICAL_DISTRIBUTE, ...sides } = ALIGN_TYPE;
const SIDES = Object.values(sides);
const ORDER = Object.values(CHANGE_LAYER_TYPE);
const FLIPS = Object.values(FLIP_TYPE);

/** What can be arranged while something is edited inside an element. */
const CAPABILITIES = {
  VECTOR_ADD: [],
  VECTOR_EDITOR: SIDES,
  BITMAP_MASK: [],
  TEXT_EDIT: [...ORDER, ...SIDES, ALIGN_CENTER, ...FLIPS],
  COMPOUND_PATH_EDIT: [...SIDES, ALIGN_CENTER, ...FLIPS, HORIZONTAL_DISTRIBUTE, VERTICAL_DISTRIBUTE],
} satisfies Record<string, string[]>;
type EditingMode = keyof typeof CAPABILITIES;

/** Which commands for arranging stay usable while something is edited inside an element, by menu, button or key. */
export const useEditCapStore = defineStore('editingCapabilities', () => {
  const capabilities = shallowRef<Readonly<Record<EditingMode, readonly string[]>>>(CAPABILITIES);

  // The order decides where conditions overlap: adding wins over the bitmap mask, and the vector
  // editor counts as `VECTOR_EDITOR` only when nothing is being added.
  function currentMode(): EditingMode | undefined {
    // Read inside the function, because destructuring a store gives plain values: taken once at
    // setup they would never change.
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
      // An empty list refuses everything: in `BITMAP_MASK` each key gives false. In `TEXT_EDIT`
      // the sides give true and the two distributions false.
      const mode = currentMode();
      return mode ? capabilities.value[mode].includes(key) : null;
    },
  };
});
