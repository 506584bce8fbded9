import sharp from 'sharp';

/** The longer side of the picture that is searched: small enough that the bed's own pattern melts into one colour. */
const SEARCHED_SIDE = 220;
/** Of the picture. */
const SMALLEST_SHEET = 0.01;
/** A sheet fills its box, a shadow or a cable doesn't. */
const LEAST_FILLING = 0.5;
/** The least difference in one colour, of 255, that counts as another surface. */
const LEAST_CONTRAST = 22;

/** Pixels of the picture in which the bed's pattern is looked at, for each pixel that is searched. */
const PATTERN_DETAIL = 5;
/** The pattern counts so many times: a black sheet on a dark bed only hides that. */
const PATTERN_WEIGHT = 2;
const CHANNELS = 4;

interface Pixels {
  /** Red, green, blue, and how much the pattern there varies. */
  data: Uint8Array;
  width: number;
  height: number;
}

const median = (values: number[]): number => values.sort((one, other) => one - other)[values.length >> 1] ?? 0;

/** The look of the bed, as most of the picture's border shows it, and how much it varies there. */
function bedOf({ data, width, height }: Pixels) {
  const border: number[] = [];
  for (let x = 0; x < width; x++) border.push(x, (height - 1) * width + x);
  for (let y = 1; y < height - 1; y++) border.push(y * width, y * width + width - 1);
  const look = [0, 1, 2, 3].map(channel => median(border.map(pixel => data[pixel * CHANNELS + channel])));
  const differenceTo = (pixel: number) =>
    Math.max(...look.map((value, channel) => Math.abs(data[pixel * CHANNELS + channel] - value)));
  return { differenceTo, variation: median(border.map(differenceTo)) };
}

interface Area {
  pixels: number;
  contrast: number;
  left: number;
  top: number;
  right: number;
  bottom: number;
}

/** Connected pixels that differ from the bed, as one area each. */
function areasOf(pixels: Pixels): Area[] {
  const { width, height } = pixels;
  const { differenceTo, variation } = bedOf(pixels);
  const least = Math.max(LEAST_CONTRAST, variation * 3);
  const isOpen = new Uint8Array(width * height).map((_, pixel) => Number(differenceTo(pixel) >= least));
  const areas: Area[] = [];
  for (let start = 0; start < isOpen.length; start++) {
    if (!isOpen[start]) continue;
    const area = { pixels: 0, contrast: 0, left: width, top: height, right: 0, bottom: 0 };
    const waiting = [start];
    isOpen[start] = 0;
    for (let pixel = waiting.pop(); pixel !== undefined; pixel = waiting.pop()) {
      const [x, y] = [pixel % width, Math.floor(pixel / width)];
      area.pixels++;
      area.contrast += differenceTo(pixel);
      area.left = Math.min(area.left, x);
      area.right = Math.max(area.right, x + 1);
      area.top = Math.min(area.top, y);
      area.bottom = Math.max(area.bottom, y + 1);
      const around = [x > 0 && pixel - 1, x < width - 1 && pixel + 1, y > 0 && pixel - width, pixel + width];
      for (const next of around) {
        if (next === false || !isOpen[next]) continue;
        isOpen[next] = 0;
        waiting.push(next);
      }
    }
    areas.push(area);
  }
  return areas;
}

/** How far each place differs from what is around it: a grid does a lot, a smooth sheet hardly. */
async function readPattern(photo: Buffer, { width, height }: { width: number; height: number }): Promise<Buffer> {
  const raw = { width: width * PATTERN_DETAIL, height: height * PATTERN_DETAIL, channels: 1 } as const;
  const grey = sharp(photo).resize({ width: raw.width, height: raw.height, fit: 'fill' }).greyscale();
  const [data, around] = await Promise.all(
    [grey, grey.clone().blur(PATTERN_DETAIL)].map(picture => picture.raw().toBuffer()),
  );
  const pattern = data.map((value, pixel) => Math.min(255, PATTERN_WEIGHT * Math.abs(value - around[pixel])));
  return sharp(pattern, { raw }).resize({ width, height, fit: 'fill' }).greyscale().raw().toBuffer();
}

const fillingOf = ({ pixels, left, top, right, bottom }: Area) => pixels / ((right - left) * (bottom - top));

/** In pixels of the photo. */
interface FoundSheet {
  left: number;
  top: number;
  right: number;
  bottom: number;
  /** From 0 to 1. */
  certainty: number;
  /** Pixels that were searched, for each of the photo. */
  scale: number;
  photo: { width: number; height: number };
}

/** Finds the largest sheet that stands out from the bed around it, and makes a picture of its own of it. */
export async function cutOutSheet(photoPath: string, savePath: string): Promise<FoundSheet | undefined> {
  const photo = await sharp(photoPath, { limitInputPixels: false }).rotate().removeAlpha().toBuffer();
  const { width, height } = await sharp(photo).metadata();
  const scale = Math.min(1, SEARCHED_SIDE / Math.max(width, height));
  const size = { width: Math.max(1, Math.round(width * scale)), height: Math.max(1, Math.round(height * scale)) };
  const pattern = await readPattern(photo, size);
  const small = await sharp(photo)
    .resize({ ...size, fit: 'fill' })
    .toColourspace('srgb')
    .joinChannel(pattern, { raw: { ...size, channels: 1 } })
    .raw()
    .toBuffer();
  const sheets = areasOf({ data: small, ...size }).filter(
    area => area.pixels >= SMALLEST_SHEET * size.width * size.height && fillingOf(area) >= LEAST_FILLING,
  );
  const [sheet] = sheets.sort((one, other) => other.pixels - one.pixels);
  if (!sheet) return undefined;
  const toPhoto = (value: number, limit: number) => Math.min(limit, Math.max(0, Math.round(value / scale)));
  const [left, right] = [toPhoto(sheet.left, width), toPhoto(sheet.right, width)];
  const [top, bottom] = [toPhoto(sheet.top, height), toPhoto(sheet.bottom, height)];
  const box = { left, top, width: Math.max(1, right - left), height: Math.max(1, bottom - top) };
  await sharp(photo).extract(box).jpeg({ quality: 90 }).toFile(savePath);
  const certainty = Math.min(1, fillingOf(sheet) * (0.5 + sheet.contrast / sheet.pixels / 128));
  return { left, top, right, bottom, certainty, scale, photo: { width, height } };
}

/** The answer lists box, certainty, scale of the search and the photo's size; without a sheet there is none. */
export const findSheet = async (request: {
  imgpath: string;
  savepath: string;
}): Promise<{ code: number; result_mes: string } | undefined> => {
  const sheet = await cutOutSheet(request.imgpath, request.savepath);
  if (!sheet) return undefined;
  const { left, top, right, bottom, certainty, scale, photo } = sheet;
  const numbers = [left, top, right, bottom, certainty.toFixed(3), scale.toFixed(4), photo.width, photo.height];
  return { code: 0, result_mes: numbers.join(',') };
};
