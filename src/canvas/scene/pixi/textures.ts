import { Texture, TextureSource } from 'pixi.js';
import type { Picture } from '..';

/** One texture for each picture, however many nodes show it. */
const textures = new WeakMap<Picture, Texture>();

export function textureOf(picture: Picture | null | undefined): Texture {
  if (!picture || picture.destroyed || !picture.resource || !picture.width || !picture.height) return Texture.EMPTY;
  let texture = textures.get(picture);
  if (!texture || texture.destroyed) {
    const made = Texture.from(TextureSource.from({ resource: picture.resource as ImageBitmap }), true);
    made.source.scaleMode = 'linear';
    made.source.autoGenerateMipmaps = true;
    texture = made;
    textures.set(picture, made);
    const stop = picture.subscribe(() => {
      if (!picture.destroyed) {
        if (made.source.resource !== picture.resource) {
          textures.delete(picture);
          stop();
          made.destroy(true);
        } else {
          made.source.resize(picture.width, picture.height);
          made.source.update();
        }
        return;
      }
      textures.delete(picture);
      made.destroy(true);
    });
  }
  return texture;
}
