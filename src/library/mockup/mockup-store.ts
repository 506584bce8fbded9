import { until } from '@vueuse/core';
import { defineStore } from 'pinia';
import { computed, ref, shallowRef, type Ref } from 'vue';
import type { ElementRecord } from '@/canvas/model/record';
import type { PointLike } from '@/geometry/point';
import { createPromiseHandler } from '@/platform/async';
import { neighbours } from '@/project/neighbours';
import { useBitmapStore } from '@/project/stores/bitmap-store';
import { useEditorStore } from '@/project/stores/editor-store';
import { EditDragglePanelType, useEditDragglePanelStore } from '@/project/stores/panel-stores';
import { useProjectStore } from '@/project/stores/project-store';
import { downloadURL, isEqualNum } from '@/project/canvas-pictures';
import { QCanvasManager } from '@/project/canvases/registry';
import { toColorData } from '@/project/colours';
import { areJobScreensShown } from '@/project/job-screens';
import { getMockupUpdatePreviewOpts } from './devtools-form';
import {
  fetchRemoteSceneImageDataURL,
  type CatalogueEntry,
  type CatalogueItem,
  type ModelGroup,
} from './mockup-catalogue';
import { prepareProduct, processMockupImgs } from './prepare-pictures';
import { MockupService, type PreviewOptions } from './preview';
import { useProducts } from './use-products';

/** Pixels, of the design and of the picture that is saved. */
const DESIGN_SIZE = 1500;
const DOWNLOAD_SIZE = 2000;
const WHITE = '#ffffff';

interface Session {
  ids: string[];
  /** Pixels of the design for each millimetre of the canvas. */
  baseScale: number;
}
export interface SceneChoice {
  activeGroup?: ModelGroup;
  autoAdjustDesign?: boolean;
  autoResizeViewport?: boolean;
}

let service: MockupService | undefined;
function getMockupService(): MockupService {
  if (!service) {
    service = new MockupService();
    service.register(QCanvasManager.toolCanvas);
  }
  return service;
}

