import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { create } from 'qrcode';
import sharp, { type OverlayOptions } from 'sharp';
import type { MachineLimits } from '../../src/protocol/machine-commands';
import type { MoveRecord } from './move-record';

/** What somebody has put on the bed, in millimetres of the work area. */
export interface Sheet {
  x: number;
  y: number;
  width: number;
  height: number;
  colour?: string;
  /** The name of one of the application's pictures of materials. */
  picture?: string;
  /** The text of the code that is printed on its corner. */
  code?: string;
}

/** Pixels a millimetre. */
const PHOTO_SCALE = 5.5;
const PICTURES = join(process.cwd(), 'src/pages/public/images/materials');
const CODE_SIDE = 12;
/** Of a cut, in millimetres. */
const KERF = 0.3;
/** The mean brightness below which a sheet counts as dark, of 255. */
const DARK = 60;

function drawCode(text: string, x: number, y: number): string {
  const { size, data } = create(text, { errorCorrectionLevel: 'M' }).modules;
  const module = CODE_SIDE / size;
  const dark = [...data].flatMap((isDark, index) =>
    isDark ? `M${(index % size) * module} ${Math.floor(index / size) * module}h${module}v${module}h-${module}z` : [],
  );
  return `<g transform="translate(${x} ${y})"><rect x="-1.5" y="-1.5" width="${CODE_SIDE + 3}" height="${CODE_SIDE + 3}" fill="#fff"/>
    <path d="${dark.join('')}" shape-rendering="crispEdges"/></g>`;
}

const drawBurns = (record: MoveRecord) =>
  record
    .burns()
    .map(({ fromX, fromY, x, y }) => `M${fromX} ${fromY}L${x} ${y}`)
    .join('');

const toPixels = (millimetres: number) => Math.round(millimetres * PHOTO_SCALE);

/** The picture of a sheet's material, as large as the sheet in the photo. */
const loadSurface = async (picture: string, { width, height }: Sheet): Promise<Buffer> =>
  sharp(await readFile(join(PICTURES, `${picture}.svg`)), { density: 216 })
    .resize(toPixels(width), toPixels(height), { fit: 'cover' })
    .toBuffer();

/** On a dark sheet the edges of a cut catch the light. */
async function findCutColour(surface?: Buffer): Promise<string> {
  const brightness = surface ? (await sharp(surface).greyscale().stats()).channels[0].mean : 255;
  return brightness < DARK ? '#9a9fa6' : '#1d1611';
}

/** The bed as the camera in the lid sees it: the sheets, their codes, and what was burned into them. */
export async function photograph(
  { area }: MachineLimits,
  sheets: readonly Sheet[],
  record: MoveRecord,
): Promise<Uint8Array> {
  const draw = (content: string) =>
    Buffer.from(
      `<svg xmlns="http://www.w3.org/2000/svg" width="${toPixels(area.width)}" height="${toPixels(area.height)}" viewBox="0 0 ${area.width} ${area.height}">${content}</svg>`,
    );
  const plainSheets = sheets.map(
    ({ x, y, width, height, colour = '#d9b98a' }) =>
      `<rect x="${x}" y="${y}" width="${width}" height="${height}" fill="${colour}"/>`,
  );
  const bed = draw(`<defs><pattern id="bed" width="5" height="5" patternUnits="userSpaceOnUse">
    <rect width="5" height="5" fill="#33363b"/><path d="M0 0h5M0 0v5" stroke="#7d828a" stroke-width="1"/></pattern></defs>
    <rect width="100%" height="100%" fill="url(#bed)"/>
    ${plainSheets.join('')}`);

  const burns = drawBurns(record);
  const surfaces: OverlayOptions[] = [];
  const cuts: string[] = [];
  for (const sheet of sheets) {
    const { x, y, width, height, picture } = sheet;
    const surface = picture ? await loadSurface(picture, sheet) : undefined;
    if (surface) surfaces.push({ input: surface, left: toPixels(x), top: toPixels(y) });
    cuts.push(`<svg x="${x}" y="${y}" width="${width}" height="${height}" viewBox="${x} ${y} ${width} ${height}">
      <path d="${burns}" fill="none" stroke="${await findCutColour(surface)}" stroke-width="${KERF}"/></svg>`);
  }
  const codes = sheets.map(({ code, x, y }) => (code ? drawCode(code, x + 5, y + 5) : ''));
  const above = draw(`${cuts.join('')}
    ${codes.join('')}`);
  return sharp(bed)
    .composite([...surfaces, { input: above }])
    .jpeg({ quality: 88 })
    .toBuffer();
}
