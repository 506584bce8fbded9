import { GraphicsNode, Picture, SceneNode, SpriteNode } from '../../scene';

export interface BackgroundOptions {
  align?: string;
  offsetX?: number;
  offsetY?: number;
  width?: number;
  height?: number;
  angle?: number;
  bgMaskSize?: { width: number; height: number };
  /** The picture is live: its pixels are read again for every frame. */
  forceUpdate?: boolean;
}

export interface LocalImageOptions {
  x?: number;
  y?: number;
  angle?: number;
  width?: number;
  height?: number;
  boundColor?: number;
  boundAlpha?: number;
}

export interface BackdropStyle {
  backgroundColor: number;
  backgroundAlpha: number;
  outlineNative: boolean;
  outlineWidth: number;
  outlineColor: number;
  outlineAlpha: number;
}

interface World {
  worldWidth: number;
  worldHeight: number;
}

/** An image element of the page, or any surface with a size. */
type ImageSource = { width: number; height: number; naturalWidth?: number; naturalHeight?: number };

/** What lies beneath the elements: the work area's sheet, a picture of the machine's bed, and a close-up of a part of it. */
export class ViewportBackground extends SceneNode {
  readonly backdrop = new GraphicsNode();
  readonly container = new SceneNode();
  sprite: SpriteNode | null = null;
  maskSize: { width: number; height: number } | undefined;
  forceUpdate = false;

  #mask = new GraphicsNode();
  #localContainer = new SceneNode();
  #localOverlay = new GraphicsNode();
  #localImage: SpriteNode | null = null;

  constructor(
    private readonly world: World,
    private readonly style: BackdropStyle,
  ) {
    super();
    this.name = 'bgLayer';
    this.zIndex = -1;
    this.backdrop.name = 'BACKDROP';
    this.#localContainer.name = 'localBgContainer';
    this.#localContainer.visible = false;
    this.#localContainer.addChild(this.#localOverlay);
    this.container.addChild(this.#localContainer);
    this.addChild(this.backdrop, this.container, this.#mask);
    this.container.mask = this.#mask;
    this.resize();
  }

  /** Follows the work area's size. */
  resize(): void {
    const { worldWidth, worldHeight } = this.world;
    const { style } = this;
    this.backdrop
      .clear()
      .lineStyle({
        native: style.outlineNative,
        width: style.outlineWidth,
        color: style.outlineColor,
        alpha: style.outlineAlpha,
        alignment: 0,
      })
      .beginFill(style.backgroundColor, style.backgroundAlpha)
      .drawRect(0, 0, worldWidth, worldHeight);
    const { width, height } = this.maskSize ?? { width: worldWidth, height: worldHeight };
    this.#mask.clear().beginFill(0xffffff).drawRect(0, 0, width, height);
  }

  setImage(image: ImageSource | null | undefined): void {
    this.destroyImage();
    if (!image) return;
    const picture = new Picture(image, image.naturalWidth ?? image.width, image.naturalHeight ?? image.height);
    this.sprite = this.container.addChildAt(new SpriteNode(picture), 0);
  }

  destroyImage(): void {
    const { sprite } = this;
    this.sprite = null;
    const picture = sprite?.picture;
    sprite?.destroy();
    picture?.destroy();
  }

  center(): void {
    if (!this.sprite) return;
    this.sprite.anchor.set(0.5);
    this.sprite.position.set(this.world.worldWidth / 2, this.world.worldHeight / 2);
  }

  update(options?: BackgroundOptions, image?: ImageSource | null): void {
    if (image) this.setImage(image);
    const { sprite } = this;
    if (!options || !sprite) return;
    this.center();
    const { align = 'topLeft', offsetX, offsetY, width = sprite.width, height = sprite.height } = options;
    this.maskSize = options.bgMaskSize;
    this.forceUpdate = options.forceUpdate ?? false;
    this.resize();
    if (options.angle !== undefined) sprite.angle = options.angle;
    sprite.width = width;
    sprite.height = height;
    const quarter = Math.abs(sprite.angle % 180);
    const onItsSide = Math.round(quarter) === 90;
    const dx = (onItsSide ? height : width) - this.world.worldWidth;
    const dy = (onItsSide ? width : height) - this.world.worldHeight;
    sprite.x += (align.endsWith('Right') ? -dx : dx) / 2 + (Number.isFinite(offsetX) ? offsetX! : 0);
    sprite.y += (align.startsWith('bottom') ? -dy : dy) / 2 + (Number.isFinite(offsetY) ? offsetY! : 0);
  }

  setLocalImage(image: ImageSource | null | undefined, options: LocalImageOptions = {}): void {
    const old = this.#localImage;
    this.#localImage = null;
    const picture = old?.picture;
    old?.destroy();
    picture?.destroy();
    this.#localContainer.visible = false;
    if (!image) return;
    const width = image.naturalWidth ?? image.width;
    const height = image.naturalHeight ?? image.height;
    this.#localImage = this.#localContainer.addChild(new SpriteNode(new Picture(image, width, height)));
    this.updateLocalImage({ x: 0, y: 0, angle: 0, width: 140, height: 100, ...options });
    this.#localContainer.visible = true;
  }

  updateLocalImage({ boundColor = 0xff0000, boundAlpha = 0.5, ...place }: LocalImageOptions): void {
    const sprite = this.#localImage;
    if (!sprite) return;
    const { x = sprite.x, y = sprite.y, angle = sprite.angle, width = sprite.width, height = sprite.height } = place;
    sprite.position.set(x, y);
    sprite.angle = angle;
    sprite.width = width;
    sprite.height = height;
    this.#localOverlay
      .clear()
      .beginFill(boundColor, boundAlpha)
      .drawRect(0, 0, this.world.worldWidth, this.world.worldHeight);
  }

  set localVisible(visible: boolean) {
    this.#localContainer.visible = visible;
  }

  override prepareDrawing(): void {
    if (this.forceUpdate) this.sprite?.picture?.update();
  }
}