/** Shows what is selected on products, in its real size. */
export const useMockupStore = defineStore('mockupStore', () => {
  const mockupModalVisible = ref(false);
  const { state: products, getScenes, findProduct, viewOf, calcModelGroupActiveItem } = useProducts();
  /** Is looked for while the design is drawn. */
  let opening: Promise<CatalogueEntry | undefined> | undefined;
  type Question = ReturnType<typeof createPromiseHandler<boolean>>;
  const mockupApplyScaleDialogOptions = shallowRef<{ visible: boolean; promiseHandler: Question | null }>({
    visible: false,
    promiseHandler: null,
  });
  const currentSession = shallowRef<Session | null>(null);
  const viewSize = ref(true);
  const isScaleUnsaved = ref(false);
  const modelTint = ref(WHITE);
  const modelTintAlpha = ref(1);

  /** What is selected, or everything, as far as there is something to be seen. */
  function findElements() {
    const editor = useEditorStore();
    const ids = editor.selected.data.flatMap(({ id }: ElementRecord) => id ?? []);
    const options = { excludeHidden: true, excludeNoVisiblePainted: true };
    return editor.canvas?.getInteractiveElements(ids.length ? { ...options, ids } : options) ?? [];
  }

  // ---- beginning and ending

  async function startMockup(): Promise<void> {
    await useEditorStore().endEdits();
    const { canvas } = useEditorStore();
    const ids = findElements().map(({ id }) => id);
    if (!canvas || !ids.length || getMockupService().isOpen) return;
    opening = findProduct();
    opening.catch(() => {});
    const toolCanvas = QCanvasManager.openToolCanvas();
    const { jumpWhite = false, maxSpace = 10 } = neighbours.device.ext?.getJumpWhiteData?.() ?? {};
    const shot = await canvas.exportPrintImg({
      query: ids,
      objShot: { targetSize: { width: DESIGN_SIZE, height: DESIGN_SIZE }, mode: 'svg-canvas' },
      trimSpace: { enabled: jumpWhite, maxSpace },
    });
    await toolCanvas;
    // A large design takes a while: meanwhile a print may have begun, whose brakes must stay in sight.
    const isLeft = areJobScreensShown() || useEditorStore().canvas !== canvas;
    if (!shot || isLeft || getMockupService().isOpen) return;
    const baseScale = shot.shotRes?.scaleNum ?? 1;
    currentSession.value = { ids, baseScale };
    isScaleUnsaved.value = false;
    getMockupService().startMockup({
      img: shot.canvas,
      scaleNum: baseScale,
      previewOpts: { modelTint: modelTint.value, modelTintAlpha: modelTintAlpha.value },
    });
    useBitmapStore().toggleToolCanvasRunning(true);
    mockupModalVisible.value = true;
    QCanvasManager.addRule(QCanvasManager.toolCanvas, { rulerGuideEnabled: false });
    toggleViewSize(viewSize.value);
    if (localStorage.getItem('MockupDevToolsEnabled') === 'true') updatePreview(getMockupUpdatePreviewOpts());
  }

  async function endMockup(): Promise<void> {
    const result = getMockupService().endMockup();
    useBitmapStore().toggleToolCanvasRunning(false);
    mockupModalVisible.value = false;
    useEditDragglePanelStore().updateCurrentPanel(EditDragglePanelType.None);
    QCanvasManager.toolCanvas.unRegisterPluginByName('ruler');
    const session = currentSession.value;
    if (!result || !session) return;
    const { diffScale } = result.scaleInfos;
    if (!isEqualNum(diffScale.x, 1) || !isEqualNum(diffScale.y, 1)) {
      // A print ends the mock-up, too, and nothing may lie over its brakes.
      await until(areJobScreensShown).toBe(false);
      if (currentSession.value !== session) return;
      const applies = await updateApplyMockupScaleDialogOpts({ visible: true })!.catch(() => false);
      // Meanwhile another one may have begun.
      if (currentSession.value !== session) return;
      if (!applies) return;
      applyScaling(diffScale);
    }
    currentSession.value = null;
  }

  // ---- products

  async function loadScene(target: CatalogueItem | ModelGroup | string, options: SceneChoice = {}): Promise<void> {
    const { modelGroupActiveSide, activeItem, activeGroup, activeKey } = products;
    if (!options.activeGroup) modelGroupActiveSide.value = '';
    let group = options.activeGroup;
    if (typeof target !== 'string' && target.type === 'modelGroup') group = target;
    const item = typeof target === 'string' ? target : viewOf(target);
    if (!item) return;
    const scene = await fetchRemoteSceneImageDataURL(item);
    const isText = typeof scene === 'string';
    activeItem.value = isText ? null : scene;
    activeGroup.value = group ?? null;
    const key = group?.id ?? (isText ? '' : scene.id);
    const isOther = key !== activeKey.value;
    activeKey.value = key;
    await getMockupService().loadMockupScene({
      // By now its pictures are addresses.
      scene: scene as Parameters<MockupService['loadMockupScene']>[0]['scene'],
      autoAdjustDesign: options.autoAdjustDesign,
      autoResizeViewport: options.autoResizeViewport ?? isOther,
      imageProcessing: isText ? processMockupImgs : images => prepareProduct(scene.id, images),
    });
    if (!isText && scene.isColoured !== undefined) updatePreview({ isMultiplyBlendMode: !scene.isColoured });
    if (isOther) changeModelTint(WHITE);
  }

  // ---- the preview

  const updatePreview = (options: PreviewOptions) => getMockupService().updateMockupPreview(options);

  function toggleViewSize(isShown: boolean): void {
    viewSize.value = isShown;
    getMockupService().toggleRulerVisible({ visible: isShown });
  }

  function changeModelTint(given: string): void {
    const { color, alpha } = toColorData(given);
    if (!color) return;
    modelTint.value = color;
    modelTintAlpha.value = alpha;
    updatePreview({ modelTint: color, modelTintAlpha: alpha });
  }

  function downloadPreview(): void {
    const size = { width: DOWNLOAD_SIZE, height: DOWNLOAD_SIZE };
    const preview = getMockupService().exportMockupPreview({ size });
    if (preview) downloadURL(preview.canvas.toDataURL('image/png'), `${useProjectStore().projectName}.png`);
  }

  // ---- the design's size

  function applyScaling(scale: PointLike): void {
    const { canvas } = useEditorStore();
    const { ids } = currentSession.value ?? {};
    if (!canvas || !ids) return;
    const displays = canvas.scaleDisplayObjects({ query: ids, scale, scaleStroke: true, anchor: 'center-center' });
    canvas.reportCommit({ type: 'matrix', displays });
  }

  function saveUserScale(): void {
    const infos = getMockupService().saveUserScale();
    if (infos) applyScaling(infos.diffScale);
  }

  function listenUserScaleUnsavedChange(): void {
    getMockupService().listenUserScaleUnsavedChange(isUnsaved => (isScaleUnsaved.value = isUnsaved));
  }

  function updateApplyMockupScaleDialogOpts({ visible }: { visible: boolean }): Promise<boolean> | null {
    mockupApplyScaleDialogOptions.value.promiseHandler?.reject('canceled by a new call');
    const promiseHandler = visible ? createPromiseHandler<boolean>() : null;
    mockupApplyScaleDialogOptions.value = { visible, promiseHandler };
    return promiseHandler?.promise ?? null;
  }

  async function printCurrentDesign(loading: Ref<boolean>): Promise<void> {
    const { ids } = currentSession.value ?? {};
    if (ids) await neighbours.job.print?.({ loading, ids, useAutoPosition: true, autoCloseLeftPanel: false });
  }

  return {
    mockupModalVisible,
    ...products,
    mockupApplyScaleDialogOptions,
    currentSession,
    viewSize,
    isScaleUnsaved,
    modelTint,
    modelTintAlpha,
    firstProduct: () => opening ?? findProduct(),
    getScenes,
    startMockup,
    endMockup,
    calcModelGroupActiveItem,
    loadScene,
    updatePreview,
    downloadPreview,
    applyScaling,
    saveUserScale,
    listenUserScaleUnsavedChange,
    updateApplyMockupScaleDialogOpts,
    toggleViewSize,
    changeModelTint,
    printCurrentDesign,
    isMockupDisabled: computed(() => !useEditorStore().treeData.length || !findElements().length),
  };
});
