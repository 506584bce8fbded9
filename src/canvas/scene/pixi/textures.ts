import { Texture, TextureSource } from 'pixi.js';
import type { Picture } from '..';
import { hasPixels, takePixels } from '../pixels-ahead';

interface SharedSource {
  source: TextureSource;
  users: number;
}

/** One texture for each picture, however many nodes show it. */
const textures = new WeakMap<Picture, Texture>();
/** Pixels go to the graphics card once, however many pictures hold them: copies of large bitmaps cost nothing. */
const sources = new WeakMap<object, SharedSource>();

/** Milliseconds until those who showed a picture have been drawn without it. */
const NEXT_FRAMES = 1000;

const nextFrame = () => new Promise(resolve => requestAnimationFrame(resolve));

/** Pictures of which the graphics card has a smaller copy, as long as nobody looks closer. */
const reduced = new WeakMap<TextureSource, { image: object; load: () => Promise<unknown>; isLoading?: boolean }>();

/** The image itself stays behind the texture, should the graphics card lose it. */
async function closeAfterUpload(source: TextureSource, pixels: ImageBitmap, image: object): Promise<void> {
  // Only the graphics card's own texture has smaller levels.
  for (let frame = 0; frame < 60 && source.mipLevelCount < 2 && !source.destroyed; frame++) await nextFrame();
  if (!source.destroyed) source.resource = image as ImageBitmap;
  pixels.close();
}

const widthOf = (image: HTMLImageElement | ImageBitmap) => ('naturalWidth' in image ? image.naturalWidth : image.width);

function shareSource(resource: object): SharedSource {
  let shared = sources.get(resource);
  if (!shared || shared.source.destroyed) {
    const { pixels, loadAll } = takePixels(resource) ?? {};
    const source = TextureSource.from({ resource: (pixels ?? resource) as ImageBitmap });
    if (loadAll) {
      // It counts as large as the image.
      source.resolution = source.pixelWidth / widthOf(resource as HTMLImageElement | ImageBitmap);
      reduced.set(source, { image: resource, load: loadAll });
    } else if (pixels) void closeAfterUpload(source, pixels as ImageBitmap, resource);
    source.scaleMode = 'linear';
    source.autoGenerateMipmaps = true;
    shared = { source, users: 0 };
    sources.set(resource, shared);
  }
  shared.users++;
  return shared;
}

export function textureOf(picture: Picture | null | undefined): Texture {
  if (!picture || picture.destroyed || !picture.resource || !picture.width || !picture.height) return Texture.EMPTY;
  const known = textures.get(picture);
  if (known && !known.destroyed) return known;
  const { resource } = picture;
  const shared = shareSource(resource as object);
  const texture = new Texture({ source: shared.source });
  textures.set(picture, texture);
  const stop = picture.subscribe(() => {
    if (!picture.destroyed && picture.resource === resource) {
      shared.source.resize(picture.width, picture.height);
      shared.source.update();
      return;
    }
    textures.delete(picture);
    stop();
    texture.destroy(false);
    shared.users--;
    setTimeout(() => {
      if (!shared.users && !shared.source.destroyed) shared.source.destroy();
    }, NEXT_FRAMES);
  });
  return texture;
}

/**
 * Whether a frame can show it without holding up the page. In place of another picture one that is decoded comes at once,
 * so that nothing flickers.
 */
export function isAtHand({ resource, decode }: Picture, isReplacing = false): boolean {
  const isShared = () => sources.get(resource as object)?.source.destroyed === false;
  return !decode || isShared() || (isReplacing && hasPixels(resource as object));
}

export const isReduced = (texture: Texture): boolean => reduced.has(texture.source);

function replaceReduced(source: TextureSource, resource: HTMLImageElement | ImageBitmap): void {
  const copy = source.resource as ImageBitmap;
  reduced.delete(source);
  source.resource = resource;
  source.resize(source.resourceWidth, source.resourceHeight, 1);
  copy.close();
}

/** All pixels at once, though the page has to wait for them. */
export function loadDetail({ source }: Texture): void {
  const picture = reduced.get(source);
  if (picture) replaceReduced(source, picture.image as HTMLImageElement);
}

/** All pixels, as soon as they are there. */
export async function loadDetailLater({ source }: Texture, onReady: () => void): Promise<void> {
  const picture = reduced.get(source);
  if (!picture || picture.isLoading) return;
  picture.isLoading = true;
  try {
    const pixels = (await picture.load()) as ImageBitmap;
    if (source.destroyed || !reduced.has(source)) return pixels.close();
    replaceReduced(source, pixels);
    void closeAfterUpload(source, pixels, picture.image);
    onReady();
  } catch (error) {
    console.warn('The picture stays coarse:', error);
  }
}
