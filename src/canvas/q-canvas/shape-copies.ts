import type { ElementRecord } from '../contracts';
import { calculateGroupOrientedBounds } from '../tools/transformer/measure';
import type { QCanvas } from './q-canvas';

/** Copies of a design for each place in a picture that looks like what lies below it. */
export class ShapeCopiesMixin {
  /** The photo of the work area and what to look for in it. */
  getShapeMatchData(this: QCanvas): { displaysJSON: ElementRecord[]; options: ElementRecord } | Record<string, never> {
    if (!this.selected.length) return {};
    const photo = this.takeBackgroundPicture();
    const { width: w, height: h } = photo;
    const bitmap = photo.getContext('2d')!.getImageData(0, 0, w, h).data;
    const { x, y } = this.viewport.toLocal(calculateGroupOrientedBounds(this.selected, 0).center);
    return { displaysJSON: this.recordsOf(this.selected, { texture: true }), options: { x, y, bitmap, w, h } };
  }

  addShapeMatchResult(
    this: QCanvas,
    results: readonly ElementRecord[][] | null | undefined,
    separate = false,
    { needRecord = true } = {},
  ): ElementRecord[] | ElementRecord[][] {
    if (!results?.length) return [];
    const lists = results.map(records => this.addDisplayToContainerByJSON(records, { createNewID: true }));
    // Without a step of their own, they mustn't become part of the next one.
    this.recordOperationLog(lists.flat(), { needRecord });
    const records = lists.map(elements => this.recordsOf(elements));
    return separate ? records : records.flat();
  }
}
