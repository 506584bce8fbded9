/** Paper that is brighter than this was drawn, or scanned in an even light. */
const WHITE = 245;
/** Below this the picture isn't one of a sheet of paper. */
const DARK = 100;
const CELL = 64;
/** Of the paper's own brightness: what is darker counts as ink, and a pencil's line is well below. */
const INK = 0.65;
/** No shadow makes paper darker than this, compared with the rest of the sheet; a large black area does. */
const DEEPEST_SHADOW = 0.6;

export interface Image {
  data: Uint8ClampedArray;
  width: number;
  height: number;
}

export const grayAt = (data: ArrayLike<number>, i: number) => 0.3 * data[i] + 0.6 * data[i + 1] + 0.1 * data[i + 2];
const share = (values: number[], part: number) => values.sort((a, b) => a - b)[Math.floor(values.length * part)];

/** How bright the paper is in each square of the picture. */
function readPaper({ data, width, height }: Image, columns: number, rows: number): number[] {
  return Array.from({ length: columns * rows }, (_, cell) => {
    const left = (cell % columns) * CELL;
    const top = Math.floor(cell / columns) * CELL;
    const seen: number[] = [];
    for (let y = top; y < Math.min(height, top + CELL); y += 4)
      for (let x = left; x < Math.min(width, left + CELL); x += 4) seen.push(grayAt(data, (y * width + x) * 4));
    return share(seen, 0.8);
  });
}

/**
 * A photo of a drawing on paper, as if that were white everywhere and the pencil as dark as `threshold` asks. Pencil on
 * a shadowed sheet is brighter or darker than any fixed value from one place to the next. Other pictures stay as they are.
 */
export function evenLight(image: Image, threshold: number): Image {
  const { data, width, height } = image;
  const [columns, rows] = [Math.ceil(width / CELL), Math.ceil(height / CELL)];
  const paper = readPaper(image, columns, rows);
  const usual = share([...paper], 0.5);
  if (!(usual > DARK && usual < WHITE)) return image;
  const brightness = paper.map(value => Math.max(value, usual * DEEPEST_SHADOW));

  const even = new Uint8ClampedArray(data.length).fill(255);
  const place = (at: number, last: number) => Math.min(last, Math.max(0, at / CELL - 0.5));
  for (let y = 0, i = 0; y < height; y++) {
    const row = place(y, rows - 1);
    const upper = Math.floor(row) * columns;
    const lower = Math.min(rows - 1, Math.floor(row) + 1) * columns;
    const down = row % 1;
    for (let x = 0; x < width; x++, i += 4) {
      const column = place(x, columns - 1);
      const left = Math.floor(column);
      const right = Math.min(columns - 1, left + 1);
      const across = column % 1;
      const above = brightness[upper + left] * (1 - across) + brightness[upper + right] * across;
      const below = brightness[lower + left] * (1 - across) + brightness[lower + right] * across;
      const gray = grayAt(data, i) / (above * (1 - down) + below * down);
      even[i] = even[i + 1] = even[i + 2] = (gray / INK) * threshold;
    }
  }
  return { data: even, width, height };
}
