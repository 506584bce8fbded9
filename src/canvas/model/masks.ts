import type { PointLike } from '@/geometry/point';
import { Rectangle } from '@/geometry/rectangle';
import { transformRect } from '@/geometry/points-and-rects';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import { DISPLAY_VIEW_TYPE } from '../enums';
import type { SceneNode, SpriteNode } from '../scene';
import { GlobalCanvasConfig } from './global-config';
import type { CanvasElement, ElementRecord } from './element';
import { getMatrixWithin } from './element-transform';
import { getOpaquePixelBounds } from './opaque-pixels';
import { createDisplayByType } from './kinds';
import { composeImageWithPath } from './path-drawing';
import { previewCanvasInConsole } from './preview';
import { getImageSize } from './surface';

/** What a sprite may know better than its picture. */
interface MaskedSprite extends SpriteNode {
  getTextureImageSource?(): CanvasImageSource | null | undefined;
  getMaskedLocalBounds?(): Rectangle | null | undefined;
}

export function getMaskObject(container: SceneNode): CanvasElement | null {
  return container.mask as CanvasElement | null;
}

const isInside = (container: SceneNode, node: SceneNode) => {
  for (let up = node.parent; up; up = up.parent) if (up === container) return true;
  return false;
};

export function setMaskElement(container: SceneNode, element: CanvasElement): void {
  if (container.mask && container.mask !== element) clearMask(container);
  if (!element.enableFill) element.parseJSON({ enableFill: true });
  container.mask = element;
}

/** True when there was a mask to take away. */
export function clearMask(container: SceneNode): boolean {
  const mask = getMaskObject(container);
  if (!mask) return false;
  // A mask is always filled; released, it follows the page's setting again.
  if (!GlobalCanvasConfig.enableFill && mask.enableFill) mask.parseJSON?.({ enableFill: false });
  if (isInside(container, mask)) mask.removeFromParent();
  container.mask = null;
  return true;
}

/** Takes over the mask of a record; null removes it, nothing leaves it as it is. */
export function applyMaskRecord(sprite: SceneNode, record: ElementRecord | null | undefined): void {
  if (record === undefined) return;
  if (record === null) {
    clearMask(sprite);
    return;
  }
  const laser: ElementRecord = { ...record, viewType: DISPLAY_VIEW_TYPE.LASER };
  const place = (mask: SceneNode) => {
    if (record.offsetX !== undefined && record.offsetY !== undefined) mask.position.set(record.offsetX, record.offsetY);
  };
  const present = getMaskObject(sprite);
  if (present) {
    if (!isInside(sprite, present)) return;
    present.parseJSON(laser);
    place(present);
    return;
  }
  const mask = createDisplayByType(record.type ?? '', laser);
  if (!mask) return;
  mask.interactive = false;
  place(mask);
  sprite.addChild(mask);
  setMaskElement(sprite, mask);
}

/** The letters that a text's record carries, as one path in the text's place. */
export function outlineTextMask(text: ElementRecord): ElementRecord | undefined {
  const outlines = ((text.charJSONs ?? []) as ElementRecord[]).flatMap(record => {
    const letter = createDisplayByType(DISPLAY_TYPE.PATH, record);
    if (!letter) return [];
    letter.position.set(record.offsetX ?? 0, record.offsetY ?? 0);
    return letter.toPathData().transform(letter.localTransform).toString();
  });
  if (!outlines.length) return undefined;
  const { id, layerTag, layerColor, isFill } = text;
  // Of a welded text, its own rule is that of the united outline.
  const { fillRule } = text.charJSONs[0];
  const place = { offsetX: 0, offsetY: 0 };
  return { id, type: DISPLAY_TYPE.PATH, dPath: outlines.join(''), layerTag, layerColor, isFill, fillRule, ...place };
}

// ---- the picture under the mask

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
export function getVisualBounds(element: SceneNode, out?: Rectangle): Rectangle {
  if (!element.isSprite || !element.mask) return element.getBounds(out);
  return (out ?? new Rectangle()).copyFrom(getMaskedContentRect(element as SpriteNode));
}

export function spriteContainsPoint(sprite: SpriteNode, globalPoint: PointLike, tolerance = 0): boolean {
  const { x, y } = sprite.toLocal(globalPoint);
  const { contentWidth: width, contentHeight: height, anchor } = sprite;
  const left = -width * anchor.x;
  const top = -height * anchor.y;
  return left - tolerance <= x && x < left + width + tolerance && top - tolerance <= y && y < top + height + tolerance;
}
