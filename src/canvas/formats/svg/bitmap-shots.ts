import type { RectangleLike } from '@/geometry/rectangle';
import { fitSizeWithLimits } from '@/geometry/sizes';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import type { SceneElement } from '../../contracts';
import type { SvgNode } from '../../model/svg-hooks';
import type { QCanvas } from '../../q-canvas/q-canvas';
import { renderOffscreen } from '../offscreen';
import type { BitmapExtraOptions, ElementData } from './element-data';
import type { SvgFrame } from './frame';
import { childNodes } from './serialize';

type UpdateCounted = SceneElement & { graphicsUpdateId?: number };

const thumbnailUrls = new WeakMap<SceneElement, { updateId: number | undefined; url: string }>();

/** Pictures of bitmap elements for a document, without their place in it. */
export class BitmapShots {
  constructor(
    private readonly canvas: QCanvas,
    private readonly options: BitmapExtraOptions,
    private readonly frame: SvgFrame,
  ) {}

  /** Draws what the element's `image` node frames: of a masked picture that is only a part. */
  shoot(element: SceneElement, image: SvgNode, fitSize = this.options.sizeFit): HTMLCanvasElement {
    const { sizeMode, renderedScale = 1 } = this.options;
    const contentFrame = image.attrs as unknown as RectangleLike;
    const { width, height } = contentFrame;
    const scale = sizeMode === 'rendered' ? this.frame.viewScale * renderedScale * Math.abs(element.scale.x) : 1;
    const size = { width: width * scale, height: height * scale };
    const fitted = fitSize ? fitSizeWithLimits(size, fitSize) : size;
    // Fill and line of the print view are nodes of their own in the document.
    const { overlay } = element;
    if (overlay) overlay.visible = false;
    try {
      return renderOffscreen(element, (node, options) => this.canvas.app.extract(node, options), {
        contentFrame,
        scale: (fitted.width || 1) / (width || 1),
        maxSize: this.canvas.contextInfo?.bitmapMaxSize,
      }).canvas;
    } finally {
      if (overlay) overlay.visible = true;
    }
  }

  getUrl(element: UpdateCounted, image: SvgNode): string {
    const { urlCache, urlCacheImgSize = { width: 64, height: 64 } } = this.options;
    if (!urlCache) return this.shoot(element, image).toDataURL();
    const updateId = element.graphicsUpdateId;
    const kept = thumbnailUrls.get(element);
    if (kept && updateId !== undefined && kept.updateId === updateId) return kept.url;
    const { width: maxWidth, height: maxHeight } = urlCacheImgSize;
    const url = this.shoot(element, image, { maxWidth, maxHeight }).toDataURL();
    thumbnailUrls.set(element, { updateId, url });
    return url;
  }

  /** Puts the picture into the element's own `image` node. */
  fill({ obj, data }: ElementData): void {
    if (obj.type !== DISPLAY_TYPE.BITMAP) return;
    const images = data.tag === 'image' ? [data] : childNodes(data).filter(({ tag }) => tag === 'image');
    for (const image of images) image.attrs['xlink:href'] = this.getUrl(obj, image);
  }
}
