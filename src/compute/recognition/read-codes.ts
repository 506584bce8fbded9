import { readFile } from 'node:fs/promises';
import { createRequire } from 'node:module';
import sharp from 'sharp';

/** Without its module at hand, the reader would fetch it from the network. */
const loadReader = async () => {
  const { prepareZXingModule, readBarcodes } = await import('zxing-wasm/reader');
  const file = createRequire(import.meta.url).resolve('zxing-wasm/reader/zxing_reader.wasm');
  const { buffer, byteOffset, byteLength } = await readFile(file);
  const wasmBinary = (buffer as ArrayBuffer).slice(byteOffset, byteOffset + byteLength);
  prepareZXingModule({ overrides: { wasmBinary } });
  return readBarcodes;
};

/** The texts of all QR codes in a photo, as a JSON list. */
export const readCodes = async ({ image_path }: { image_path: string }): Promise<{ code: number; res: string }> => {
  const readBarcodes = await loadReader();
  const photo = sharp(image_path, { limitInputPixels: false }).rotate().ensureAlpha().toColourspace('srgb').raw();
  const { data, info } = await photo.toBuffer({ resolveWithObject: true });
  const pixels = { data: new Uint8ClampedArray(data), width: info.width, height: info.height, colorSpace: 'srgb' };
  const found = await readBarcodes(pixels as never, { formats: ['QRCode'], tryHarder: true });
  return { code: 0, res: JSON.stringify(found.filter(({ isValid }) => isValid).map(({ text }) => text)) };
};
