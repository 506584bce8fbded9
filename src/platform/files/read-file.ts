import { isEndless } from '@/canvas/model/bitmap/drawing-work';
import { fileHelper, makeFilePath, path } from '../bridge';
import { fetchBlob } from './fetch-blob';
import { parseObject } from './map-json';

/** A path on this computer or a file that the page holds. */
export type FileSource = string | Blob;

/** What a request to open a project carries. */
export interface OpenFile {
  path: string;
  name: string;
  file: string | File;
}

const nameOf = (source: FileSource) => (typeof source === 'string' ? source : ((source as File).name ?? ''));

const readOr = async <Value>(source: FileSource, read: () => Promise<Value>): Promise<Value> => {
  try {
    return await read();
  } catch (cause) {
    throw new Error(`read file error. path: ${nameOf(source)}`, { cause });
  }
};

export function readFileToText(source: FileSource): Promise<string> {
  return readOr(source, () => (typeof source === 'string' ? fileHelper.read2Str(source) : source.text()));
}

export function readFileToBuffer(source: FileSource): Promise<ArrayBuffer> {
  return readOr(source, async () => {
    if (typeof source !== 'string') return source.arrayBuffer();
    const { buffer, byteOffset, byteLength } = await fileHelper.read2Buffer(source);
    return buffer.slice(byteOffset, byteOffset + byteLength);
  });
}

/** Maps that were written by `stringifyObject` come back as maps. */
export async function readFileToJson<Value = any>(source: FileSource): Promise<Value> {
  return parseObject<Value>(await readFileToText(source));
}

/** Decodes a picture. `format` is its type, for a path as its extension tells. */
export async function readFileToImage(source: FileSource): Promise<{ img: HTMLImageElement; format: string }> {
  const isPath = typeof source === 'string';
  const img = new Image();
  const url = isPath
    ? /^(data|blob|https?):/.test(source)
      ? source
      : makeFilePath(source)
    : URL.createObjectURL(source);
  try {
    if (await isEndless(url)) throw new Error('The drawing would never be done');
    img.src = url;
    await img.decode();
    return { img, format: isPath ? extname(source).slice(1).toLowerCase() : source.type };
  } finally {
    if (!isPath) URL.revokeObjectURL(url);
  }
}

/** Fetches an address, data addresses included, and makes a file of it. */
export async function generatorUrlToFile(url: string): Promise<File> {
  const blob = await fetchBlob(url);
  const extension = /\.(\w+)(?:[?#]|$)/.exec(url)?.[1] ?? 'png';
  const isImage = blob.type.startsWith('image/');
  const type = isImage ? blob.type.replace('+xml', '') : `image/${extension}`;
  return new File([blob], `imageName.${type.slice('image/'.length)}`, { type });
}

export function generatorBlobToString(blob: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(reader.result as string);
    reader.onerror = () => reject(reader.error ?? new Error('read file error'));
    reader.readAsDataURL(blob);
  });
}

/** A drawing's text, or a picture's data address: what projects keep of them. */
export const readContentText = (content: Blob): Promise<string> =>
  content.type === 'image/svg+xml' ? content.text() : generatorBlobToString(content);

/** Fetching a data address takes ten times as long. */
export function decodeBase64(text: string): Uint8Array<ArrayBuffer> {
  const binary = atob(text);
  const bytes = new Uint8Array(binary.length);
  for (let i = 0; i < bytes.length; i++) bytes[i] = binary.charCodeAt(i);
  return bytes;
}

/** The bytes of a data address as a file. */
export function base64ToFile(dataUrl: string, name: string): File {
  const comma = dataUrl.indexOf(',');
  const head = dataUrl.slice(0, comma);
  const body = dataUrl.slice(comma + 1);
  // As in all addresses, a "%" without two digits behind it stands for itself.
  const text = body.includes('%') ? decodeURIComponent(body.replaceAll(/%(?![\da-f]{2})/gi, '%25')) : body;
  const content = head.endsWith(';base64') ? decodeBase64(text) : text;
  return new File([content], name, { type: /^data:([^;,]*)/.exec(head)?.[1] ?? '' });
}

/** The picture at any address as a file: data addresses need nobody to be asked. */
export async function addressToFile(address: string, name: string): Promise<File> {
  if (address.startsWith('data:')) return base64ToFile(address, name);
  const blob = await fetchBlob(address);
  return new File([blob], name, { type: blob.type });
}

export const byteToKB = (bytes: number): number => bytes / 1024;

export function basename(file: string): string {
  return path ? path.basename(file) : (file.split(/[\\/]/).pop() ?? '');
}

export function extname(file: string): string {
  return path ? path.extname(file) : (/[^.\\/](\.[^.\\/]*)$/.exec(file)?.[1] ?? '');
}

export function fileToOpenFile(file: string | File): OpenFile {
  return typeof file === 'string'
    ? { path: file, name: basename(file), file }
    : { path: (file as File & { path?: string }).path ?? '', name: file.name, file };
}

/** Unique without asking anybody: the time and eight random digits. */
export function generateFileName(): string {
  const [random] = crypto.getRandomValues(new Uint32Array(1));
  return `${Date.now()}${random.toString(16).padStart(8, '0')}`;
}
