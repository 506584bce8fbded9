import { transformRect } from '@/geometry/points-and-rects';
import type { PointLike } from '@/geometry/point';
import { Rectangle } from '@/geometry/rectangle';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import type { SceneNode, SpriteNode } from '../scene';
import { getMatrixWithin } from './element-transform';
import { getMaskObject } from './masks';
import { getOpaquePixelBounds } from './opaque-pixels';
import { composeImageWithPath } from './path-drawing';
import { previewCanvasInConsole } from './preview';
import { getImageSize } from './surface';

/** What a sprite may know better than its picture. */
interface MaskedSprite extends SpriteNode {
  getTextureImageSource?(): CanvasImageSource | null | undefined;
  getMaskedLocalBounds?(): Rectangle | null | undefined;
}

/** Pixels of the stored picture for each pixel of the sprite: less than 1 when a large picture was reduced. */
export function getTextureResourceScale(sprite: SpriteNode): PointLike {
  const { picture } = sprite;
  const source = picture?.resource as CanvasImageSource | null | undefined;
  if (!picture || !source) return { x: 1, y: 1 };
  const { width, height } = getImageSize(source);
  const scale = { x: width / picture.width, y: height / picture.height };
  return Number.isFinite(scale.x) && Number.isFinite(scale.y) ? scale : { x: 1, y: 1 };
}

export function hasResourceScale(spriteOrScale: SpriteNode | PointLike): boolean {
  const { x, y } = 'picture' in spriteOrScale ? getTextureResourceScale(spriteOrScale) : spriteOrScale;
  return x !== 1 || y !== 1;
}

/** The sprite's picture, transparent outside its mask; 1 × 1 and empty when there is nothing to cut. */
export function renderMaskedImageData(sprite: MaskedSprite, rotation = 0): ImageData {
  const mask = getMaskObject(sprite);
  const source = sprite.getTextureImageSource?.() ?? (sprite.picture?.resource as CanvasImageSource | null | undefined);
  const size = source && getImageSize(source);
  if (!mask || !source || !size?.width || !size.height) return new ImageData(1, 1);

  const scale = getTextureResourceScale(sprite);
  const path = mask.toPathData({ useOutline: mask.type !== DISPLAY_TYPE.PEN }).clone();
  path.transform(getMatrixWithin(mask, sprite).scale(scale.x, scale.y));
  const canvas = composeImageWithPath(source, path.toString(), {
    imgRotation: rotation,
    fillRule: (mask as { fillRule?: CanvasFillRule }).fillRule,
  });
  if ((globalThis as { canvas_debug?: { previewCanvasClip?: boolean } }).canvas_debug?.previewCanvasClip)
    previewCanvasInConsole(canvas);
  if (!canvas.width || !canvas.height) return new ImageData(1, 1);
  return canvas.getContext('2d')!.getImageData(0, 0, canvas.width, canvas.height);
}

/** The box around what shows of a masked sprite, in its own coordinates; empty when that is nothing. */
export function measureMaskedContent(sprite: MaskedSprite, pixels = renderMaskedImageData(sprite)): Rectangle {
  const { x, y, width, height } = getOpaquePixelBounds(pixels);
  const scale = getTextureResourceScale(sprite);
  return new Rectangle(x / scale.x, y / scale.y, width / scale.x, height / scale.y);
}

/** The same in the frame's coordinates, or the world's without one. */
function getMaskedContentRect(sprite: MaskedSprite, frame?: SceneNode | null): Rectangle {
  const content = sprite.getMaskedLocalBounds?.() ?? measureMaskedContent(sprite);
  if (!content.width || !content.height) return new Rectangle();
  return transformRect(content.clone(), getMatrixWithin(sprite, frame));
}

/** The world box of what is seen of an element: of a masked picture only the part under its mask. */
export function getVisualBounds(element: SceneNode, out = new Rectangle()): Rectangle {
  if (!element.isSprite || !element.mask) return element.getBounds(out);
  return out.copyFrom(getMaskedContentRect(element as SpriteNode));
}

export function spriteContainsPoint(sprite: SpriteNode, globalPoint: PointLike, tolerance = 0): boolean {
  const { x, y } = sprite.toLocal(globalPoint);
  const { contentWidth: width, contentHeight: height, anchor } = sprite;
  const left = -width * anchor.x;
  const top = -height * anchor.y;
  return left - tolerance <= x && x < left + width + tolerance && top - tolerance <= y && y < top + height + tolerance;
}
