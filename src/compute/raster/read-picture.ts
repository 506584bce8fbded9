import sharp from 'sharp';

export interface Picture {
  width: number;
  height: number;
  /** One byte a pixel, 0 is black. Strips come from the top, or from below. */
  rows(isUpwards?: boolean): AsyncGenerator<{ top: number; height: number; pixels: Uint8Array }>;
}

/** So many pixels are held at once; larger pictures are read in strips. */
const STRIP = 64e6;

/** A picture in grey on white, with as many pixels as the job has lines. */
export const readPicture = async (file: string, columns: number, lines: number): Promise<Picture> => {
  const options = { limitInputPixels: false } as const;
  const source = await sharp(file, options).metadata();
  const isClose = (own: number, wanted: number) => Math.abs(own - wanted) <= 2;
  // Resizing by a pixel would only blur what was made for these lines.
  const fits = isClose(source.width, columns) && isClose(source.height, lines);
  const [width, height] = fits ? [source.width, source.height] : [columns, lines];
  // Enlarged pixels stay where they are, and no other way of reducing leaves a faint halo around what is dark.
  const kernel = columns >= source.width && lines >= source.height ? 'nearest' : 'linear';

  const rows = async function* (isUpwards = false) {
    const stripHeight = Math.max(1, Math.floor(STRIP / width));
    const strips = Math.ceil(height / stripHeight);
    for (let strip = 0; strip < strips; strip++) {
      const top = (isUpwards ? strips - 1 - strip : strip) * stripHeight;
      const part = Math.min(stripHeight, height - top);
      const image = sharp(file, options).flatten({ background: '#fff' }).greyscale();
      if (!fits) image.resize({ width, height, fit: 'fill', kernel });
      if (part < height) image.extract({ left: 0, top, width, height: part });
      const { data, info } = await image.raw().toBuffer({ resolveWithObject: true });
      if (info.channels !== 1) throw new Error(`"${file}" could not be read in grey.`);
      yield { top, height: part, pixels: data };
    }
  };
  return { width, height, rows };
};
