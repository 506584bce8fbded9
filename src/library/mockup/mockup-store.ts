/*
 * Runs the preview of a design on products, from opening to closing. Starting draws the chosen
 * elements, records them with their scale as the session and hands the picture to the one mockup
 * service; loading a scene then puts that picture on a product. Ending closes the preview and
 * offers to carry a changed size back to the design. The session ties these steps together, since
 * printing and scaling refer to the elements that were drawn, whatever is selected later.
 * Products, look and size keep their own state in composables, which the store passes on.
 */
import { defineStore } from 'pinia';
import { computed, ref, type Ref } from 'vue';
import type { ElementRecord } from '@/canvas/model/record';
import { neighbours } from '@/project/neighbours';
import { useBitmapStore } from '@/project/stores/bitmap-store';
import { useEditorStore } from '@/project/stores/editor-store';
import { EditDragglePanelType, useEditDragglePanelStore } from '@/project/stores/edit-panel-store';
import { QCanvasManager } from '@/project/canvases/registry';
import { areJobScreensShown } from '@/project/job-screens';
import { getMockupUpdatePreviewOpts } from './devtools-form';
import {
  fetchRemoteSceneImageDataURL,
  type CatalogueEntry,
  type CatalogueItem,
  type ModelGroup,
} from './mockup-catalogue';
import { getMockupService } from './mockup-service';
import { prepareProduct, processMockupImgs } from './prepare-pictures';
import type { MockupScene } from './preview';
import { useDesignSize } from './use-design-size';
import { UNTINTED, usePreviewLook } from './use-preview-look';
import { useProducts } from './use-products';

/** Pixels of the design. */
const DESIGN_SIZE = 1500;

/**
 * Pass activeGroup when choosing a view within a group; without it the chosen side is reset. If
 * autoResizeViewport is left out, the viewport is fitted when the product changes.
 */
export interface SceneChoice {
  activeGroup?: ModelGroup;
  autoAdjustDesign?: boolean;
  autoResizeViewport?: boolean;
}

/** What is selected, or everything, as far as there is something to be seen. */
function findElements() {
  const editor = useEditorStore();
  // Records without an id are dropped. If no id is left, the whole design is taken.
  const ids = editor.selected.data.flatMap(({ id }: ElementRecord) => id ?? []);
  const options = { excludeHidden: true, excludeNoVisiblePainted: true };
  return editor.canvas?.getInteractiveElements(ids.length ? { ...options, ids } : options) ?? [];
}

/** Shows what is selected on products, in its real size. */
export const useMockupStore = defineStore('mockupStore', () => {
  const mockupModalVisible = ref(false);
  const { state: products, getScenes, findProduct, viewOf, calcModelGroupActiveItem } = useProducts();
  const { currentSession, offerScaling, members: size } = useDesignSize();
  const look = usePreviewLook();
  /** The first product; it is looked for while the design is drawn. */
  let opening: Promise<CatalogueEntry | undefined> | undefined;

  // Opens the preview unless there is nothing to show or one is open already. Edits are ended
  // first, so that the drawing contains them.
  async function startMockup(): Promise<void> {
    await useEditorStore().endEdits();
    const { canvas } = useEditorStore();
    const ids = findElements().map(({ id }) => id);
    if (!canvas || !ids.length || getMockupService().isOpen) return;
    opening = findProduct();
    // Nobody may be waiting for this promise yet, and a failure would count as unhandled. Those
    // who await firstProduct still get the error.
    opening.catch(() => {});
    // Opens while the design is being drawn and is awaited after it.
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
    // Asked again because the drawing took time: a second call may have opened the preview
    // meanwhile.
    if (!shot || isLeft || getMockupService().isOpen) return;
    const baseScale = shot.shotRes?.scaleNum ?? 1;
    currentSession.value = { ids, baseScale };
    size.isScaleUnsaved.value = false;
    getMockupService().startMockup({
      img: shot.canvas,
      scaleNum: baseScale,
      previewOpts: { modelTint: look.modelTint.value, modelTintAlpha: look.modelTintAlpha.value },
    });
    useBitmapStore().toggleToolCanvasRunning(true);
    mockupModalVisible.value = true;
    QCanvasManager.addRule(QCanvasManager.toolCanvas, { rulerGuideEnabled: false });
    look.toggleViewSize(look.viewSize.value);
    if (localStorage.getItem('MockupDevToolsEnabled') === 'true') look.updatePreview(getMockupUpdatePreviewOpts());
  }

  // Closes everything visible before the question about the size, which may wait for a print's
  // screens to go.
  async function endMockup(): Promise<void> {
    const result = getMockupService().endMockup();
    useBitmapStore().toggleToolCanvasRunning(false);
    mockupModalVisible.value = false;
    useEditDragglePanelStore().updateCurrentPanel(EditDragglePanelType.None);
    QCanvasManager.toolCanvas.unRegisterPluginByName('ruler');
    const session = currentSession.value;
    if (!result || !session) return;
    await offerScaling(result.scaleInfos.diffScale);
    // A new preview may have started during the wait; its session must survive.
    if (currentSession.value === session) currentSession.value = null;
  }

  /** Shows the design on another product, which may be the address of a picture. */
  async function loadScene(target: CatalogueItem | ModelGroup | string, options: SceneChoice = {}): Promise<void> {
    const { modelGroupActiveSide, activeItem, activeGroup, activeKey } = products;
    if (!options.activeGroup) modelGroupActiveSide.value = '';
    // A group stands for itself; a single view belongs to the group named in the options, if there
    // is one.
    const group = typeof target !== 'string' && target.type === 'modelGroup' ? target : options.activeGroup;
    const item = typeof target === 'string' ? target : viewOf(target);
    if (!item) return;
    // The active product changes after its pictures have loaded, so a failed load leaves the
    // former one in place.
    const scene = await fetchRemoteSceneImageDataURL(item);
    const product = typeof scene === 'string' ? undefined : scene;
    activeItem.value = product ?? null;
    activeGroup.value = group ?? null;
    // The group's id comes first, so another side or size of the same product isn't a change and
    // keeps viewport and tint. An address without a group has an empty key.
    const key = group?.id ?? product?.id ?? '';
    const isOther = key !== activeKey.value;
    activeKey.value = key;
    await getMockupService().loadMockupScene({
      // By now its pictures are addresses.
      scene: scene as MockupScene | string,
      autoAdjustDesign: options.autoAdjustDesign,
      autoResizeViewport: options.autoResizeViewport ?? isOther,
      imageProcessing: product ? images => prepareProduct(product.id, images) : processMockupImgs,
    });
    // Coloured cloth switches multiplying off; an item that says nothing about it leaves the blend
    // mode as it was.
    if (product?.isColoured !== undefined) look.updatePreview({ isMultiplyBlendMode: !product.isColoured });
    if (isOther) look.changeModelTint(UNTINTED);
  }

  // Prints the elements of the session, not what is selected now, and does nothing without one.
  async function printCurrentDesign(loading: Ref<boolean>): Promise<void> {
    const { ids } = currentSession.value ?? {};
    if (ids) await neighbours.job.print?.({ loading, ids, useAutoPosition: true, autoCloseLeftPanel: false });
  }

  return {
    mockupModalVisible,
    isMockupDisabled: computed(() => !useEditorStore().treeData.length || !findElements().length),
    startMockup,
    endMockup,
    ...products,
    // Shares the search that startMockup began; before that it starts one of its own.
    firstProduct: () => opening ?? findProduct(),
    getScenes,
    calcModelGroupActiveItem,
    loadScene,
    ...look,
    ...size,
    printCurrentDesign,
  };
});
