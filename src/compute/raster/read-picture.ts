import sharp from 'sharp';
import { dither, DITHER_REACH, isDithered } from '@/geometry/dither';

export interface Picture {
  width: number;
  height: number;
  /** One byte a pixel, 0 is black. Strips come from the top, or from below. */
  rows(isUpwards?: boolean): AsyncGenerator<{ top: number; height: number; pixels: Uint8Array }>;
}

/** So many pixels are held at once; larger pictures are read in strips. */
const STRIP = 64e6;

/** A picture in grey on white, or in dots, with as many pixels as the job has lines. */
export const readPicture = async (
  file: string,
  columns: number,
  lines: number,
  { mode = '', strip: held = STRIP }: { mode?: string; strip?: number } = {},
): Promise<Picture> => {
  // The job's own files: drawings of fine areas are longer than what a stranger's may be.
  const options = { limitInputPixels: false, unlimited: true } as const;
  const source = await sharp(file, options).metadata();
  const isClose = (own: number, wanted: number) => Math.abs(own - wanted) <= 2;
  // Resizing by a pixel would only blur what was made for these lines.
  const fits = isClose(source.width, columns) && isClose(source.height, lines);
  const [width, height] = fits ? [source.width, source.height] : [columns, lines];
  // Enlarged pixels stay where they are, and no other way of reducing leaves a faint halo around what is dark.
  const kernel = columns >= source.width && lines >= source.height ? 'nearest' : 'linear';

  const read = async (top: number, rows: number) => {
    const image = sharp(file, options).flatten({ background: '#fff' }).greyscale();
    if (!fits) image.resize({ width, height, fit: 'fill', kernel });
    if (rows < height) image.extract({ left: 0, top, width, height: rows });
    const { data, info } = await image.raw().toBuffer({ resolveWithObject: true });
    if (info.channels !== 1) throw new Error(`"${file}" could not be read in grey.`);
    return data;
  };

  const stripHeight = Math.max(1, Math.floor(held / width));
  const strips = Math.ceil(height / stripHeight);
  const placeOf = (strip: number) => {
    const top = strip * stripHeight;
    return { top, height: Math.min(stripHeight, height - top) };
  };
  /** The first rows of each strip with the errors of those above; they go from top to bottom whatever the scan does. */
  const begun: Uint8Array[] = [];
  const readDots = async (strip: number) => {
    const { top, height: part } = placeOf(strip);
    const data = await read(top, Math.min(part + DITHER_REACH, height - top));
    const plane = new Uint8ClampedArray(data.buffer, data.byteOffset, data.length);
    plane.set(begun[strip] ?? []);
    dither(plane, width, mode, { top, rows: part });
    begun[strip + 1] = Uint8Array.from(plane.subarray(part * width));
    return data.subarray(0, part * width);
  };

  const rows = async function* (isUpwards = false) {
    const hasDots = isDithered(mode);
    if (hasDots && isUpwards) for (let strip = 0; strip < strips - 1; strip++) await readDots(strip);
    for (let step = 0; step < strips; step++) {
      const strip = isUpwards ? strips - 1 - step : step;
      const place = placeOf(strip);
      yield { ...place, pixels: hasDots ? await readDots(strip) : await read(place.top, place.height) };
    }
  };
  return { width, height, rows };
};
