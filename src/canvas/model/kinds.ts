import type { CanvasElement } from './element';
import type { ElementRecord } from './record';

type BuildElement = (record?: ElementRecord) => CanvasElement;

const kinds = new Map<string, BuildElement>();

/**
 * Each element kind is made known once; `factory.ts` does it for all of them. What the editor calls them and offers for them,
 * `selection-kind` and `editor-constants` say. An attribute of its own that changes the element's box stands in `FRAME_KEYS`
 * (`q-canvas/frame-events`), too.
 */
export function registerElementKind(type: string, build: BuildElement): void {
  kinds.set(type, build);
}

/** A new element outside any container; nothing for an unknown type or a record that can't be read. */
export function createDisplayByType<T extends CanvasElement = CanvasElement>(
  type: string,
  record?: ElementRecord,
): T | undefined {
  try {
    return kinds.get(type)?.(record) as T | undefined;
  } catch (error) {
    console.warn('The element could not be built:', error);
    return undefined;
  }
}
