import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import { BitmapElement } from './bitmap';
import { deepCopy, mergeDeep } from './deep-copy';
import type { CanvasElement, ElementRecord } from './element';
import { createDisplayByType, registerElementKind } from './kinds';
import { CustomCurvePathElement, PathElement } from './path-element';
import { CircleElement, LineElement, PenElement, PolygonElement, RectElement } from './shapes';
import { TextElement } from './text/text-element';

export { createDisplayByType };

registerElementKind(DISPLAY_TYPE.CIRCLE, record => new CircleElement(record));
registerElementKind(DISPLAY_TYPE.LINE, record => new LineElement(record));
registerElementKind(DISPLAY_TYPE.PEN, record => new PenElement(record));
registerElementKind(DISPLAY_TYPE.RECT, record => new RectElement(record));
registerElementKind(DISPLAY_TYPE.POLYGON, record => new PolygonElement(record));
registerElementKind(DISPLAY_TYPE.BITMAP, record => new BitmapElement(record?.base64 ?? '', record));
registerElementKind(DISPLAY_TYPE.TEXT, record => new TextElement(record));
registerElementKind(DISPLAY_TYPE.PATH, record =>
  record?.curveSetting
    ? new CustomCurvePathElement(null, { dataJSON: record, curveSetting: record.curveSetting })
    : new PathElement(null, record),
);

// Extensions and path routines that can't import the factory find it here.
if (!('createDisplayFn' in globalThis))
  Object.defineProperty(globalThis, 'createDisplayFn', { value: createDisplayByType });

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

export const TYPE_INHERITABLE_ATTRIBUTE_KEYS: Readonly<Record<string, readonly string[]>> = {
  [DISPLAY_TYPE.TEXT]: ['style'],
  [DISPLAY_TYPE.PATH]: ['fillRule'],
};

const pick = (element: CanvasElement, keys: readonly string[]): ElementRecord =>
  Object.fromEntries(keys.map(key => [key, deepCopy((element as Record<string, any>)[key])]));

export function pickInheritableAttributes(element: CanvasElement): ElementRecord {
  return mergeDeep(pick(element, INHERITABLE_ATTRIBUTE_KEYS), element.displayStyle ?? {});
}

/** With what elements of this type have besides: the style of a text, the fill rule of a path. */
export function pickTypedInheritableAttributes(element: CanvasElement): ElementRecord {
  const extra = TYPE_INHERITABLE_ATTRIBUTE_KEYS[element.type] ?? [];
  return mergeDeep(
    pick(element, [...INHERITABLE_ATTRIBUTE_KEYS, ...extra]),
    element.clonePickDisplayStyle(element.displayStyle),
  );
}
