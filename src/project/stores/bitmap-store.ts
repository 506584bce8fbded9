import { defineStore } from 'pinia';
import { computed, ref, shallowRef } from 'vue';
import type { EditablePicture } from '@/canvas/q-canvas/image-process';
import { delay } from '@/platform/async';
import { QCanvasManager } from '../canvases/registry';
import { neighbours } from '../neighbours';
import { useEditorState } from './editor-state';
import { useImageTracing } from './image-tracing';
import { useAreaSelection } from './area-selection';

/** The tools that work on one picture in a dialog of their own. */
export const ImageTool = {
  Edit: 'edit',
  Crop: 'crop',
  Trace: 'trace',
  Cutout: 'cutout',
  SelectArea: 'selectArea',
  None: '',
} as const;
export type ImageTool = (typeof ImageTool)[keyof typeof ImageTool];

/** What can run on a bitmap. */
export const BITMAP_ACTION_TYPE = {
  IMAGE_PROCESS_NEW: 'imageProcess_new',
  IMAGE_TRACING_NEW: 'imageTracing_new',
  IMAGE_FILTER: 'filter',
  IMAGE_ADJUST: 'imageAdjust',
  IMAGE_CROP: 'imageCrop',
  MASK_EDIT_PANEL: 'maskEdit_panel',
  MASK_RELEASE_PANEL: 'maskRelease_panel',
  IMAGE_CUTOUT: 'Cutout',
  IMAGE_ENHANCE: 'enhanceTool',
  COLOR_ENGRAVE_IMG_CUT: 'colorSplit',
} as const;
export type BITMAP_ACTION_TYPE = (typeof BITMAP_ACTION_TYPE)[keyof typeof BITMAP_ACTION_TYPE];

