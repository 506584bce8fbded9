import { mean } from 'lodash-es';
import type { GrownPieces } from './grown-pieces';
import { mark } from './overlap-fields';
import { lengthUsedBy, repeatableChance, sizesOf, type PackingRequest, type Placing } from './placing';

/** Cells across a usual part; fewer where there are many shapes. */
const FINE = 80;
const MANY = 400;
const MOST_CELLS = 4e6;
/** What only touches a cell leaves it free. */
const REACH = 0.5 - 1e-4;
/** Cells far from each other are looked at first: one of them soon tells that a place is taken. */
const STRIDE = 7;
/** So far beyond the sheet parts are laid, to know which order needs least. */
const BEYOND = 1.5;
const FIT = 1e-6;

/**
 * Lays parts by their outlines, one after the other: each at the first free place from the left, turned so that it ends
 * soonest. The largest come first; other orders may need less.
 */
export class PlainPlaces {
  readonly #cell: number;
  readonly #rows: number;
  readonly #columns: number;
  readonly #width: number;
  /** Column by column: how many cells from this one on are taken. */
  #taken: Uint32Array;
  readonly #empty: Uint32Array;
  /** The cells that a shape covers at the sheet's corner. */
  readonly #cells: (Uint32Array | undefined)[] = [];
  /** Places only ever get fewer: the next part of the same shape goes on where this one has found its own. */
  #begun: number[] = [];

  constructor(
    private readonly request: PackingRequest,
    private readonly pieces: GrownPieces,
    /** Whether the time is up for who has a result already, or has none. */
    private readonly isOver: (hasResult: boolean) => boolean,
  ) {
    const { shapes, fixed = [], width, height } = request;
    this.#width = width * BEYOND;
    const fine = mean(sizesOf(request)) / (shapes.length > MANY ? FINE / 2 : FINE);
    this.#cell = Math.max(fine, Math.sqrt((this.#width * height) / MOST_CELLS));
    this.#rows = Math.ceil(height / this.#cell) + 1;
    this.#columns = Math.ceil(this.#width / this.#cell) + 1;
    this.#taken = new Uint32Array(this.#rows * this.#columns);
    for (const place of fixed) this.#lay(place);
    this.#empty = this.#taken;
  }

  /** The shortest that so many orders need, if that is on the sheet and as long as there is time. */
  find(orders: number): Placing[] | undefined {
    const { shapes, parts, width } = this.request;
    const sizeOf = (part: number) => shapes[parts[part].shapes[0]].width * shapes[parts[part].shapes[0]].height;
    let order = [...parts.keys()].sort((one, other) => sizeOf(other) - sizeOf(one));
    let best: Placing[] | undefined;
    let least = Infinity;
    const chance = repeatableChance(1);
    const pick = () => Math.floor(chance() * order.length);
    const fits = () => least <= width + FIT;
    for (let round = 0; round < orders && !this.isOver(fits()); round++) {
      const tried = [...order];
      // Another part's turn comes sooner or later.
      if (round) tried.splice(pick(), 0, ...tried.splice(pick(), 1));
      const places = this.#layInOrder(tried);
      const used = places ? lengthUsedBy(places, shapes) : Infinity;
      if (used <= least) [best, least, order] = [places ?? best, used, tried];
    }
    return fits() ? best : undefined;
  }

  #layInOrder(order: readonly number[]): Placing[] | undefined {
    const { shapes, parts } = this.request;
    this.#taken = this.#empty.slice();
    this.#begun = [];
    const places: Placing[] = [];
    for (const part of order) {
      let [best, end] = [undefined as Placing | undefined, Infinity];
      for (const shape of parts[part].shapes) {
        const found = this.isOver(false) ? undefined : this.#findFree(shape, end);
        if (found) [best, end] = [found, found.x + shapes[shape].width];
      }
      if (!best) return undefined;
      this.#lay((places[part] = best));
    }
    return places;
  }

  /** The cells of the sheet that a shape covers there; once it is laid, with the distance that others keep. */
  #cellsOf({ shape, x, y }: Placing, room = 0): Uint32Array {
    const [cell, rows] = [this.#cell, this.#rows];
    const box = this.request.shapes[shape];
    const [left, top] = [x, y].map(start => Math.max(0, Math.floor((start - room) / cell + REACH - 0.5)));
    const across = Math.min(this.#columns, Math.ceil((x + box.width + room) / cell)) - left;
    const down = Math.min(rows, Math.ceil((y + box.height + room) / cell)) - top;
    const depths = new Float32Array(across * down);
    const field = { columns: across, rows: down, x: (left + 0.5) * cell - x, y: (top + 0.5) * cell - y, depths };
    const areas = room ? this.pieces.around(shape).map(({ points }) => points) : box.pieces;
    for (const area of areas) mark(field, area, cell, REACH);
    const cells: number[] = [];
    for (let column = 0; column < across; column++)
      for (let row = 0; row < down; row++)
        if (depths[row * across + column]) cells.push((left + column) * rows + top + row);
    return Uint32Array.from(cells);
  }

  #lay(place: Placing): void {
    const [taken, rows] = [this.#taken, this.#rows];
    const cells = this.#cellsOf(place, this.request.spacing);
    if (!cells.length) return;
    for (const at of cells) taken[at] = 1;
    const [first, last] = [cells[0], cells[cells.length - 1]].map(at => Math.floor(at / rows));
    // The last row is below the sheet, and nobody looks there.
    for (let at = (last + 1) * rows - 2; at >= first * rows; at--) if (taken[at]) taken[at] = taken[at + 1] + 1;
  }

  #spreadCellsOf(shape: number): Uint32Array {
    const cells = this.#cellsOf({ shape, x: 0, y: 0 });
    const spread = new Uint32Array(cells.length);
    for (let start = 0, to = 0; start < STRIDE; start++)
      for (let at = start; at < cells.length; at += STRIDE) spread[to++] = cells[at];
    return spread;
  }

  #findFree(shape: number, end: number): Placing | undefined {
    const [cell, rows, taken] = [this.#cell, this.#rows, this.#taken];
    const box = this.request.shapes[shape];
    const cells = (this.#cells[shape] ??= this.#spreadCellsOf(shape));
    const lastColumn = Math.floor((this.#width - box.width) / cell + FIT);
    const lastRow = Math.floor((this.request.height - box.height) / cell + FIT);
    for (let column = this.#begun[shape] ?? 0; column <= lastColumn; column++) {
      this.#begun[shape] = column;
      if (column * cell + box.width >= end) return undefined;
      const top = column * rows;
      for (let at = top; at <= top + lastRow;) {
        let way = 0;
        for (let i = 0; i < cells.length && !way; i++) way = taken[at + cells[i]];
        if (!way) return { shape, x: column * cell, y: (at - top) * cell };
        at += way;
      }
    }
    this.#begun[shape] = lastColumn + 1;
    return undefined;
  }
}
