import { isEqual } from 'lodash-es';
import { Matrix } from '@/geometry/matrix';
import type { ElementRecord, SceneElement } from '../contracts';
import { DISPLAY_VIEW_TYPE } from '../enums';
import type { CanvasPicture } from '../model/bitmap';
import { createDisplayByType } from '../model/kinds';
import type { SceneNode } from '../scene';
import type { Bitmap } from './bitmap-masks';
import { MASK_EDITING_CONFIG } from './mask-editing-config';

/** Over a picture, while its mask is moved: what shows through the mask, and the mask's outline. */
export class MaskPreview {
  readonly #shown: CanvasPicture;
  readonly #outline: SceneElement;
  #shape: number[];

  constructor(
    private readonly bitmap: SceneElement,
    private readonly mask: SceneElement,
    frame: SceneNode,
  ) {
    this.#shown = (bitmap as Bitmap).cloneWithoutCompress(frame, { withMask: false });
    this.#outline = createDisplayByType<SceneElement>(mask.type, this.#outlineRecord())!;
    this.#shape = shapeOf(mask);
  }

  #outlineRecord(): ElementRecord {
    return {
      ...this.mask.toJSON(this.bitmap),
      id: undefined,
      isFill: false,
      layerColor: undefined,
      viewType: DISPLAY_VIEW_TYPE.LASER,
      lineColor: MASK_EDITING_CONFIG.outlineColor,
    };
  }

  show(layer: SceneNode): void {
    for (const node of [this.#shown, this.#outline]) {
      node.interactive = false;
      layer.addChild(node);
    }
    this.#shown.mask = this.mask;
    this.follow();
  }

  /** Goes to where picture and mask are now. */
  follow(): void {
    const { bitmap, mask } = this;
    // The copy has the size of the picture's pixels.
    const { width, height } = this.#shown.getLocalBounds();
    const own = bitmap.getLocalBounds();
    const stretch = new Matrix(own.width / width, 0, 0, own.height / height);
    this.#shown.setFromMatrix(bitmap.localTransform.clone().append(stretch));

    const shape = shapeOf(mask);
    if (!isEqual(this.#shape, shape)) this.#outline.parseJSON(this.#outlineRecord());
    this.#shape = shape;
    this.#outline.setFromMatrix(mask.localTransform);
  }

  destroy(): void {
    this.#shown.mask = null;
    this.#shown.destroy();
    this.#outline.destroy();
  }
}

/** Changes when a text is bent or a corner rounded. */
export function shapeOf(element: SceneElement): number[] {
  const { x, y, width, height } = element.getLocalBounds();
  const { radius = 0 } = element as { radius?: number };
  return [x, y, width, height, radius];
}
