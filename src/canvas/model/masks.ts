import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import { DISPLAY_VIEW_TYPE } from '../enums';
import type { SceneNode } from '../scene';
import type { CanvasElement, ElementRecord } from './element';
import { GlobalCanvasConfig } from './global-config';
import { createDisplayByType } from './kinds';
import { isDescendantOf } from './node-tree';

export function getMaskObject(container: SceneNode): CanvasElement | null {
  return container.mask as CanvasElement | null;
}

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
  if (isDescendantOf(container, mask)) mask.removeFromParent();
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
    if (!isDescendantOf(sprite, present)) return;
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
