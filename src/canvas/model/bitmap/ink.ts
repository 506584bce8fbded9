import type { Size } from '@/geometry/sizes';
import { bytesToDataURL, fetchBytes } from '../data-addresses';
import { createSurface } from '../surface';
import { isTrustedPicture } from './image-loading';

/** The inks that a picture’s file has besides its colours. */
export interface ExtraChannels {
  id: string;
  value: {
    name: string;
    /** Address of its bytes. */
    data: string;
  }[];
}

export interface InkChannel {
  width: number;
  height: number;
  /** One for each pixel; 0 is all of the ink. */
  bytes: Uint8Array<ArrayBuffer>;
}

/** A project's file may hold anything there. */
export function inksOf(channels: unknown): ExtraChannels['value'] {
  const { value } = (channels ?? {}) as Partial<ExtraChannels>;
  return Array.isArray(value) ? value : [];
}

const isOwnAddress = (address: unknown): address is string =>
  typeof address === 'string' && (address.startsWith('data:') || isTrustedPicture(address));

export async function readInk(address: unknown, picture: Size): Promise<InkChannel> {
  if (!isOwnAddress(address)) throw new Error('A picture’s ink can’t be loaded from elsewhere');
  const bytes = await fetchBytes(address);
  // The picture may have become finer since its file was read.
  const width = Math.round(Math.sqrt((bytes.length * picture.width) / picture.height)) || 1;
  return { width, height: Math.floor(bytes.length / width), bytes };
}

/** Leaves ink only where the mask is opaque. */
export async function cutInks(channels: unknown, picture: Size, mask: HTMLCanvasElement): Promise<ExtraChannels> {
  const value = inksOf(channels).map(async ({ name, data }) => {
    const { width, height, bytes } = await readInk(data, picture);
    if (!height) return { name, data };
    const context = createSurface(width, height).getContext('2d')!;
    context.drawImage(mask, 0, 0, width, height);
    const stays = context.getImageData(0, 0, width, height).data;
    for (let i = 0; i < width * height; i++) bytes[i] = 255 - Math.round(((255 - bytes[i]) * stays[4 * i + 3]) / 255);
    return { name, data: await bytesToDataURL(bytes) };
  });
  return { id: crypto.randomUUID(), value: await Promise.all(value) };
}

/** As black pixels, as opaque as there is ink. */
export function extraChannelToImageData({ width, height, bytes }: InkChannel): ImageData {
  const imageData = new ImageData(width, height);
  const { data } = imageData;
  for (let i = 0; i < width * height; i++) {
    const value = bytes[i] ?? 255;
    data[i * 4] = data[i * 4 + 1] = data[i * 4 + 2] = value;
    data[i * 4 + 3] = 255 - value;
  }
  return imageData;
}
