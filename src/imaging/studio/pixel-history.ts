import { createSurface } from '@/canvas/model/surface';

const TILE = 128;
/** Bytes that all steps together may take; older ones are forgotten. */
const BUDGET = 200 * 2 ** 20;

interface Area {
  x: number;
  y: number;
  width: number;
  height: number;
}

interface Tile {
  x: number;
  y: number;
  pixels: ImageData;
}

/** Undo and redo for a surface that is painted on. A step keeps only the squares that it has changed. */
export class PixelHistory {
  readonly #context: CanvasRenderingContext2D;
  /** The surface as it was after the last step. */
  readonly #last: CanvasRenderingContext2D;
  #undo: Tile[][] = [];
  #redo: Tile[][] = [];
  #hasForgotten = false;

  constructor(
    readonly surface: HTMLCanvasElement,
    readonly onChange: (state: { canUndo: boolean; canRedo: boolean }) => void = () => {},
    readonly budget = BUDGET,
  ) {
    this.#context = surface.getContext('2d', { willReadFrequently: true })!;
    this.#last = createSurface(surface.width, surface.height).getContext('2d', { willReadFrequently: true })!;
    this.#last.drawImage(surface, 0, 0);
  }

  get canUndo(): boolean {
    return this.#undo.length > 0;
  }
  get canRedo(): boolean {
    return this.#redo.length > 0;
  }
  /** Whether the surface isn't as it began: steps that were forgotten can't be taken back. */
  get isChanged(): boolean {
    return this.#hasForgotten || this.canUndo;
  }

  /** Ends a step that has painted within an area. Answers whether anything has changed. */
  commit({ x, y, width, height }: Area = { x: 0, y: 0, ...sizeOf(this.surface) }): boolean {
    const { width: right, height: bottom } = this.surface;
    const tiles: Tile[] = [];
    for (let top = floorTo(Math.max(0, y)); top < Math.min(bottom, y + height); top += TILE)
      for (let left = floorTo(Math.max(0, x)); left < Math.min(right, x + width); left += TILE) {
        const size = [Math.min(TILE, right - left), Math.min(TILE, bottom - top)] as const;
        const before = this.#last.getImageData(left, top, ...size);
        const after = this.#context.getImageData(left, top, ...size);
        if (compareImageData(before, after)) continue;
        tiles.push({ x: left, y: top, pixels: before });
        this.#last.putImageData(after, left, top);
      }
    if (!tiles.length) return false;
    this.#undo.push(tiles);
    this.#redo = [];
    while (this.#undo.length > 1 && bytesOf(this.#undo) > this.budget) {
      this.#undo.shift();
      this.#hasForgotten = true;
    }
    this.#tell();
    return true;
  }

  undo(): boolean {
    return this.#swap(this.#undo, this.#redo);
  }
  redo(): boolean {
    return this.#swap(this.#redo, this.#undo);
  }

  #swap(from: Tile[][], to: Tile[][]): boolean {
    const tiles = from.pop();
    if (!tiles) return false;
    to.push(
      tiles.map(({ x, y, pixels }) => {
        const present = this.#last.getImageData(x, y, pixels.width, pixels.height);
        for (const context of [this.#context, this.#last]) context.putImageData(pixels, x, y);
        return { x, y, pixels: present };
      }),
    );
    this.#tell();
    return true;
  }

  #tell(): void {
    this.onChange({ canUndo: this.canUndo, canRedo: this.canRedo });
  }
}

const sizeOf = ({ width, height }: HTMLCanvasElement) => ({ width, height });
const floorTo = (value: number) => Math.floor(value / TILE) * TILE;
const bytesOf = (steps: Tile[][]) =>
  steps.reduce((sum, tiles) => sum + tiles.reduce((bytes, { pixels }) => bytes + pixels.data.length, 0), 0);

/** Whether two of one size are the same. */
export function compareImageData({ data: one }: ImageData, { data: other }: ImageData): boolean {
  const [a, b] = [new Uint32Array(one.buffer), new Uint32Array(other.buffer)];
  return a.every((value, i) => value === b[i]);
}
