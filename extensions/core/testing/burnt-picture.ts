import sharp from 'sharp';

/** A stretch on the workpiece, in millimetres of the drawing. */
export interface Burn {
  fromX: number;
  fromY: number;
  x: number;
  y: number;
}

/** Pixels a millimetre. */
export const SCALE = 20;
export const SIZE = { width: 90, height: 70 };
const [COLUMNS, ROWS] = [SIZE.width * SCALE, SIZE.height * SCALE];

/** One byte a pixel, 0 where nothing is. */
export type Mask = Uint8Array;

export const emptyMask = (): Mask => new Uint8Array(COLUMNS * ROWS);

/** What another renderer makes of a document's shapes, wherever the document itself would lie. */
export async function drawSvg(
  document: string,
  look: { fill?: string; stroke?: string; width?: number },
): Promise<Mask> {
  const { fill = 'none', stroke = 'none', width = 0 } = look;
  const content = document
    .replace(/^[^]*<svg[^>]*>|<\/svg>/g, '')
    .replace(/ (?:fill|stroke[a-z-]*|vector-effect)="[^"]*"/g, '')
    .replace(/<(path|rect|ellipse|circle|polygon|polyline|line)\b/g, '<$1 vector-effect="non-scaling-stroke"');
  const svg =
    `<svg xmlns="http://www.w3.org/2000/svg" width="${COLUMNS}" height="${ROWS}" ` +
    `viewBox="0 0 ${SIZE.width} ${SIZE.height}"><rect width="100%" height="100%" fill="#fff"/>` +
    `<g fill="${fill}" stroke="${stroke}" stroke-width="${width * SCALE}" stroke-linejoin="round" ` +
    `stroke-linecap="round">${content}</g></svg>`;
  const data = await sharp(Buffer.from(svg)).greyscale().raw().toBuffer();
  return data.map(grey => (grey < 128 ? 1 : 0));
}

/** What a beam of this width burns; scan lines end where their moves end. */
export function drawBurns(burns: readonly Burn[], width: number, isScan = false): Mask {
  const mask = emptyMask();
  const radius = width / 2;
  for (const { fromX, fromY, x, y } of burns) {
    const [dx, dy] = [x - fromX, y - fromY];
    const square = dx * dx + dy * dy;
    const side = isScan ? 0 : radius;
    const column = (place: number) => Math.min(COLUMNS, Math.max(0, Math.round(place * SCALE)));
    const row = (place: number) => Math.min(ROWS, Math.max(0, Math.round(place * SCALE)));
    const [left, right] = [column(Math.min(fromX, x) - side), column(Math.max(fromX, x) + side)];
    const [top, bottom] = [row(Math.min(fromY, y) - radius), row(Math.max(fromY, y) + radius)];
    for (let at = top; at < bottom; at++) {
      for (let pixel = left; pixel < right; pixel++) {
        if (!isScan) {
          const [px, py] = [(pixel + 0.5) / SCALE - fromX, (at + 0.5) / SCALE - fromY];
          const along = square ? Math.min(1, Math.max(0, (px * dx + py * dy) / square)) : 0;
          if ((px - along * dx) ** 2 + (py - along * dy) ** 2 > radius * radius) continue;
        }
        mask[at * COLUMNS + pixel] = 1;
      }
    }
  }
  return mask;
}

/** Where the first shows something that the second doesn't, and more of it than these pixels. */
export function beyond(mask: Mask, limits: Mask, most = 0): string {
  let count = 0;
  let first = '';
  for (let at = 0; at < mask.length; at++) {
    if (!mask[at] || limits[at]) continue;
    first ||= `${(at % COLUMNS) / SCALE}, ${Math.floor(at / COLUMNS) / SCALE}`;
    count++;
  }
  return count > most ? `${count} pixels from ${first}` : 'nothing';
}
