/*
 * Keeps a backdrop behind a scene's other nodes, in a container of its own that the constructor
 * inserts at index 0. A backdrop is either a node handed in or an image address, which becomes a
 * tiling sprite. Resizing stores the size for later sprites and applies it to the present one; a
 * node handed in keeps the size it has.
 */
import { Picture, SceneNode, TilingSpriteNode } from '../../scene';

interface Size {
  width: number;
  height: number;
}

/** The root of a canvas's scene, with a picture tiled behind everything else if one is set. */
export class CanvasStage extends SceneNode {
  bgContainer!: SceneNode;
  bgSprite: TilingSpriteNode | null = null;
  #size: Size = { width: 0, height: 0 };

  constructor() {
    super();
    this.sortableChildren = true;
    this.createBgContainer();
  }

  createBgContainer(): void {
    this.bgContainer = this.addChildAt(new SceneNode(), 0);
    this.bgContainer.name = 'bgContainer';
  }

  renderBackdrop(imageUrl: string, size: Size = this.#size): TilingSpriteNode {
    // The sprite is returned before the image has loaded: its picture starts empty at 0 by 0 and
    // is filled in onload.
    const image = new Image();
    const picture = new Picture(null, 0, 0);
    image.onload = () => picture.update(image, image.naturalWidth, image.naturalHeight);
    image.src = imageUrl;
    const sprite = new TilingSpriteNode(picture, size.width, size.height);
    sprite.name = 'stage_background';
    return sprite;
  }

  updateBg(backdrop: string | SceneNode, size?: Size): void {
    this.clearBg();
    if (typeof backdrop === 'string') this.bgContainer.addChild((this.bgSprite = this.renderBackdrop(backdrop, size)));
    else this.bgContainer.addChild(backdrop);
  }

  resize(width: number, height: number): void {
    this.#size = { width, height };
    if (!this.bgSprite) return;
    this.bgSprite.width = width;
    this.bgSprite.height = height;
  }

  clearBg(): void {
    this.bgContainer.removeChildren();
    this.bgSprite = null;
  }
}
