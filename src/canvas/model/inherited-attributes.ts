import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import { deepCopy, mergeDeep } from './deep-copy';
import { clonePickDisplayStyle } from './display-style';
import type { CanvasElement, ElementRecord } from './element';

/** What a new element keeps of the one it is made from; place and identity come from the operation that makes it. */
export const INHERITABLE_ATTRIBUTE_KEYS = [
  'isFill',
  'lockRatio',
  'zOrder',
  'groupTag',
  'layerTag',
  'layerColor',
  'visible',
  'enableFill',
  'enableTransform',
  'lockState',
  'visibleState',
  'name',
  'originColor',
  'sourceId',
] as const;

/** An element that only gets another outline keeps more: also what a machine has noted on it, such as lead lines. */
const ATTRIBUTES_BESIDE_OUTLINE = [...INHERITABLE_ATTRIBUTE_KEYS, 'fillRule', 'customData', 'resourceOrigin'] as const;

const TYPE_INHERITABLE_ATTRIBUTE_KEYS: Readonly<Record<string, readonly string[]>> = {
  [DISPLAY_TYPE.TEXT]: ['style'],
  [DISPLAY_TYPE.PATH]: ['fillRule'],
};

const pick = (element: CanvasElement, keys: readonly string[]): ElementRecord =>
  Object.fromEntries(keys.map(key => [key, deepCopy((element as Record<string, any>)[key])]));

export function pickInheritableAttributes(element: CanvasElement): ElementRecord {
  return mergeDeep(pick(element, INHERITABLE_ATTRIBUTE_KEYS), element.displayStyle ?? {});
}

/** All but its outline, its place and its id. */
export function pickAttributesBesideOutline(element: CanvasElement): ElementRecord {
  const own = ATTRIBUTES_BESIDE_OUTLINE.filter(key => key in element);
  return { ...pick(element, own), ...clonePickDisplayStyle(element.displayStyle) };
}

/** With what elements of this type have besides: the style of a text, the fill rule of a path. */
export function pickTypedInheritableAttributes(element: CanvasElement): ElementRecord {
  const extra = TYPE_INHERITABLE_ATTRIBUTE_KEYS[element.type] ?? [];
  return mergeDeep(
    pick(element, [...INHERITABLE_ATTRIBUTE_KEYS, ...extra]),
    element.clonePickDisplayStyle(element.displayStyle),
  );
}