/** Which picture tool is open and on what, and what runs on which bitmap. */
export const useBitmapStore = defineStore('bitmapStore', () => {
  const activeTool = ref<ImageTool>(ImageTool.None);
  const picture = shallowRef<EditablePicture>();
  /** The result is on its way into the drawing. */
  const isSaving = ref(false);
  const activeImageProcessTab = ref('basicFilter');
  const aiFilterList = ref<unknown[]>([]);
  /** By element id. */
  const imageProcessStatusMap = ref<Record<string, string | undefined>>({});
  /** Of the tool canvas, on which mock-ups are shown. */
  const currentState = ref({ scaled: 1 });
  const minZoom = ref(0);
  const enableUndo = ref(false);
  const enableRedo = ref(false);

  const isOpen = (tool: ImageTool) => computed(() => activeTool.value === tool);

  /** While one action runs on the selected bitmap, only that one and the adjustments can be chosen. */
  const functionDisabledMap = computed(() => {
    const running = imageProcessStatusMap.value[useEditorState().selected.data[0]?.id ?? ''];
    const isDisabled = (action: string) =>
      action !== BITMAP_ACTION_TYPE.IMAGE_ADJUST && Boolean(running) && running !== action;
    return Object.fromEntries(Object.values(BITMAP_ACTION_TYPE).map(action => [action, isDisabled(action)])) as Record<
      BITMAP_ACTION_TYPE,
      boolean
    >;
  });

  /** The dialog opens with the picture already there. */
  async function openTool(tool: ImageTool): Promise<void> {
    const { canvas } = QCanvasManager;
    if (!canvas || activeTool.value) return;
    canvas.finishCurMode();
    // A cut-out leaves adjustments and mask to the bitmap, and can be gone on with later.
    const taken = await (tool === ImageTool.Cutout ? canvas.takeLoadedPicture() : canvas.takePicture());
    // A large one takes a moment. What is done to a picture that has gone, or lies elsewhere now, would be lost.
    const isThere = taken && canvas === QCanvasManager.canvas && canvas.getElementById(taken.id);
    if (!isThere || activeTool.value) return;
    picture.value = taken;
    setActiveTool(tool);
  }

  function setActiveTool(tool: ImageTool): void {
    activeTool.value = tool;
    useEditorState().imageProcessVisible = tool !== ImageTool.None;
  }

  /** The picture stays as it is. */
  function cancelImageProcess(): void {
    setActiveTool(ImageTool.None);
    picture.value = undefined;
    clearTracing();
  }

  /** When it fails, the tool stays open with all that was done in it. */
  async function save(put: () => unknown): Promise<void> {
    isSaving.value = true;
    try {
      await put();
      cancelImageProcess();
    } finally {
      isSaving.value = false;
    }
  }

  const { clearTracing, ...tracing } = useImageTracing(picture);
  const areaSelection = useAreaSelection({
    isBusy: () => activeTool.value !== ImageTool.None,
    open(taken) {
      picture.value = taken;
      setActiveTool(ImageTool.SelectArea);
    },
    close: cancelImageProcess,
  });

  return {
    activeTool,
    picture,
    activeImageProcessTab,
    aiFilterList,
    imageProcessStatusMap,
    functionDisabledMap,
    currentState,
    minZoom,
    enableUndo,
    enableRedo,
    imageProcessModalVisible: isOpen(ImageTool.Edit),
    imageCropperModalVisible: isOpen(ImageTool.Crop),
    imageTracingVisible: isOpen(ImageTool.Trace),
    imageCutoutModalVisible: isOpen(ImageTool.Cutout),
    imageSelectAreaVisible: isOpen(ImageTool.SelectArea),
    /** The page draws the tool canvas, not the one of the project. */
    isToolCanvasActive: computed(
      () => Boolean(neighbours.dialogs.mockupVisible) || Boolean(neighbours.dialogs.batchTemplateVisible),
    ),

    handleNewBitmapEdit: () => openTool(ImageTool.Edit),
    handleCropperEdit: () => openTool(ImageTool.Crop),
    handleNewBitmapTrace: () => openTool(ImageTool.Trace),
    handleCutOutEdit: () => openTool(ImageTool.Cutout),
    closeCutOutEdit: cancelImageProcess,
    isSaving,
    cancelImageProcess,
    ...tracing,
    ...areaSelection,

    /** Without changed pixels, the picture stays as it is. */
    saveImageProcess: (changed?: EditablePicture) =>
      save(() => changed && QCanvasManager.canvas?.saveImageProcess(changed)),
    saveImageTracing: () =>
      save(async () => {
        if (!tracing.tracedPaths.value.length) return;
        const editor = useEditorState();
        editor.pathLoading = true;
        try {
          // The notice has to be there before thousands of points hold the page.
          await delay(100);
          editor.canvas?.saveImageTracing(tracing.tracedPaths.value, picture.value!);
        } finally {
          editor.pathLoading = false;
        }
      }),

    /** Without an action, none runs any more. */
    setImageProcessStatus(id: string | undefined, action?: string): void {
      if (id) imageProcessStatusMap.value = { ...imageProcessStatusMap.value, [id]: action };
    },
    setActiveImageProcessTab(tab: string): void {
      activeImageProcessTab.value = tab;
    },
    setAiFilterList(list: unknown[]): void {
      aiFilterList.value = list;
    },

    /** The project's canvas stays to be seen behind the other one, and is drawn again only when it changes. */
    toggleToolCanvasRunning(on: boolean): void {
      if (on) QCanvasManager.activeToolCanvas();
      else {
        QCanvasManager.toolCanvas.stop();
        QCanvasManager.activeCurrentCanvas();
      }
    },
    updateCurrentEditorScaled(state: { scaled: number }): void {
      currentState.value = { ...currentState.value, ...state };
    },
    updateHistoryState(state: { enableUndo?: boolean; enableRedo?: boolean }): void {
      enableUndo.value = state.enableUndo ?? enableUndo.value;
      enableRedo.value = state.enableRedo ?? enableRedo.value;
    },
    updateMinZoom(scaled: number): void {
      minZoom.value = scaled;
    },
  };
});
