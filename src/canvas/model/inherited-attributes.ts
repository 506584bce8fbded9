import { DEFAULT_PROCESS_ATTRIBUTES } from './bitmap/process-attributes';
import { deepCopy } from './deep-copy';
import { clonePickDisplayStyle } from './display-style';
import type { CanvasElement, ElementRecord } from './element';

/** What is neither place nor identity nor content. */
const INHERITABLE_ATTRIBUTE_KEYS = [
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
];

const { currentUrl: _, ...ADJUSTMENTS } = DEFAULT_PROCESS_ATTRIBUTES;

/** What belongs to the content, and still holds for what comes of it or stands in its place. */
const BESIDES = {
  /** Single letters, or outlines of their own. */
  part: ['style', 'fillRule'],
  /** The same outline, changed. What a machine has noted on it, such as lead lines, goes with it. */
  outline: ['fillRule', 'resourceOrigin', 'customData'],
  /** Another picture, as loaded: it is to look like the one before. */
  picture: [...Object.keys(ADJUSTMENTS), 'customData'],
};

/**
 * What an element, or its record, hands on to the one that takes its place with another outline, picture or text. Without
 * `besides`, nothing of its content goes on.
 */
export function pickInheritableAttributes(
  former: CanvasElement | ElementRecord,
  besides?: keyof typeof BESIDES,
): ElementRecord {
  const all = former as Record<string, unknown>;
  const keys = [...INHERITABLE_ATTRIBUTE_KEYS, ...(besides ? BESIDES[besides] : [])].filter(
    key => all[key] !== undefined,
  );
  const style = 'displayStyle' in former ? (former as CanvasElement).displayStyle : (former as ElementRecord);
  return { ...Object.fromEntries(keys.map(key => [key, deepCopy(all[key])])), ...clonePickDisplayStyle(style) };
}
