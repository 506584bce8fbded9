import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { create } from 'qrcode';
import sharp from 'sharp';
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

/** The bed as the camera in the lid sees it: the sheets, their codes, and what was burned into them. */
export async function photograph(
  { area }: MachineLimits,
  sheets: readonly Sheet[],
  record: MoveRecord,
): Promise<Uint8Array> {
  const [width, height] = [area.width, area.height].map(length => Math.round(length * PHOTO_SCALE)) as [number, number];
  const draw = (content: string) =>
    Buffer.from(
      `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 0 ${area.width} ${area.height}">${content}</svg>`,
    );
  const bed = draw(`<defs><pattern id="bed" width="5" height="5" patternUnits="userSpaceOnUse">
    <rect width="5" height="5" fill="#33363b"/><path d="M0 0h5M0 0v5" stroke="#7d828a" stroke-width="1"/></pattern></defs>
    <rect width="100%" height="100%" fill="url(#bed)"/>
    ${sheets.map(({ x, y, width: w, height: h, colour = '#d9b98a' }) => `<rect x="${x}" y="${y}" width="${w}" height="${h}" fill="${colour}"/>`).join('')}`);
  const textures = sheets.flatMap(({ picture, ...sheet }) => (picture ? { picture, ...sheet } : []));
  const surfaces = await Promise.all(
    textures.map(async ({ picture, x, y, width: w, height: h }) => ({
      input: await sharp(await readFile(join(PICTURES, `${picture}.svg`)), { density: 216 })
        .resize(Math.round(w * PHOTO_SCALE), Math.round(h * PHOTO_SCALE), { fit: 'cover' })
        .toBuffer(),
      left: Math.round(x * PHOTO_SCALE),
      top: Math.round(y * PHOTO_SCALE),
    })),
  );
  // On a dark sheet the edges of a cut catch the light.
  const burns = drawBurns(record);
  const isDark = await Promise.all(surfaces.map(({ input }) => sharp(input).greyscale().stats()));
  const cuts = sheets.map(({ x, y, width: w, height: h, picture }) => {
    const place = textures.findIndex(texture => texture.x === x && texture.y === y && texture.picture === picture);
    const colour = (isDark[place]?.channels[0].mean ?? 255) < DARK ? '#9a9fa6' : '#1d1611';
    return `<svg x="${x}" y="${y}" width="${w}" height="${h}" viewBox="${x} ${y} ${w} ${h}">
      <path d="${burns}" fill="none" stroke="${colour}" stroke-width="${KERF}"/></svg>`;
  });
  const above = draw(
    `${cuts.join('')}
    ${sheets.map(({ code, x, y }) => (code ? drawCode(code, x + 5, y + 5) : '')).join('')}`,
  );
  return sharp(bed)
    .composite([...surfaces, { input: above }])
    .jpeg({ quality: 88 })
    .toBuffer();
}
