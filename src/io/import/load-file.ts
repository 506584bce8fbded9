import { basename, extname } from '@/platform/files/file-names';
import { loadBitmapFile } from './bitmap-file';
import { dxfLoader } from './dxf-file';
import type { EditorResource } from './editor-resource';
import { svgLoader } from './svg-file';

type Load = (file: File | string) => Promise<EditorResource>;

const bitmap =
  (byHost: boolean): Load =>
  async file => ({ name: 'bitmap', data: await loadBitmapFile(file, { byHost }) });

const LOADERS: Record<string, Load> = {
  svg: async file => ({ name: 'svg', data: await svgLoader(file) }),
  dxf: async file => ({ name: 'svg', data: await dxfLoader(file) }),
  ...Object.fromEntries(['png', 'jpg', 'jpeg', 'tif', 'tiff'].map(extension => [extension, bitmap(true)])),
  ...Object.fromEntries(['ico', 'webp', 'bmp', 'gif'].map(extension => [extension, bitmap(false)])),
};

// Pasted drawings are named after their type.
const formatOf = (name: string) =>
  extname(name)
    .slice(1)
    .toLowerCase()
    .replace(/\+xml$/, '');

/** Whether files of this name's format can be read at all. */
export const isKnownFormat = (name: string): boolean => Object.hasOwn(LOADERS, formatOf(name));

/** Reads a file as its extension says. `data` is null for what can't be read. */
export async function loadFileToEditorRes(file: File | string): Promise<EditorResource> {
  const name = typeof file === 'string' ? basename(file) : file.name;
  return isKnownFormat(name) ? LOADERS[formatOf(name)](file) : { name, data: null };
}
