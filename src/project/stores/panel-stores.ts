/*
 * Keeps the reactive state that decides which panels, hover marks and previews the editor shows.
 * The three panel stores pair an active value with a visibility flag, and `None` stands for
 * nothing open. The stores meet in two places: the floating panel reads the left panel to find its
 * horizontal position, and `mainButtonType` combines the floating panel with the open application.
 * In the canvas store a tree is flattened into a map by key and then marked; `updateTreeData` has
 * to run before `updateHoverData`, because the marks come from comparing the two maps.
 */
import { defineStore } from 'pinia';
import { nextTick, ref, shallowRef } from 'vue';
import type { TextKey } from '@/texts';

/**
 * `None` is the empty string and therefore falsy; `updateBatchColorSettingPanelPos` relies on this
 * when it tests the open panel without comparing.
 */
export const LeftPanel = {
  Imagora: 'imagora',
  CanvasList: 'canvasList',
  DisplayObjectList: 'displayObjectList',
  ShapeList: 'shapeList',
  ExternalAppList: 'externalAppList',
  TemplateList: 'Template',
  None: '',
} as const;
export type LeftPanel = (typeof LeftPanel)[keyof typeof LeftPanel];

/**
 * A new kind also needs an entry in `EDIT_PANELS`: that record is typed over every value except
 * the empty one, so leaving it out fails to compile.
 */
export const EditDragglePanelType = {
  ImageFiler: 'ImageFiler',
  ImageAdjust: 'ImageAdjust',
  Enhance: 'Enhance',
  Outline: 'Outline',
  ScreenImageProcessing: 'ScreenImageProcessing',
  PathSimplify: 'PathSimplify',
  FillStyle: 'FillStyle',
  LineStyle: 'LineStyle',
  MockupColorPick: 'MockupColorPick',
  Styles: 'Styles',
  BatchColorSetting: 'BatchColorSetting',
  None: '',
} as const;
export type EditDragglePanelType = (typeof EditDragglePanelType)[keyof typeof EditDragglePanelType];

/**
 * Changing this leaves the `Styles` panel as it is, because that one carries its own 298.
 */
const WIDTH = 280;
/** Title key and width of each floating panel. */
export const EDIT_PANELS: Readonly<Record<Exclude<EditDragglePanelType, ''>, { title: TextKey; width: number }>> = {
  ImageFiler: { title: 'editor.image_filter.filter', width: WIDTH },
  ImageAdjust: { title: 'editor.image_adjust.adjust', width: WIDTH },
  Enhance: { title: 'editor.v1_0.enhance', width: WIDTH },
  Outline: { title: 'editor.operation.extract_contours', width: WIDTH },
  ScreenImageProcessing: { title: 'v2_1.image_screen_engraving', width: WIDTH },
  PathSimplify: { title: 'editor.vector.simplify_title', width: WIDTH },
  FillStyle: { title: 'editor.v1_0.fill', width: WIDTH },
  LineStyle: { title: 'editor.v1_0.stroke', width: WIDTH },
  MockupColorPick: { title: 'editor.v1_0.color', width: WIDTH },
  Styles: { title: 'editor.v1_0.styles', width: 298 },
  BatchColorSetting: { title: 'editor.v1_0.color_2', width: WIDTH },
};

/**
 * The values don't follow one pattern (`SmartComposing` has no `App` ending), so compare through
 * these constants and don't build the strings.
 */
export const ExtraApp = {
  QRCode: 'qrCodeApp',
  RadialCreate: 'radialCreateApp',
  LinerCreate: 'linerCreateApp',
  ParamTest: 'paramTestApp',
  SmartFillNet: 'smartFillNetApp',
  TangentLine: 'tangentLineApp',
  SmartComposing: 'SmartComposing',
  MeasureTool: 'measureToolApp',
  None: '',
} as const;
export type ExtraApp = (typeof ExtraApp)[keyof typeof ExtraApp];

