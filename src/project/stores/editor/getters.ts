import { computed, type ComputedRef } from 'vue';
import { EDIT_MODE, SUB_EDIT_MODE } from '@/canvas/enums';
import type { ElementRecord } from '@/canvas/model/record';
import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import { useSettingsLocal } from '@/platform/settings';
import { SETTING_CACHE_KEYS } from '@/protocol/settings';
import { QCanvasManager } from '../../canvases/registry';
import { convertTreeDataToDisplays } from '../../layers';
import { neighbours } from '../../neighbours';
import type { CanvasEntry, EditorState } from './state';

/** What the keys belong to at the moment. */
export const SCOPE_TYPES = {
  EDITOR: 'editor',
  IMAGE_PROCESS: 'imageProcess',
  PROCESSING: 'processing',
  IMAGE_TRACING: 'imageTracing',
  OUTLINE: 'outline',
  MODAL: 'modal',
  /** A floating panel whose values are the project's own. */
  EDIT_PANEL: 'editPanel',
  IFRAME: 'iframe',
  FORM_CONTROL: 'formControl',
  TEXT_EDIT: 'textEdit',
  BATCH_TEMPLATE: 'batchTemplate',
  MOCKUP: 'mockup',
} as const;

export const useGridOptions = () => useSettingsLocal(SETTING_CACHE_KEYS.SettingGridConfig);

export const editorGetters = (state: EditorState) => {
  const entry: ComputedRef<CanvasEntry | undefined> = computed(() =>
    state.canvasList.value.find(({ id }) => id === state.currentId.value),
  );
  const isEditingMask = computed(() => state.opMode.value === EDIT_MODE.BITMAP_MASK);
  const isEditingText = computed(() => state.subOpMode.value === SUB_EDIT_MODE.TEXT_EDIT);
  const isEditingVector = computed(() => state.subOpMode.value === SUB_EDIT_MODE.VECTOR_EDITOR);
  const isEditingCompoundPath = computed(() => state.subOpMode.value === SUB_EDIT_MODE.COMPOUND_PATH_EDIT);

  return {
    gridOptions: useGridOptions(),
    /** The engine's canvas, which Vue must not look into. */
    canvas: computed((): QCanvas | undefined => QCanvasManager.getCanvas(state.currentId.value)),
    canvasId: computed(() => state.currentId.value),
    canvasName: computed(() => entry.value?.title),
    canvasIds: computed(() => state.canvasList.value.map(({ id }) => id)),
    layerOrder: computed(() =>
      Object.entries(entry.value?.layerData ?? {})
        .sort(([, one], [, other]) => one.order - other.order)
        .map(([color]) => color),
    ),
    allDisplays: computed((): ElementRecord[] =>
      convertTreeDataToDisplays(state.treeData.value as (ElementRecord & { children?: ElementRecord[] })[]),
    ),
    /** Whoever writes has the text tool. */
    toolInHand: computed(() =>
      isEditingText.value && state.opMode.value === EDIT_MODE.SELECT ? EDIT_MODE.TEXT : state.opMode.value,
    ),
    isEditingMask,
    isEditingText,
    isEditingVector,
    isEditingCompoundPath,
    isEditingMode: computed(
      () => isEditingMask.value || isEditingText.value || isEditingVector.value || isEditingCompoundPath.value,
    ),
    forbidUpdateObjectList: computed(() => {
      if (isEditingMask.value) return true;
      if (!state.subOpMode.value || isEditingText.value) return false;
      const { mode, formModeChanged } = state.subOpModeOtherData.value ?? {};
      return mode !== 'ADD' || Boolean(formModeChanged);
    }),
    currEditorHotkeyScope: computed((): string => {
      if (neighbours.dialogs.mockupVisible) return SCOPE_TYPES.MOCKUP;
      if (neighbours.dialogs.batchTemplateVisible) return SCOPE_TYPES.BATCH_TEMPLATE;
      if (state.imageProcessVisible.value) return SCOPE_TYPES.IMAGE_PROCESS;
      if (state.imageTracingVisible.value) return SCOPE_TYPES.IMAGE_TRACING;
      return isEditingText.value ? SCOPE_TYPES.TEXT_EDIT : SCOPE_TYPES.EDITOR;
    }),
    backgroundEnabled: computed(() => state.currentState.value.hasBackground && state.backgroundVisible.value),
    imageProcessMode: computed(() => state.imageTracingVisible.value || state.imageProcessVisible.value),
  };
};
