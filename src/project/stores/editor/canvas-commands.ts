import type { PointLike } from '@/geometry/point';
import { gtmFlipOperation, gtmLayerAndObjectList } from '@/platform/analytics/editor-events';
import { useSettingsLocal } from '@/platform/settings';
import { BACKGROUND_CONTEXT } from '@/project/editor-constants';
import { SETTING_CACHE_KEYS } from '@/protocol/settings';
import { UNIT_TYPE } from '@/protocol/units';
import { nextZoom } from '../../canvas-view/zoom-step';
import { QCanvasManager } from '../../canvases/registry';
import { neighbours } from '../../neighbours';
import { useGridOptions } from './getters';
import { updateCurrentEditorState } from './modes-and-selection';
import type { EditorState } from './state';

export interface BackdropOptions {
  img?: any;
  forceShow?: boolean;
  url?: string;
  targetWidth?: number;
  targetHeight?: number;
  blob?: Blob | null;
}

/** Commands that one operation of the current canvas carries out, its view and its background. */
export const canvasCommandActions = (state: EditorState) => {
  const canvas = () => QCanvasManager.canvas;
  const snapping = useSettingsLocal(SETTING_CACHE_KEYS.SettingEnableSnapping);
  const unit = useSettingsLocal(SETTING_CACHE_KEYS.SettingUnit);
  const grid = useGridOptions();

  const trackList = (type: string) =>
    gtmLayerAndObjectList({
      mode: 'object_list',
      location: 'right_click_menu',
      type,
      x: state.treeData.value.length,
    });

  function editorIncreaseScaled(zoomIn: boolean): void {
    const one = canvas();
    if (!one) return;
    // The state follows a moment later: too late for quick clicks.
    one.setZoom(nextZoom(one.viewport.scaled, zoomIn));
  }

  // ---- background

  function updateBackgroundContext(): void {
    const shown = canvas()?.backgroundVisible() ?? false;
    state.backgroundVisible.value = shown;
    state.backgroundContext.value = shown ? BACKGROUND_CONTEXT.HIDE : BACKGROUND_CONTEXT.SHOW;
  }

  function updateBgVisible(show: boolean): void {
    if (show) canvas()?.showBackground();
    else canvas()?.hideBackground();
    state.backgroundContext.value = show ? BACKGROUND_CONTEXT.HIDE : BACKGROUND_CONTEXT.SHOW;
    state.backgroundVisible.value = show;
  }

  function updateCanvasBackdrop(options: BackdropOptions = {}): void {
    const { img = null, forceShow = false, url = '', targetWidth, targetHeight, blob = null } = options;
    const { ext } = neighbours.device;
    const area = ext?.getCurrentArea?.();
    const base = ext?.config?.processingArea?.base;
    const placement = area && {
      angle: area.angle,
      width: targetWidth ?? base?.width,
      height: targetHeight ?? base?.height,
      offsetX: area.offsetX,
      offsetY: area.offsetY,
      bgMaskSize: area.bgMaskSize,
    };
    canvas()?.updateBackdrop(placement ?? {}, img);
    state.backgroundImg.value = img;
    state.backgroundBlob.value = blob;
    state.backgroundImgUrl.value = url;
    updateCurrentEditorState({ hasBackground: Boolean(img) });
    if (forceShow) updateBgVisible(true);
    else updateBackgroundContext();
  }

  function clearCanvasBackdrop(): void {
    for (const one of QCanvasManager.canvasList.values()) {
      one.destroyBackdrop();
      one.setLocalBackdrop(null);
    }
    updateCurrentEditorState({ hasBackground: false });
    updateBackgroundContext();
  }

  function clearCurrentCanvasBackdrop(): void {
    canvas()?.destroyBackdrop();
    state.backgroundImg.value = null;
    state.backgroundBlob.value = null;
    state.backgroundImgUrl.value = null;
    updateCurrentEditorState({ hasBackground: false });
    updateBackgroundContext();
  }

  return {
    createGroup: (): void => canvas()?.createGroup(),
    breakGroup: (): void => canvas()?.breakGroup(),
    lock(): void {
      const one = canvas();
      if (one) trackList(one.toggleLockState() ? 'lock' : 'unlock');
    },
    toggleDisplayVisible(): void {
      const one = canvas();
      if (one) trackList(one.toggleVisibleState() ? 'show' : 'hide');
    },
    showInvisible: (): void => canvas()?.showInvisible(),
    editorUndo: (): void => canvas()?.undo(),
    editorRedo: (): void => canvas()?.redo(),
    alignGraphics: (type: string): void => canvas()?.align(type),
    layerOperation: (operation: string): void => canvas()?.changeSelectedLayer(operation),
    flipOperation(axis: 'flipX' | 'flipY'): void {
      gtmFlipOperation({ result: 'success', type: axis });
      canvas()?.flipSelected({ [axis]: true });
    },
    editorCanvasTranslateSelected: (offset: PointLike): void => canvas()?.translateSelected(offset),
    editorSetZoom: (zoom: number): void => canvas()?.setZoom(zoom),
    editorSetScaledFit: (option?: string): void => canvas()?.setViewportToFit(option),
    editorCanvasBatchCreate: ({ type, params }: { type: string; params: unknown }): void =>
      canvas()?.batchCreateOnTemp(type, params),
    /** `true` takes the preview away again. */
    batchCreateFinish: (cancel?: boolean): unknown => canvas()?.finishBatchCreate({ cancel, groupTogether: true }),
    removeRulerGuide(argument?: unknown): void {
      const ruler = canvas()?.getPluginByName('ruler') as { removeRulerGuide?(given: unknown): void } | undefined;
      ruler?.removeRulerGuide?.(argument);
    },

    editorIncreaseScaled,
    toggleSnapping(): void {
      snapping.value = !snapping.value;
    },
    changeUnit(): void {
      unit.value = unit.value === UNIT_TYPE.MM ? UNIT_TYPE.IN : UNIT_TYPE.MM;
    },
    toggleGridVisible(): void {
      grid.value = { ...grid.value, isShow: !grid.value.isShow };
    },
    updateGridColor(color: 'strong' | 'normal' | 'weak'): void {
      grid.value = { color, isShow: true };
    },

    updateCanvasBackdrop,
    clearCanvasBackdrop,
    clearCurrentCanvasBackdrop,
    updateBackgroundContext,
    updateBgVisible,
    updateCanvasLocalBackdrop({ img = null, option, canvasId }: { img?: any; option?: any; canvasId?: string }): void {
      QCanvasManager.getCanvas(canvasId ?? state.currentId.value)?.setLocalBackdrop(img, option);
    },
    setHasCloseImg(has: boolean, canvasId = state.currentId.value): void {
      const entry = state.canvasList.value.find(({ id }) => id === canvasId);
      if (entry) entry.isHasCloseImg = has;
    },
    setBgImageData(image: any): void {
      state.backgroundImg.value = image;
    },
    setBgImgBlob(blob: Blob | null): void {
      state.backgroundBlob.value = blob;
    },
    setBgImgUrl(url: string | null): void {
      state.backgroundImgUrl.value = url;
    },
  };
};
