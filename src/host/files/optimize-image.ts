import { totalmem } from 'node:os';
import type { Metadata, Sharp } from 'sharp';
import { TOO_LARGE, type OptimizedImage, type OptimizeRequest } from '@/protocol/file-requests';
import { limitSize, MAX_AREA } from '@/protocol/picture-size';
import { loadSharp } from './images';

const readExif = async (block: Buffer | undefined): Promise<Record<string, unknown>> => {
  if (!block) return {};
  try {
    const { default: readBlock } = await import('exif-reader');
    return { ...readBlock(block) };
  } catch (error) {
    console.error('exifParser error', error);
    return {};
  }
};

/** Pictures stand upright: what a camera notes about how it was held is lost on the way. */
const options = { failOn: 'none', limitInputPixels: false, limitInputChannels: false, autoOrient: true } as const;

/** Most pictures are read line by line. Of the others, whole copies are held for a while, with a byte for each value. */
const copiesOf = ({ isProgressive, channels }: Metadata, hasSpots: boolean): number =>
  hasSpots ? 2 * channels : isProgressive ? channels : 0;

/** A small file can hold a picture that leaves no memory for anything else. */
const checkMemory = (metadata: Metadata, hasSpots: boolean) => {
  const { width, height } = metadata;
  if (width * height * copiesOf(metadata, hasSpots) > totalmem() / 4) throw new Error(TOO_LARGE);
};

/**
 * A channel behind the colours, in grey. The library brings pictures to 8 bits a value, but of four inks with 16 only the
 * inks themselves: what lies behind them would be all white.
 */
const readExtraChannel = async (path: string, index: number, { space, depth }: Metadata): Promise<Sharp> => {
  const sharp = await loadSharp();
  if (space !== 'cmyk' || depth !== 'ushort') return sharp(path, options).extractChannel((index + 3) as 3);
  const whole = sharp(path, options).pipelineColourspace('cmyk').toColourspace('cmyk').raw({ depth });
  const { data, info } = await whole.toBuffer({ resolveWithObject: true });
  const { width, height, channels } = info;
  const plane = new Uint8Array(width * height);
  for (let at = 0; at < plane.length; at++) plane[at] = data.readUInt16LE(2 * (at * channels + 4 + index)) >> 8;
  return sharp(plane, { raw: { width, height, channels: 1 } });
};

/**
 * Spot colours come as channels behind the colours, where resizing would take the first one for opacity and tint the
 * picture with it. So they are taken off before.
 */
const dropSpotChannels = async (path: string, metadata: Metadata, hasAlpha: boolean): Promise<Sharp> => {
  const sharp = await loadSharp();
  // The library works beside the host's own thread, on which the orders to machines go.
  const { data, info } = await sharp(path, options).removeAlpha().raw().toBuffer({ resolveWithObject: true });
  const { width, height, channels } = info;
  const colours = sharp(data, { raw: { width, height, channels } });
  if (!hasAlpha) return colours;
  const alpha = await (await readExtraChannel(path, 0, metadata)).raw().toBuffer();
  // Joined before the picture is made smaller, which would leave the opacity as large as it was.
  const all = await colours
    .joinChannel(alpha, { raw: { width, height, channels: 1 } })
    .raw()
    .toBuffer({ resolveWithObject: true });
  return sharp(all.data, { raw: { width, height, channels: all.info.channels } });
};

const extractChannels = async (path: string, metadata: Metadata, width: number, names: string[], wanted: string[]) => {
  const found: { name: string; data: Uint8Array<ArrayBuffer> }[] = [];
  const lower = new Set(wanted.map(name => name.toLowerCase()));
  try {
    const sharp = await loadSharp();
    for (const [index, name] of names.slice(0, 2).entries()) {
      if (!lower.has(name.toLowerCase())) continue;
      // Taken out first, so that resizing doesn't mix it with the others.
      const channel = await (await readExtraChannel(path, index, metadata)).png({ compressionLevel: 1 }).toBuffer();
      const resized = sharp(channel).resize({ width, fit: 'inside', withoutEnlargement: true });
      found.push({ name, data: new Uint8Array(await resized.extractChannel(0).raw().toBuffer()) });
    }
  } catch (error) {
    console.error('extract tiff channels error', error);
  }
  return found.length > 0 ? found : undefined;
};

/** Brings a picture of the user's to a size that the canvas can hold, without losing quality elsewhere. */
export const optimizeImage = async (path: string, request: OptimizeRequest): Promise<OptimizedImage> => {
  const sharp = await loadSharp();
  const { maxArea = MAX_AREA, maxSideLength, includeTiffChannels = [], tiffChannels } = request;
  const source = sharp(path, options);
  const metadata = await source.metadata();
  const { format } = metadata;
  const { width: oWidth, height: oHeight } = metadata.autoOrient;
  if (oWidth * oHeight > maxArea) console.log('[ area ] >', oWidth * oHeight);
  const { width } = limitSize({ width: oWidth, height: oHeight }, { maxArea, maxSideLength });
  const isTiff = ['tiff', 'tif'].includes(format);
  const spots = isTiff ? (tiffChannels?.extraChannelNames ?? []) : [];

  checkMemory(metadata, spots.length > 0);
  let image: Sharp =
    spots.length > 0 ? await dropSpotChannels(path, metadata, tiffChannels!.isHasAlphaChannel) : source;
  image = image.resize({ width, fit: 'inside', withoutEnlargement: true });
  if (isTiff) image = image.png();
  else if (format === 'jpeg') {
    const chromaSubsampling = metadata.chromaSubsampling === '4:2:0' ? '4:2:0' : '4:4:4';
    // Finding the best codes takes longer than all else together, and saves a fourteenth of the size.
    image = image.jpeg({ quality: 100, chromaSubsampling, optimiseCoding: false });
  }
  const { data, info } = await image.toBuffer({ resolveWithObject: true });
  const wanted = spots.length > 0 && includeTiffChannels.length > 0;
  return {
    meta: { ...metadata, ...info, orientation: 1, oWidth, oHeight },
    image: new Uint8Array(data.buffer as ArrayBuffer, data.byteOffset, data.byteLength),
    exifData: await readExif(metadata.exif),
    tiffChannels: wanted ? await extractChannels(path, metadata, width, spots, includeTiffChannels) : undefined,
  };
};
