import type { PointLike } from '@/geometry/point';
import type { ElementRecord, SceneElement } from '../contracts';
import type { ElementQuery } from './display-layer';
import type { QCanvas } from './q-canvas';

interface Kept {
  record: ElementRecord;
  position: PointLike;
  scale: PointLike;
}

const kept = new WeakMap<QCanvas, Map<SceneElement, Kept>>();

const copyPoint = ({ x, y }: PointLike): PointLike => ({ x, y });

function putBack(element: SceneElement, { record, position, scale }: Kept): void {
  if (element.destroyed) return;
  element.parseJSON({ text: record.text, style: record.style });
  element.scale.set(scale.x, scale.y);
  element.position.set(position.x, position.y);
}

/**
 * Texts that are shown as they would be, while the pointer rests on a choice. Only the picture changes: whoever asks for
 * their records, be it the file, the history or the recovery copy, gets what they really are.
 */
export class TryingOnMixin {
  tryOn(this: QCanvas, attributes: ElementRecord, query: ElementQuery): void {
    const all = kept.get(this) ?? new Map<SceneElement, Kept>();
    for (const element of this.getViewportDisplayObjects(query)) {
      const before = all.get(element);
      if (before) putBack(element, before);
      else {
        const record = this.recordOf(element, { texture: true });
        all.set(element, { record, position: copyPoint(element.position), scale: copyPoint(element.scale) });
      }
      element.parseJSON(attributes);
      element.applyTextAnchorFixup?.();
    }
    kept.set(this, all);
    this.followLook();
  }

  /** Every true change, and everything that takes a picture of the drawing, begins with this. */
  endTryingOn(this: QCanvas): void {
    const all = kept.get(this);
    if (!all?.size) return;
    kept.delete(this);
    for (const [element, before] of all) putBack(element, before);
    this.followLook();
  }

  followLook(this: QCanvas): void {
    this.transformer.update();
    this.transformer.updateGroupBounds();
    this.textCurve?.draw();
  }

  /** What an element is while it is shown as something else. */
  recordBehindLook(this: QCanvas, element: SceneElement, glyphs = true): ElementRecord | undefined {
    const record = kept.get(this)?.get(element)?.record;
    if (!record || glyphs) return record && { ...record };
    const { fontData: _font, charJSONs: _letters, ...others } = record;
    return others;
  }
}
