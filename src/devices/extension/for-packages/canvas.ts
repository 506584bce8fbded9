/*
 * Gives a machine's package its access to the canvas: the backdrop, the elements, the history
 * events and the side panels. Nearly everything is handed to a store that is looked up at the
 * moment of the call, so no state is held here. Backdrop updates are first compared with the
 * current machine, and in one case with the current canvas, so that a late answer for another one
 * changes nothing.
 */
import { QCanvasManager } from '@/project/canvases/registry';
import type { Values } from '@/project/device-extension';
import { useOperationStore } from '@/project/history/operation-store';
import { neighbours } from '@/project/neighbours';
import { useBitmapStore } from '@/project/stores/bitmap-store';
import { useEditorStore } from '@/project/stores/editor-store';
import { ExtraApp, useExtraAppStore } from '@/project/stores/extra-app-store';
import { LeftPanel, useLeftPanelStore } from '@/project/stores/left-panel-store';
import { useCloudStorageActionStore } from '@/recovery/change-recorder';
import { project } from './project';

/** What a machine sees and does on the canvas, and the panels beside it. */
export const canvas = {
  // ---- what lies in the machine, below the drawing
  get backGroundInfo() {
    const { currentState, backgroundVisible, backgroundImg, backgroundBlob, backgroundImgUrl } = useEditorStore();
    const { hasBackground } = currentState;
    // A backdrop that exists but is hidden counts as not enabled, while hasBackground still tells
    // that it is there.
    const backgroundEnabled = hasBackground && backgroundVisible;
    return { backgroundEnabled, hasBackground, backgroundImg, backgroundBlob, backgroundImgUrl };
  },
  updateBackImg(image: Values, forceShow = false, instanceId?: string, canvasId?: string): void {
    // An id that is left out matches: with neither given the image is accepted, while a canvasId
    // other than the current one is enough to drop it.
    const isForOthers =
      (instanceId && instanceId !== project.instanceId) || (canvasId && canvasId !== project.canvasId);
    if (isForOthers) return;
    // An object with img and also url or blob is spread as it is; anything else is taken for the
    // image itself, so a bare picture p becomes { img: p }.
    const backdrop = image.img && (image.url || image.blob) ? image : { img: image };
    useEditorStore().updateCanvasBackdrop({ ...backdrop, forceShow });
  },
  clearBgImg: () => useEditorStore().clearCurrentCanvasBackdrop(),
  updateBackVisible: (visible: boolean) => useEditorStore().updateBgVisible(visible),
  updateLocalImg({ instanceId, img, option, canvasId }: Values): void {
    if (instanceId && instanceId !== project.instanceId) return;
    // Picture and option belong together. If either is missing, null is stored as the picture and
    // the close flag is set to false for the same canvas.
    const hasImage = Boolean(img && option);
    useEditorStore().updateCanvasLocalBackdrop({ img: hasImage ? img : null, option, canvasId });
    useEditorStore().setHasCloseImg(hasImage, canvasId);
  },
  updataEditorSaveBgImgUrl: (url: string | null) => useEditorStore().setBgImgUrl(url),

  // ---- elements
  selectCanvasAllElement: () => useEditorStore().editorSelectAll(),
  moveSelectElement: (attributes: Values) => useEditorStore().updateDisplayAttr(attributes),
  shapeMatch: (signal?: AbortSignal) => useEditorStore().shapeMatch(signal),
  getShapeMatchData: () => useEditorStore().canvas?.getShapeMatchData(),
  smartFillToCanvas: (request: any) => useEditorStore().smartFillToCanvas(request),
  openSelectBgArea: (request: any) => useBitmapStore().handleSelectBitmapArea(request),
  // The returned function unsubscribes with the very same arguments, so a package has to keep it
  // to end its subscription.
  subscribeOperationEvent(...subscription: [any, any]): () => void {
    useOperationStore().subscribeEvent(...subscription);
    return () => useOperationStore().unsubscribeEvent(...subscription);
  },
  customProjectDataUpdate: (data?: unknown) =>
    useCloudStorageActionStore().recordTangentLineUpdateAction(QCanvasManager.id, data),

  // ---- panels
  openLeftPanel: () => useLeftPanelStore().updateCurrentPanel(LeftPanel.DisplayObjectList, true),
  extraAppDragglePanel(name: any, callback?: { afterExecute?(store: unknown): void }): void {
    useExtraAppStore().updateCurrentPanel(name);
    // The panel is switched before the callback runs, and just the tangent line panel hands over a
    // store; for other names the callback gets undefined.
    callback?.afterExecute?.(name === ExtraApp.TangentLine ? neighbours.leadLines : undefined);
  },
  curExtraAppName: (): string => useExtraAppStore().activePanel,
};
