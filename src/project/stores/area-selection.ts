import { computed, shallowRef } from 'vue';
import type { EditablePicture } from '@/canvas/q-canvas/image-process';
import { imageToSurface } from '@/canvas/model/surface';
import type { SpriteNode } from '@/canvas/scene';
import { logger } from '@/platform/logger';
import { QCanvasManager } from '../canvases/registry';

/** Top-left and bottom-right corner, in pixels of the picture. */
type PictureArea = [[x: number, y: number], [x: number, y: number]];

interface SelectAreaRequest {
  resolve?(area: PictureArea | undefined): void;
  resolveText?: string;
  defaultArea?: PictureArea;
  appendedComponent?: { component: unknown; props?: Record<string, unknown> };
  attrs?: Partial<SelectAreaTexts>;
}

interface SelectAreaTexts {
  modalTitle: string;
  desc: string;
  descImage?: string;
  descTitle?: string;
  descTitleIcon?: string;
  appendedComponent?: SelectAreaRequest['appendedComponent'];
}

const AREA_TEXTS: SelectAreaTexts = {
  modalTitle: 'editor.image_select_area.modalTitle',
  desc: 'editor.image_select_area.desc',
  descTitleIcon: 'other-msg-info',
};

/** The dialog with the picture. Another tool may have it. */
interface AreaDialog {
  isBusy(): boolean;
  open(picture: EditablePicture): void;
  close(): void;
}

/** The photo of the work area. */
function findBackground(): EditablePicture | undefined {
  const background = QCanvasManager.canvas?.viewport.backgroundSprite as SpriteNode | null | undefined;
  const source = background?.picture?.resource as CanvasImageSource | null | undefined;
  if (!source) return undefined;
  const surface = imageToSurface(source);
  return { id: '', surface, place: { x: 0, y: 0, width: surface.width, height: surface.height } };
}

/** Lets machines ask for a part of a picture. */
export function useAreaSelection({ isBusy, open, close }: AreaDialog) {
  const areaRequest = shallowRef<SelectAreaRequest>();

  /** The user frames a part of the photo of the work area, else of the selected picture. */
  async function handleSelectBitmapArea(request: SelectAreaRequest): Promise<void> {
    if (!request.defaultArea) logger.info('=> no area was given');
    const found = findBackground() ?? (await QCanvasManager.canvas?.takePicture());
    if (!found || isBusy()) {
      request.resolve?.(undefined);
      return;
    }
    areaRequest.value = request;
    open(found);
  }

  function answer(area: PictureArea | undefined): void {
    logger.info('=> chosen area', area);
    const { resolve } = areaRequest.value ?? {};
    areaRequest.value = undefined;
    close();
    resolve?.(area);
  }

  return {
    areaRequest,
    imageSelectAreaModalAttrs: computed((): SelectAreaTexts => ({
      ...AREA_TEXTS,
      ...areaRequest.value?.attrs,
      appendedComponent: areaRequest.value?.appendedComponent,
    })),
    imageSelectConfirmText: computed(() => areaRequest.value?.resolveText ?? ''),
    handleSelectBitmapArea,
    saveSelectBitmapArea(area: PictureArea): PictureArea {
      answer(area);
      return area;
    },
    cancelSelectBitmapArea: (): void => answer(undefined),
  };
}
