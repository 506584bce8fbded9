/*
 * Reads a path or a file held by the page as text, bytes, JSON, a decoded picture or a data
 * address. Paths go through the bridge's file helper, blobs through the browser's own methods. The
 * text and byte readers share a wrapper that gives their failures one message; the JSON reader
 * builds on the text reader, so a parse error passes on without it.
 */
import { isEndless } from '@/canvas/model/bitmap/drawing-work';
import { fileHelper, makeFilePath } from '../bridge';
import { extname } from './file-names';
import { parseObject } from './map-json';

/** A path on this computer or a file that the page holds. */
export type FileSource = string | Blob;

/**
 * A blob without a name gives an empty string.
 */
const nameOf = (source: FileSource) => (typeof source === 'string' ? source : ((source as File).name ?? ''));

/**
 * `read` is called inside the `try`, so a synchronous throw is wrapped like a rejection; the first
 * error stays reachable as `cause`.
 */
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
    // The view may cover only part of its buffer, so exactly its bytes are copied: offset 8 and
    // length 4 give bytes 8 to 11.
    return buffer.slice(byteOffset, byteOffset + byteLength);
  });
}

/** Maps that were written by `stringifyObject` come back as maps. */
export async function readFileToJson<Value = any>(source: FileSource): Promise<Value> {
  return parseObject<Value>(await readFileToText(source));
}

const addressOf = (path: string) => (/^(data|blob|https?):/.test(path) ? path : makeFilePath(path));

/** Decodes a picture. `format` is its type, for a path as its extension tells. */
export async function readFileToImage(source: FileSource): Promise<{ img: HTMLImageElement; format: string }> {
  const isPath = typeof source === 'string';
  const img = new Image();
  const url = isPath ? addressOf(source) : URL.createObjectURL(source);
  try {
    // Must come before `src` is set, or the image would already be loading what is refused here.
    if (await isEndless(url)) throw new Error('The drawing would never be done');
    img.src = url;
    await img.decode();
    return { img, format: isPath ? extname(source).slice(1).toLowerCase() : source.type };
  } finally {
    // Decoding is over or has failed by now; only an address made here is revoked.
    if (!isPath) URL.revokeObjectURL(url);
  }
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

export const byteToKB = (bytes: number): number => bytes / 1024;
