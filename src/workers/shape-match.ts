export interface FoundShape {
  cx: number;
  cy: number;
  /** Degrees, against the shape at the given place. */
  angle: number;
}

interface Region extends FoundShape {
  pixels: number[];
  /** Direction in which the region is longest, radians. */
  axis: number;
  /** 1 for round shapes, more for long ones. */
  length: number;
  touchesBorder: boolean;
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
    regions.push({ pixels, cx, cy, angle: 0, axis: Math.atan2(2 * xy, xx - yy) / 2, length, touchesBorder });
  }
  return regions;
}

/** The share of pixels that two regions have in common when the second is turned back by an angle onto the first. */
function overlap(reference: Region, other: Region, angle: number, width: number, inReference: Set<number>): number {
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
  let common = 0;
  for (const pixel of other.pixels) {
    const dx = (pixel % width) - other.cx;
    const dy = Math.floor(pixel / width) - other.cy;
    const x = Math.round(dx * cos + dy * sin + reference.cx);
    const y = Math.round(dy * cos - dx * sin + reference.cy);
    if (x >= 0 && x < width && inReference.has(y * width + x)) common++;
  }
  return common / (reference.pixels.length + other.pixels.length - common);
}

const SMALLEST = 12;
const ALIKE = 0.75;
const STEP = Math.PI / 36;

/** Finds the pieces in a picture that look like the one at (x, y), this one included, and how they are turned. */
function getShapes(x: number, y: number, rgb: Uint8Array, width: number, height: number): FoundShape[] {
  const gray = new Uint8Array(width * height);
  for (let p = 0; p < gray.length; p++) gray[p] = 0.299 * rgb[p * 3] + 0.587 * rgb[p * 3 + 1] + 0.114 * rgb[p * 3 + 2];
  const level = splitLevel(gray);
  const [column, row] = [Math.round(x), Math.round(y)];
  if (!(column >= 0 && row >= 0 && column < width && row < height)) return [];
  const isLight = gray[row * width + column] > level;
  const regions = findRegions(
    gray.map(value => (value > level === isLight ? 1 : 0)),
    width,
    height,
  );
  const place = row * width + column;
  const reference = regions.find(({ pixels }) => pixels.includes(place));
  // What reaches the edge of the picture is the bed, not a piece on it.
  if (!reference || reference.touchesBorder || reference.pixels.length < SMALLEST) return [];
  const inReference = new Set(reference.pixels);
  const found: FoundShape[] = [];
  // Counted from the picture's corner, not from the middle of its first pixel.
  const add = ({ cx, cy }: Region, angle: number) => found.push({ cx: cx + 0.5, cy: cy + 0.5, angle });
  for (const region of regions) {
    if (region === reference) {
      add(region, 0);
      continue;
    }
    const size = region.pixels.length / reference.pixels.length;
    if (region.touchesBorder || size < 0.75 || size > 1.33 || Math.abs(region.length / reference.length - 1) > 0.25)
      continue;
    const turn = region.axis - reference.axis;
    // A long shape can only lie one of two ways; a compact one is tried all around.
    const angles = reference.length > 1.3 ? [turn, turn + Math.PI] : Array.from({ length: 72 }, (_, i) => i * STEP);
    let best = { angle: 0, score: 0 };
    const test = (angle: number) => {
      const score = overlap(reference, region, angle, width, inReference);
      if (score > best.score + 1e-9) best = { angle, score };
    };
    angles.forEach(test);
    for (let i = -4; i <= 4; i++) test(best.angle + (i * STEP) / 5);
    if (best.score < ALIKE) continue;
    const degrees = (best.angle * 180) / Math.PI;
    add(region, ((degrees % 360) + 360) % 360);
  }
  return found;
}

interface PlacedRecord {
  x: number;
  y: number;
  angle?: number;
  [field: string]: unknown;
}

export interface ShapeMatchRequest {
  displaysJSON: PlacedRecord[];
  options: { x: number; y: number; bitmap: ArrayLike<number>; w: number; h: number };
}

/** Copies of the elements for every piece that looks like the one they lie on. */
export function getShapeMatchResult({
  displaysJSON,
  options: { x, y, bitmap, w, h },
}: ShapeMatchRequest): PlacedRecord[][] {
  try {
    const rgb = new Uint8Array(w * h * 3);
    for (let p = 0; p < w * h; p++) for (let i = 0; i < 3; i++) rgb[p * 3 + i] = bitmap[p * 4 + i];
    return placeCopies(displaysJSON, { x, y }, getShapes(x, y, rgb, w, h));
  } catch (error) {
    console.error(error);
    return [];
  }
}

function placeCopies(
  records: PlacedRecord[],
  { x, y }: { x: number; y: number },
  shapes: FoundShape[],
): PlacedRecord[][] {
  if (!shapes.length) return [];
  const distance = ({ cx, cy }: FoundShape) => (cx - x) ** 2 + (cy - y) ** 2;
  const reference = shapes.reduce((best, shape) => (distance(shape) < distance(best) ? shape : best));
  const offset = { x: x - reference.cx, y: y - reference.cy };
  return shapes
    .filter(shape => shape !== reference)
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
