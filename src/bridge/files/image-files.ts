import type { Bytes, FileHelper, ImageSize, PixelRecord } from '../file-types';
import { host } from '../host-operations';
import { log } from '../logger';
import { dataPath, path as paths } from '../paths';
import { contentOf } from './file-system';

const splitDataUrl = (text: string) => {
  const [, type, payload] = /^data:([A-Za-z\-+/]+);base64,(.+)$/s.exec(text) ?? [];
  if (!type || !payload) throw new Error(`Invalid input string, "${text}"`);
  return { type, payload };
};

const decodeBase64Image = (text: string): { type: string; data: Bytes } => {
  const { type, payload } = splitDataUrl(text);
  return { type, data: Uint8Array.from(atob(payload), character => character.charCodeAt(0)) };
};

/** The path's extension decides in which form the data is written. */
const writeData = async (relativePath: string, data: string | Uint8ClampedArray | Blob, size?: ImageSize) => {
  const path = dataPath(relativePath);
  const extension = paths.extname(path).toLowerCase();
  log.info('=> write data', path, extension);
  if (typeof data === 'string') {
    if (['.svg', '.json', '.txt'].includes(extension)) await host.write(path, data);
    else if (['.png', '.jpg'].includes(extension)) {
      await host.write(path, splitDataUrl(data).payload, { encoding: 'base64' });
    }
  } else if (data instanceof Uint8ClampedArray) {
    const pixels = { data, width: size?.width ?? 0, height: size?.height ?? 0 };
    if (extension !== '.png') return host.savePixels(path, pixels, 100);
    try {
      await host.savePixels(path, pixels);
      log.info('save success');
    } catch (error) {
      log.error('save png error', error);
    }
  } else await host.write(path, await contentOf(data));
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
  getImgSize: async path => {
    const { width, height } = await host.imageSize(dataPath(path));
    return { width, height };
  },
  copyFileToNewFile: async options => {
    log.info('copyFileToNewFile=>', options);
    try {
      const [from, to] = [dataPath(options.oldFile), dataPath(options.newFile)];
      if (!(await host.exists(from))) return log.warn('文件不存在', from);
      if (options.isResizeImg && paths.extname(to).toLowerCase() === '.jpg') {
        const { width = 200, height = 200 } = options.size ?? {};
        return await host.copyResized(from, to, { width, height });
      }
      log.info('copy file ==>', from, to);
      await host.copy(from, to);
    } catch (error) {
      log.error('copy file error =>', error);
    }
  },
  processImages: async ({ basePath, pathData, outPut, zoomFactor = 1 }) => {
    try {
      const images = pathData.map(({ path, ...place }) => ({
        ...place,
        image: typeof path === 'string' ? dataPath(path) : path,
      }));
      await host.composeImages(dataPath(basePath), images, dataPath(outPut), zoomFactor);
    } catch (error) {
      log.error('Error processing images', error);
    }
  },
  zoomImageCenter: (image, factor) => host.zoomImage(image, factor),
  cropImage: async ({ path, outPut, ...area }) => {
    await host.cropImage(dataPath(path), dataPath(outPut), area);
    return outPut;
  },
} satisfies Partial<FileHelper>;
