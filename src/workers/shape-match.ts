interface PlacedRecord {
  x: number;
  y: number;
  angle?: number;
  [field: string]: unknown;
}

export interface ShapeMatchRequest {
  displaysJSON: PlacedRecord[];
  /** A place on the piece, and a picture of four bytes a pixel. */
  options: { x: number; y: number; bitmap: ArrayLike<number>; w: number; h: number };
}

/** Copies of the elements for every piece that looks like the one they lie on. */
export function getShapeMatchResult({ displaysJSON, options }: ShapeMatchRequest): PlacedRecord[][] {
  try {
    return placeCopies(displaysJSON, options, findAlikePieces(options));
  } catch (error) {
    console.error(error);
    return [];
  }
}

interface Piece {
  cx: number;
  cy: number;
  /** Degrees, against the piece at the given place. */
  angle: number;
}

/** Of a piece's pixels; less is a speck. */
const SMALLEST = 12;

/** The pieces that look like the one at the given place, this one included, and how they are turned. */
function findAlikePieces({ x, y, bitmap, w: width, h: height }: ShapeMatchRequest['options']): Piece[] {
  const [column, row] = [Math.round(x), Math.round(y)];
  if (!(column >= 0 && row >= 0 && column < width && row < height)) return [];
  const place = row * width + column;
  const gray = toGray(bitmap, width * height);
  const level = splitLevel(gray);
  const isLight = gray[place] > level;
  const isPiece = gray.map(value => Number(value > level === isLight));
  const regions = findRegions(isPiece, width, height);
  const reference = regions.find(({ pixels }) => pixels.includes(place));
  // What reaches the edge of the picture is the bed, not a piece on it.
  if (!reference || reference.touchesBorder || reference.pixels.length < SMALLEST) return [];
  const comparison = new Comparison(reference, width);
  return regions.flatMap(region => {
    const angle = region === reference ? 0 : comparison.turnOf(region);
    // Counted from the picture's corner, not from the middle of its first pixel.
    return angle === undefined ? [] : { cx: region.cx + 0.5, cy: region.cy + 0.5, angle };
  });
}

function toGray(bitmap: ArrayLike<number>, count: number): Uint8Array {
  const gray = new Uint8Array(count);
  for (let p = 0; p < count; p++)
    gray[p] = 0.299 * bitmap[p * 4] + 0.587 * bitmap[p * 4 + 1] + 0.114 * bitmap[p * 4 + 2];
  return gray;
}

/** The gray that best parts an image into dark and light (Otsu). */
function splitLevel(gray: Uint8Array): number {
  const histogram = new Float64Array(256);
  for (const value of gray) histogram[value]++;
  let total = 0;
  histogram.forEach((count, value) => (total += count * value));
  let [dark, darkSum, best, level] = [0, 0, -1, 127];
  for (let value = 0; value < 255; value++) {
    dark += histogram[value];
    darkSum += value * histogram[value];
    const light = gray.length - dark;
    if (!dark || !light) continue;
    const spread = dark * light * (darkSum / dark - (total - darkSum) / light) ** 2;
    if (spread > best) {
      best = spread;
      level = value;
    }
  }
  return level;
}

/** Pixels that hang together. */
interface Region {
  pixels: number[];
  cx: number;
  cy: number;
  /** Direction in which the region is longest, radians. */
  axis: number;
  /** 1 for round shapes, more for long ones. */
  length: number;
  touchesBorder: boolean;
}

