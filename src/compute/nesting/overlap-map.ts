import { COARSE, type OverlapFields } from './overlap-fields';
import type { PackingRequest, Placing } from './placing';

export const CANDIDATES = 6;

/** By how much others count that a part overlaps; not at all with 0. */
type WeightOf = (other: number) => number;

/** A first look at a whole sheet: where a shape would overlap others, and how much. */
export class OverlapMap {
  /** Kept from one look to the next, since there are thousands. */
  #values = new Float32Array();

  constructor(
    private readonly request: PackingRequest,
    private readonly fields: OverlapFields,
    private readonly chance: () => number,
  ) {}

  /** On a sheet of this length, the best places that overlap less than those around them. */
  findLowest(shape: number, length: number, others: readonly Placing[], weightOf: WeightOf) {
    const { values, columns, rows, step } = this.#draw(shape, length, others, weightOf);
    const best: (Placing & { cost: number })[] = [];
    let worst = Infinity;
    for (let row = 0, at = 0; row < rows; row++)
      for (let column = 0; column < columns; column++, at++) {
        const cost = values[at];
        if (cost >= worst) continue;
        const isHigher =
          (column > 0 && values[at - 1] < cost) ||
          (column + 1 < columns && values[at + 1] < cost) ||
          (row > 0 && values[at - columns] < cost) ||
          (row + 1 < rows && values[at + columns] < cost);
        if (isHigher) continue;
        best.push({ shape, x: column * step, y: row * step, cost: cost + this.chance() * 1e-3 });
        best.sort((one, other) => one.cost - other.cost);
        if (best.length > CANDIDATES) best.pop();
        if (best.length === CANDIDATES) worst = best.at(-1)!.cost;
      }
    return best;
  }

  #draw(shape: number, length: number, others: readonly Placing[], weightOf: WeightOf) {
    const { width, height } = this.request.shapes[shape];
    const step = this.fields.cell * COARSE;
    const columns = Math.floor((length - width) / step) + 1;
    const rows = Math.floor((this.request.height - height) / step) + 1;
    const size = Math.max(0, columns) * Math.max(0, rows);
    if (this.#values.length < size) this.#values = new Float32Array(size);
    const values = this.#values.fill(0);
    others.forEach((place, other) => {
      const weight = weightOf(other);
      if (!weight) return;
      const field = this.fields.coarseOf(place.shape, shape);
      const left = Math.round((place.x + field.x) / step);
      const top = Math.round((place.y + field.y) / step);
      const lastColumn = Math.min(columns, left + field.columns);
      const lastRow = Math.min(rows, top + field.rows);
      const firstColumn = Math.max(0, left);
      const { depths } = field;
      for (let row = Math.max(0, top); row < lastRow; row++) {
        const end = row * columns + lastColumn;
        let from = (row - top) * field.columns + firstColumn - left;
        for (let at = row * columns + firstColumn; at < end; at++) values[at] += weight * depths[from++];
      }
    });
    return { values, columns, rows, step };
  }
}
