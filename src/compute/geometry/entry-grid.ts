/** A place where something can be begun. */
export interface Entry {
  /** What begins there. */
  item: number;
  x: number;
  y: number;
}

/** Points in square cells, to find the nearest one that is still there. */
export class EntryGrid {
  private readonly cells = new Map<number, Entry[]>();
  private readonly size: number;
  private readonly columns: number;
  private readonly rows: number;
  private readonly left: number;
  private readonly top: number;

  constructor(entries: Entry[]) {
    let [minX, minY, maxX, maxY] = [Infinity, Infinity, -Infinity, -Infinity];
    for (const { x, y } of entries) {
      minX = Math.min(minX, x);
      minY = Math.min(minY, y);
      maxX = Math.max(maxX, x);
      maxY = Math.max(maxY, y);
    }
    const [width, height] = [maxX - minX, maxY - minY];
    this.size = Math.max(Math.sqrt((width * height) / entries.length), Math.max(width, height) / 1000, 1e-3);
    [this.left, this.top] = [minX, minY];
    this.columns = Math.floor(width / this.size) + 1;
    this.rows = Math.floor(height / this.size) + 1;
  }

  private column = (x: number) => Math.min(this.columns - 1, Math.max(0, Math.floor((x - this.left) / this.size)));
  private row = (y: number) => Math.min(this.rows - 1, Math.max(0, Math.floor((y - this.top) / this.size)));

  add(entry: Entry): void {
    const key = this.row(entry.y) * this.columns + this.column(entry.x);
    const cell = this.cells.get(key);
    if (cell) cell.push(entry);
    else this.cells.set(key, [entry]);
  }

  /** Entries of what is done are dropped on the way. */
  nearest(x: number, y: number, done: Uint8Array): Entry | undefined {
    const [column, row] = [this.column(x), this.row(y)];
    let best: Entry | undefined;
    let bestDistance = Infinity;
    const look = (atColumn: number, atRow: number) => {
      if (atColumn < 0 || atRow < 0 || atColumn >= this.columns || atRow >= this.rows) return;
      const key = atRow * this.columns + atColumn;
      const cell = this.cells.get(key);
      if (!cell) return;
      let kept = 0;
      for (const entry of cell) {
        if (done[entry.item]) continue;
        cell[kept++] = entry;
        const distance = (entry.x - x) ** 2 + (entry.y - y) ** 2;
        if (distance < bestDistance) [best, bestDistance] = [entry, distance];
      }
      cell.length = kept;
      if (kept === 0) this.cells.delete(key);
    };
    if (this.cells.size === 0) return undefined;
    for (let ring = 0; ring <= Math.max(this.columns, this.rows); ring++) {
      if (best && (ring - 1) * this.size > Math.sqrt(bestDistance)) break;
      if (ring === 0) look(column, row);
      for (let step = -ring; ring > 0 && step <= ring; step++) {
        look(column + step, row - ring);
        look(column + step, row + ring);
        if (Math.abs(step) === ring) continue;
        look(column - ring, row + step);
        look(column + ring, row + step);
      }
    }
    return best;
  }
}
