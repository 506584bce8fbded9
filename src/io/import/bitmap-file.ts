import type { BitmapResource } from '@/canvas/formats/load-bitmap';
import { loadPicture } from '@/canvas/model/bitmap/image-loading';
import { bytesToDataURL } from '@/canvas/model/data-addresses';
import { createSurface } from '@/canvas/model/surface';
import { appDataPath, fileHelper } from '@/platform/bridge';
import { pathOfFile } from '@/platform/files/path-of-file';
import { extname } from '@/platform/files/file-names';
import { readFileToBuffer } from '@/platform/files/read-file';
import { logger } from '@/platform/logger';
import { getBridge } from '@/platform/get-bridge';
import { TOO_LARGE } from '@/protocol/file-requests';
import { limitSize, MAX_AREA, MAX_SIDE_LENGTH } from '@/protocol/picture-size';
import { readTiffFileChannels } from './tiff-channels';

const globalLoaderConfig = { maxSideLength: MAX_SIDE_LENGTH, maxArea: MAX_AREA };
const DENSITY = 72;
/** The ink that a garment printer lays under the colours. */
const SPOT_CHANNELS = ['W1'];

/** A machine that prints finer lets larger pictures in; without an area, the usual limit holds again. */
export function setGlobalLoaderConfig({ maxArea }: { maxArea?: number | null } = {}): void {
  if (maxArea === undefined || maxArea === null) globalLoaderConfig.maxArea = MAX_AREA;
  else if (Number.isFinite(maxArea) && maxArea > 0) globalLoaderConfig.maxArea = maxArea;
}

const toMillimetres = (pixels: number, density: number) => (pixels / density) * 25.4;

/** The host reads files, so what only the page holds becomes one for a moment. */
async function withPath<T>(file: File | string, use: (path: string) => Promise<T>): Promise<T> {
  const path = typeof file === 'string' ? file : await pathOfFile(file);
  if (path) return use(path);
  const { name } = file as File;
  const temporary = `temp/import_${crypto.randomUUID()}${extname(name)}`;
  await fileHelper.exactWriteFile(temporary, await (file as File).arrayBuffer());
  try {
    return await use(`${appDataPath}/${temporary}`);
  } finally {
    void fileHelper.removeFile(temporary);
  }
}

async function loadByHost(file: File | string): Promise<BitmapResource> {
  const { image, meta, exifData, tiffChannels } = await withPath(file, path =>
    getBridge()!.imageOptimize(path, {
      ...globalLoaderConfig,
      includeTiffChannels: SPOT_CHANNELS,
      getTiffChannelsInfo: readTiffFileChannels,
    }),
  );
  const { density = DENSITY, format, oWidth, oHeight } = meta;
  const picture = new Blob([image], { type: `image/${format}` });
  const { ImageID, Software } = (exifData.Image ?? {}) as { ImageID?: string; Software?: string };
  return {
    source: await loadPicture(picture),
    file: picture,
    width: toMillimetres(oWidth, density),
    height: toMillimetres(oHeight, density),
    originId: ImageID ?? '',
    originSource: Software ?? '',
    format,
    ...(tiffChannels?.length && {
      extraChannels: {
        id: crypto.randomUUID(),
        value: await Promise.all(
          tiffChannels.map(async ({ name, data }) => ({ name, data: await bytesToDataURL(data) })),
        ),
      },
    }),
  };
}

const TYPES: Record<string, string> = { jpg: 'image/jpeg', ico: 'image/x-icon' };

async function loadByPage(file: File | string): Promise<BitmapResource> {
  const extension = extname(typeof file === 'string' ? file : file.name)
    .slice(1)
    .toLowerCase();
  const blob = new Blob([await readFileToBuffer(file)], { type: TYPES[extension] ?? `image/${extension}` });
  const image = await loadPicture(blob);
  const { naturalWidth, naturalHeight } = image;
  const size = limitSize({ width: naturalWidth, height: naturalHeight }, globalLoaderConfig);
  let picture: Pick<BitmapResource, 'source' | 'file'> = { source: image, file: blob };
  if (size.width !== naturalWidth || size.height !== naturalHeight) {
    const source = createSurface(size.width, size.height);
    // Drawn from the file, the page would be silent until all of its pixels are there.
    const pixels = await createImageBitmap(blob);
    source.getContext('2d')!.drawImage(pixels, 0, 0, size.width, size.height);
    pixels.close();
    picture = { source };
  }
  return {
    ...picture,
    width: toMillimetres(naturalWidth, DENSITY),
    height: toMillimetres(naturalHeight, DENSITY),
    originId: '',
    originSource: '',
    format: extension,
  };
}

/** Nothing when the file holds no picture that can be read. */
export async function loadBitmapFile(file: File | string, { byHost = true } = {}): Promise<BitmapResource | null> {
  if (byHost && getBridge()?.imageOptimize)
    try {
      return await loadByHost(file);
    } catch (error) {
      logger.warn('=> import: the host can’t read the picture', error);
      if (String(error).includes(TOO_LARGE)) return null;
    }
  try {
    return await loadByPage(file);
  } catch (error) {
    logger.error('=> import: picture', error);
    return null;
  }
}