/** Which panel is open at the left edge. */
export const useLeftPanelStore = defineStore('leftPanelStore', () => {
  const activePanel = ref<LeftPanel>(LeftPanel.None);
  // Kept apart from `activePanel` so that the panel can be hidden while the choice is remembered.
  const leftSidePanelVisible = ref(false);
  const guideLearnAgain = ref({ show: false, hasOperatedMenu: false });
  return {
    activePanel,
    leftSidePanelVisible,
    guideLearnAgain,
    /** Asking for the open panel closes it. */
    updateCurrentPanel(panel: LeftPanel, force = false): void {
      // With 'shapeList' open, asking for 'shapeList' gives `None`; with `force` it stays
      // 'shapeList'. Asking for another panel switches directly.
      activePanel.value = !force && panel === activePanel.value ? LeftPanel.None : panel;
      // Reads the value just set, so it has to come second. It also overrides what
      // `updateLeftSidePanelVisible` set before.
      leftSidePanelVisible.value = activePanel.value !== LeftPanel.None;
    },
    updateLeftSidePanelVisible(visible: boolean): void {
      leftSidePanelVisible.value = visible;
    },
    updateShowGuideLearnAgain(show: boolean): void {
      guideLearnAgain.value.show = show;
    },
    updateHasOperatedMenuItem(done: boolean): void {
      guideLearnAgain.value.hasOperatedMenu = done;
    },
    // Raises `show` for one tick, as a signal to watchers, and starts with a fresh
    // `hasOperatedMenu`.
    async showGuideLearning(): Promise<void> {
      guideLearnAgain.value = { show: true, hasOperatedMenu: false };
      // Vue batches writes made in the same tick; without this wait an ordinary watcher would find
      // `show` false before and after, and would not run.
      await nextTick();
      guideLearnAgain.value.show = false;
    },
  };
});

/**
 * Milliseconds between choosing a floating panel and showing it.
 */
const SHOW_DELAY = 200;
const WITH_GRADIENT = 630.28;
const WITHOUT_GRADIENT = 562.28;

/** The panel that floats over the canvas. */
export const useEditDragglePanelStore = defineStore('editDragglePanelStore', () => {
  const activePanel = ref<EditDragglePanelType>(EditDragglePanelType.None);
  const editDragglePanelVisible = ref(false);
  const activeBtnPos = ref({ x: 0, y: 0 });
  const panelPos = ref({ x: 0, y: 0 });
  // One timer for the whole store, so a newer choice can cancel the showing that an older one had
  // planned.
  let timer: ReturnType<typeof setTimeout> | undefined;
  return {
    activePanel,
    editDragglePanelVisible,
    activeBtnPos,
    panelPos,
    updateCurrentPanel(kind: EditDragglePanelType): void {
      // Must come first: otherwise a panel chosen less than 200 ms ago would still turn visible
      // after `None` had closed it.
      clearTimeout(timer);
      activePanel.value = kind;
      // Closing takes effect at once, opening after the delay. Changing from one kind to another
      // doesn't hide the panel in between, since only `None` clears the flag.
      if (kind === EditDragglePanelType.None) editDragglePanelVisible.value = false;
      else timer = setTimeout(() => (editDragglePanelVisible.value = true), SHOW_DELAY);
    },
    updateActiveBtnPos(point: { x: number; y: number }): void {
      activeBtnPos.value = point;
    },
    updatePanelPos(point: { x: number; y: number }): void {
      panelPos.value = point;
    },
    updateBatchColorSettingPanelPos(hasGradient: boolean, isPanel: boolean): void {
      // With a left panel open, the panel itself goes to 340 and the button position to 480; with
      // none open they are 100 and 240.
      const x = (useLeftPanelStore().activePanel ? 340 : 100) + (isPanel ? 0 : 140);
      // Measured up from the lower edge of the window: at an inner height of 1000 this gives
      // 329.72 with a gradient and 397.72 without.
      const y = window.innerHeight - (hasGradient ? WITH_GRADIENT : WITHOUT_GRADIENT) - 8 - 32;
      // One call sets just one of the two positions, so placing both the panel and its button
      // takes two calls.
      (isPanel ? panelPos : activeBtnPos).value = { x, y };
    },
  };
});

/**
 * A node with a non-empty `children` is a group and `groupTag` is its own key; on a member,
 * `groupTag` names the group that it belongs to.
 */
export interface TreeItem {
  id: string;
  groupTag?: string;
  children?: TreeItem[] | null;
  isHover?: boolean;
  [field: string]: unknown;
}

/**
 * An empty or null `children` counts as a plain element and goes by `id`. A node with children is
 * expected to carry a `groupTag`.
 */
const keyOf = (node: TreeItem) => (node.children?.length ? node.groupTag! : node.id);

