/*
 * Converts, writes and edits pictures, with the host doing the pixel work. `writeData` is the
 * general way in: the kind of data and the path's extension choose between plain text, decoded
 * base64 and raw pixels. Paths are mostly resolved with `dataPath` on the way. Some methods go
 * through `orLog` and resolve even when the work failed, so their callers can't tell from the
 * promise whether a file was written.
 */
import type { Bytes, FileHelper, ImageSize, PixelRecord } from '../file-types';
import { host } from '../host-operations';
import { log } from '../logger';
import { dataPath, path as paths } from '../paths';
import { contentOf } from './file-system';

const splitDataUrl = (text: string) => {
  // `data:image/png;base64,AAAA` gives the type `image/png` and the payload `AAAA`. Without a
  // match both are undefined, which the check below turns into an error.
  const [, type, payload] = /^data:([A-Za-z\-+/]+);base64,(.+)$/s.exec(text) ?? [];
  if (!type || !payload) throw new Error(`Invalid input string, "${text}"`);
  return { type, payload };
};

const decodeBase64Image = (text: string): { type: string; data: Bytes } => {
  const { type, payload } = splitDataUrl(text);
  // `atob` gives one character for each byte, with codes from 0 to 255, so each code is the byte
  // itself.
  return { type, data: Uint8Array.from(atob(payload), character => character.charCodeAt(0)) };
};

/** Nobody waits for the outcome: a failure is only logged. */
const orLog = async (failure: string, run: () => Promise<unknown>): Promise<void> => {
  try {
    await run();
  } catch (error) {
    log.error(failure, error);
  }
};

const TEXTS = ['.svg', '.json', '.txt'];
const PICTURES = ['.png', '.jpg'];

/**
 * Text files take the string as it is, while pictures need a data URL, whose payload the host is
 * told to treat as base64. With other extensions nothing is written.
 */
const writeText = async (path: string, extension: string, text: string) => {
  if (TEXTS.includes(extension)) await host.write(path, text);
  else if (PICTURES.includes(extension)) await host.write(path, splitDataUrl(text).payload, { encoding: 'base64' });
};

const writePixels = async (path: string, extension: string, pixels: PixelRecord) => {
  // Other formats are saved with quality 100 and their failures reach the caller; a failed PNG is
  // only logged.
  if (extension !== '.png') return host.savePixels(path, pixels, 100);
  await orLog('save png error', async () => {
    await host.savePixels(path, pixels);
    log.info('save success');
  });
};

/** The path's extension decides in which form the data is written. */
const writeData = async (relativePath: string, data: string | Uint8ClampedArray | Blob, size?: ImageSize) => {
  // The lower-cased extension makes `A.PNG` count as `.png`. Blobs are written byte for byte,
  // whatever the extension.
  const path = dataPath(relativePath);
  const extension = paths.extname(path).toLowerCase();
  log.info('=> write data', path, extension);
  if (typeof data === 'string') await writeText(path, extension, data);
  else if (data instanceof Blob) await host.write(path, await contentOf(data));
  else await writePixels(path, extension, { data, width: size?.width ?? 0, height: size?.height ?? 0 });
};

export const imageFiles = {
  decodeBase64Image,
  writeData,
  writeImageDataToFile: async (name, imageData: PixelRecord, quality = 100) => {
    const path = dataPath(paths.join('match', name));
    const { data, width, height } = imageData;
    await host.savePixels(path, { data, width, height }, quality);
    log.info('imgPath:', path);
  },
  imageToBase64: async path => `data:image/jpeg;base64,${await host.readText(path, 'base64')}`,
  // Only the two measures are passed on, without the format that the host also reports.
  getImgSize: async path => {
    const { width, height } = await host.imageSize(dataPath(path));
    return { width, height };
  },
  copyFileToNewFile: async options => {
    log.info('copyFileToNewFile=>', options);
    // A missing source ends in a warning, not a rejection. Resizing applies only when the target
    // ends in `.jpg`; for other targets the file is copied unchanged, even with `isResizeImg` set.
    await orLog('copy file error =>', async () => {
      const [from, to] = [dataPath(options.oldFile), dataPath(options.newFile)];
      if (!(await host.exists(from))) return log.warn('文件不存在', from);
      if (options.isResizeImg && paths.extname(to).toLowerCase() === '.jpg') {
        // Each side falls back by itself: a size with only a width of 300 gives 300 by 200.
        const { width = 200, height = 200 } = options.size ?? {};
        return host.copyResized(from, to, { width, height });
      }
      log.info('copy file ==>', from, to);
      return host.copy(from, to);
    });
  },
  processImages: ({ basePath, pathData, outPut, zoomFactor = 1 }) =>
    orLog('Error processing images', () => {
      // Paths given as strings are resolved; other image values go to the host as they are. The
      // remaining fields of each entry travel along.
      const images = pathData.map(({ path, ...place }) => ({
        ...place,
        image: typeof path === 'string' ? dataPath(path) : path,
      }));
      return host.composeImages(dataPath(basePath), images, dataPath(outPut), zoomFactor);
    }),
  zoomImageCenter: (image, factor) => host.zoomImage(image, factor),
  // Returns `outPut` as the caller gave it, not the resolved path. Failures reject.
  cropImage: async ({ path, outPut, ...area }) => {
    await host.cropImage(dataPath(path), dataPath(outPut), area);
    return outPut;
  },
} satisfies Partial<FileHelper>;
