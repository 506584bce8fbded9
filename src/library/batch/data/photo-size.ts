import type { Size } from './contents';

/** Cameras write a preview and more before the size, but never this much. */
const HEAD = 1 << 18;
const EXIF = 0x45786966;
const ORIENTATION = 0x0112;
/** From here on the photo lies on its side. */
const TURNED = 5;

/** How a camera was held, from the block that it writes about that. */
function readOrientation(block: DataView): number {
  if (block.byteLength < 14 || block.getUint32(0) !== EXIF) return 1;
  const start = 6;
  const isLittle = block.getUint16(start) === 0x4949;
  const list = start + block.getUint32(start + 4, isLittle);
  const count = block.getUint16(list, isLittle);
  for (let at = list + 2; at < list + 2 + count * 12; at += 12)
    if (block.getUint16(at, isLittle) === ORIENTATION) return block.getUint16(at + 8, isLittle);
  return 1;
}

/**
 * Pixels of a JPEG as it is shown, from its first bytes: a browser that loads hundreds of photos for that keeps them all
 * in memory. Nothing when they don't tell.
 */
export async function readPhotoSize(photo: Blob): Promise<Size | undefined> {
  const bytes = new DataView(await photo.slice(0, HEAD).arrayBuffer());
  try {
    if (bytes.getUint16(0) !== 0xffd8) return undefined;
    let orientation = 1;
    for (let at = 2; ;) {
      const [mark, length] = [bytes.getUint16(at), bytes.getUint16(at + 2)];
      const isFrame = mark >= 0xffc0 && mark <= 0xffcf && ![0xffc4, 0xffc8, 0xffcc].includes(mark);
      if (isFrame) {
        const [height, width] = [bytes.getUint16(at + 5), bytes.getUint16(at + 7)];
        if (!width || !height) return undefined;
        return orientation >= TURNED ? { width: height, height: width } : { width, height };
      }
      if (mark < 0xff00) return undefined;
      if (mark === 0xffe1 && orientation === 1)
        orientation = readOrientation(new DataView(bytes.buffer, at + 4, length - 2));
      at += 2 + length;
    }
  } catch {
    // It ended before its size.
    return undefined;
  }
}