/** What the pointer is over, for the rows of the object list. */
export const useCanvasStore = defineStore('canvasStore', () => {
  // Shallow, so views follow only when the whole map is replaced; changing a node in place updates
  // nothing.
  const hoverData = shallowRef<Record<string, TreeItem>>({});
  const allTreeDataMap = shallowRef<Record<string, TreeItem>>({});

  // Flattens recursively: a group 'g' holding 'a' and 'b' gives the keys g, a and b. The nodes are
  // the same objects as in the tree, and for equal keys the later one wins.
  function transformTreeData(nodes: readonly TreeItem[]): Record<string, TreeItem> {
    const byKey: Record<string, TreeItem> = {};
    for (const node of nodes) {
      byKey[keyOf(node)] = node;
      if (node.children?.length) Object.assign(byKey, transformTreeData(node.children));
    }
    return byKey;
  }

  /** A whole group shows the hover on its own row, not on its members'. */
  function setHoverData(): void {
    const hovered = hoverData.value;
    const all = allTreeDataMap.value;
    // A group is whole when as many of its children are hovered as the full tree has. With 2 of 3
    // hovered the group gets false and the two members true; with 3 of 3 it is the other way
    // round. A group absent from the full tree is not whole.
    const isWhole = (key = '') =>
      Boolean(hovered[key]?.children?.length) && hovered[key].children!.length === all[key]?.children?.length;
    // Builds copies, so the nodes of the caller's tree don't get an `isHover`, and the new map is
    // what triggers the views.
    hoverData.value = Object.fromEntries(
      Object.entries(hovered).map(([key, node]) => {
        const isHover = node.children?.length ? isWhole(key) : !isWhole(node.groupTag);
        return [key, { ...node, isHover }];
      }),
    );
  }

  return {
    hoverData,
    allTreeDataMap,
    transformTreeData,
    setHoverData,
    updateTreeData(nodes: readonly TreeItem[]): void {
      allTreeDataMap.value = transformTreeData(nodes);
    },
    updateHoverData(nodes: readonly TreeItem[]): void {
      hoverData.value = transformTreeData(nodes);
      setHoverData();
    },
  };
});

/**
 * `ImageData` needs four bytes for each pixel, so `imgData` must hold width × height × 4 of them;
 * a 10 × 10 picture has 400.
 */
export interface ReliefData {
  imgData: Uint8ClampedArray<ArrayBuffer>;
  width: number;
  height: number;
}

/** The preview of a picture as a relief. */
export const useReliefStore = defineStore('reliefStore', () => {
  const visible = ref(false);
  // Shallow, so Vue doesn't wrap the pixel data in proxies.
  const reliefData = shallowRef<ReliefData | null>(null);
  function resetReliefData(): void {
    reliefData.value = null;
  }
  return {
    visible,
    reliefData,
    resetReliefData,
    updateReliefData(data: ReliefData | null): void {
      reliefData.value = data;
    },
    toggleReliefVisible(shown: boolean): void {
      visible.value = shown;
      // Hiding lets go of the pixels, so the next preview needs `updateReliefData` again.
      if (!shown) resetReliefData();
    },
    // Does nothing without data or without the frame. Sizes that don't fit the pixels make
    // `ImageData` throw, which is logged and doesn't reach the caller.
    sendDataToReliefPreview(): void {
      if (!reliefData.value) return;
      const { imgData, width, height } = reliefData.value;
      try {
        const frame = document.getElementById('relief_preview_iframe') as HTMLIFrameElement | null;
        // The viewer is a page of our own: nobody else gets the picture.
        frame?.contentWindow?.postMessage(new ImageData(imgData, width, height), location.origin);
      } catch (error) {
        console.error('=> relief preview', error);
      }
    },
  };
});

/** The tools of the application centre. */
export const useExtraAppStore = defineStore('extraAppStore', () => {
  const activePanel = ref<ExtraApp>(ExtraApp.None);
  const extraAppPanelVisible = ref(false);
  // Unlike the left panel, asking for the open application again leaves it open.
  function updateCurrentPanel(app: ExtraApp): void {
    activePanel.value = app;
    extraAppPanelVisible.value = app !== ExtraApp.None;
  }
  return {
    activePanel,
    extraAppPanelVisible,
    updateCurrentPanel,
    batchCreateModalLinerVisible: ref(false),
    batchCreateModalRadialVisible: ref(false),
    closePanel: (): void => updateCurrentPanel(ExtraApp.None),
  };
});

/**
 * While one of these is active, the main button keeps its primary look unless a floating panel
 * takes it.
 */
const APPS_WITHOUT_ACTION: readonly ExtraApp[] = [ExtraApp.None, ExtraApp.MeasureTool];
const PANELS_WITH_ACTION: readonly EditDragglePanelType[] = [
  EditDragglePanelType.Outline,
  EditDragglePanelType.PathSimplify,
  EditDragglePanelType.ScreenImageProcessing,
];

/** The look of the main button beside the drawing: what floats over it may have a green one of its own, which comes first. */
export function mainButtonType(): 'primary' | 'default' {
  const panel = useEditDragglePanelStore();
  // An application counts as soon as it is active, a floating panel only once it is visible: in
  // the 200 ms after choosing `Outline` the button is still primary.
  const hasAction =
    !APPS_WITHOUT_ACTION.includes(useExtraAppStore().activePanel) ||
    (panel.editDragglePanelVisible && PANELS_WITH_ACTION.includes(panel.activePanel));
  return hasAction ? 'default' : 'primary';
}
