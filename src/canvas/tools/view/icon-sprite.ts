import { Picture, SpriteNode } from '../../scene';

/** Shows the picture at an address as soon as it is there, in its own size where none is given. */
export function createIconSprite(url: string, { width, height }: { width?: number; height?: number }): SpriteNode {
  const picture = new Picture(null, 0, 0);
  const sprite = new SpriteNode(picture);
  const image = new Image();
  image.onload = () => {
    if (sprite.destroyed) return;
    picture.update(image, image.naturalWidth, image.naturalHeight);
    if (width) sprite.width = width;
    if (height) sprite.height = height;
  };
  image.src = url;
  return sprite;
}
