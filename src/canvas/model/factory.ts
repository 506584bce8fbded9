/*
 * Loading this module registers a constructor for each of eight element types, and
 * `createDisplayByType` is passed on from here so that whoever imports it gets the registrations
 * too. The same function is put on `globalThis` once; the check before it matters because a
 * property defined this way can't be redefined with another value.
 */
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import { BitmapElement } from './bitmap';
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
// Both classes share one type: a record with a `curveSetting` becomes the custom curve, any other,
// or none, a plain path.
registerElementKind(DISPLAY_TYPE.PATH, record =>
  record?.curveSetting
    ? new CustomCurvePathElement(null, { dataJSON: record, curveSetting: record.curveSetting })
    : new PathElement(null, record),
);

// Extensions and path routines that can't import the factory find it here.
if (!('createDisplayFn' in globalThis))
  Object.defineProperty(globalThis, 'createDisplayFn', { value: createDisplayByType });
