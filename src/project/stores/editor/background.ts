/*
 * Puts a picture below the current canvas, shows, hides or removes it, and keeps the editor state
 * in step. The canvas is changed first; after that the state takes the image, its blob and its
 * URL, and the visibility is either forced or read back from the canvas. Some of the functions
 * write to the state alone and leave the canvas as it is.
 */
import { BACKGROUND_CONTEXT } from '@/project/editor-constants';
import { QCanvasManager } from '../../canvases/registry';
import { neighbours } from '../../neighbours';
import { updateCurrentEditorState } from './modes-and-selection';
import type { EditorState } from './state';

interface BackdropOptions {
  img?: any;
  forceShow?: boolean;
  url?: string;
  targetWidth?: number;
  targetHeight?: number;
  blob?: Blob | null;
}

/** The picture below the drawing: what the machine's camera has seen, or a photo. */
export const backgroundActions = (state: EditorState) => {
  // Looked up at each use, since the current canvas changes and may be absent.
  const canvas = () => QCanvasManager.canvas;

  // Takes the visibility from the canvas, whereas `updateBgVisible` imposes it. Without a canvas
  // it counts as hidden.
  function updateBackgroundContext(): void {
    const shown = canvas()?.backgroundVisible() ?? false;
    state.backgroundVisible.value = shown;
    // Names the command on offer, so it is the opposite of what is seen: `HIDE` while the picture
    // is visible.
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
    // Without an area there is no placement, and the canvas gets an empty object. A given target
    // size wins over the base size of the processing area, even when it is 0.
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
    // Called without an image, this function leaves a null picture and `hasBackground` false.
    updateCurrentEditorState({ hasBackground: Boolean(img) });
    // Has to follow `updateBackdrop`: the other branch asks the canvas what it shows now.
    if (forceShow) updateBgVisible(true);
    else updateBackgroundContext();
  }

  // Goes through every canvas, and also takes away the local backdrops, which belong to single
  // canvases.
  function clearCanvasBackdrop(): void {
    for (const one of QCanvasManager.canvasList.values()) {
      one.destroyBackdrop();
      one.setLocalBackdrop(null);
    }
    updateCurrentEditorState({ hasBackground: false });
    updateBackgroundContext();
  }

  // For the current canvas alone. It also empties image, blob and URL in the state, so that none
  // of them outlives the picture.
  function clearCurrentCanvasBackdrop(): void {
    canvas()?.destroyBackdrop();
    state.backgroundImg.value = null;
    state.backgroundBlob.value = null;
    state.backgroundImgUrl.value = null;
    updateCurrentEditorState({ hasBackground: false });
    updateBackgroundContext();
  }

  return {
    updateCanvasBackdrop,
    clearCanvasBackdrop,
    clearCurrentCanvasBackdrop,
    updateBackgroundContext,
    updateBgVisible,
    // Without an id the current canvas is meant; an id that has no canvas does nothing.
    updateCanvasLocalBackdrop({ img = null, option, canvasId }: { img?: any; option?: any; canvasId?: string }): void {
      QCanvasManager.getCanvas(canvasId ?? state.currentId.value)?.setLocalBackdrop(img, option);
    },
    // The default id is evaluated at each call, so it is the canvas current at that moment.
    setHasCloseImg(has: boolean, canvasId = state.currentId.value): void {
      const entry = state.canvasList.value.find(({ id }) => id === canvasId);
      if (entry) entry.isHasCloseImg = has;
    },
    // This and the two setters below record a value without redrawing the canvas.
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