function findRegions(isShape: Uint8Array, width: number, height: number): Region[] {
  const seen = new Uint8Array(isShape.length);
  const regions: Region[] = [];
  for (let start = 0; start < isShape.length; start++) {
    if (!isShape[start] || seen[start]) continue;
    const pixels = [start];
    seen[start] = 1;
    let touchesBorder = false;
    let [sx, sy, sxx, syy, sxy] = [0, 0, 0, 0, 0];
    for (const pixel of pixels) {
      const x = pixel % width;
      const y = Math.floor(pixel / width);
      if (x === 0 || y === 0 || x === width - 1 || y === height - 1) touchesBorder = true;
      sx += x;
      sy += y;
      sxx += x * x;
      syy += y * y;
      sxy += x * y;
      for (const [next, inside] of [
        [pixel - 1, x > 0],
        [pixel + 1, x < width - 1],
        [pixel - width, y > 0],
        [pixel + width, y < height - 1],
      ] as const)
        if (inside && isShape[next] && !seen[next]) {
          seen[next] = 1;
          pixels.push(next);
        }
    }
    const n = pixels.length;
    const [cx, cy] = [sx / n, sy / n];
    const [xx, yy, xy] = [sxx / n - cx * cx, syy / n - cy * cy, sxy / n - cx * cy];
    const spread = Math.hypot(xx - yy, 2 * xy);
    const length = Math.sqrt((xx + yy + spread) / Math.max(xx + yy - spread, 1e-6));
    regions.push({ pixels, cx, cy, axis: Math.atan2(2 * xy, xx - yy) / 2, length, touchesBorder });
  }
  return regions;
}

/** The share of pixels that alike pieces have in common at least. */
const ALIKE = 0.75;
const STEP = Math.PI / 36;
const FULL_TURN = Array.from({ length: 72 }, (_, i) => i * STEP);

/** Of other regions with the piece that is looked for. */
class Comparison {
  readonly #inReference: Set<number>;

  constructor(
    private readonly reference: Region,
    private readonly width: number,
  ) {
    this.#inReference = new Set(reference.pixels);
  }

  /** By how many degrees an alike region is turned; nothing for any other. */
  turnOf(region: Region): number | undefined {
    if (!this.#mayBeAlike(region)) return undefined;
    const { reference } = this;
    let best = { angle: 0, score: 0 };
    const test = (angle: number) => {
      const score = this.#overlap(region, angle);
      if (score > best.score + 1e-9) best = { angle, score };
    };
    const turn = region.axis - reference.axis;
    // A long shape can only lie one of two ways; a compact one is tried all around.
    for (const angle of reference.length > 1.3 ? [turn, turn + Math.PI] : FULL_TURN) test(angle);
    for (let i = -4; i <= 4; i++) test(best.angle + (i * STEP) / 5);
    if (best.score < ALIKE) return undefined;
    const degrees = (best.angle * 180) / Math.PI;
    return ((degrees % 360) + 360) % 360;
  }

  #mayBeAlike({ pixels, length, touchesBorder }: Region): boolean {
    const { reference } = this;
    const size = pixels.length / reference.pixels.length;
    return !touchesBorder && size >= 0.75 && size <= 1.33 && Math.abs(length / reference.length - 1) <= 0.25;
  }

  /** The share of pixels that the region has in common with the reference when it is turned back onto that. */
  #overlap(region: Region, angle: number): number {
    const { reference, width } = this;
    const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
    let common = 0;
    for (const pixel of region.pixels) {
      const dx = (pixel % width) - region.cx;
      const dy = Math.floor(pixel / width) - region.cy;
      const x = Math.round(dx * cos + dy * sin + reference.cx);
      const y = Math.round(dy * cos - dx * sin + reference.cy);
      if (x >= 0 && x < width && this.#inReference.has(y * width + x)) common++;
    }
    return common / (reference.pixels.length + region.pixels.length - common);
  }
}

function placeCopies(records: PlacedRecord[], { x, y }: { x: number; y: number }, pieces: Piece[]): PlacedRecord[][] {
  if (!pieces.length) return [];
  const distance = ({ cx, cy }: Piece) => (cx - x) ** 2 + (cy - y) ** 2;
  const reference = pieces.reduce((best, piece) => (distance(piece) < distance(best) ? piece : best));
  const offset = { x: x - reference.cx, y: y - reference.cy };
  return pieces
    .filter(piece => piece !== reference)
    .map(({ cx, cy, angle }) => {
      const [cos, sin] = [Math.cos((angle * Math.PI) / 180), Math.sin((angle * Math.PI) / 180)];
      const anchor = { x: offset.x * cos - offset.y * sin + cx, y: offset.y * cos + offset.x * sin + cy };
      return records.map(record => {
        const [dx, dy] = [record.x - x, record.y - y];
        return {
          ...structuredClone(record),
          x: dx * cos - dy * sin + anchor.x,
          y: dy * cos + dx * sin + anchor.y,
          angle: (record.angle ?? 0) + angle,
        };
      });
    });
}
