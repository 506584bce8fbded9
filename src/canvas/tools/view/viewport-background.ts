import { omit } from 'lodash-es';
import { BitmapElement } from '../../model/bitmap';
import type { ElementRecord } from '../../model/element';
import { createSurface, getImageSize } from '../../model/surface';
import { GraphicsNode, Picture, SceneNode, SpriteNode } from '../../scene';
import { createWorldBackdrop, type BackdropStyle } from './world-backdrop';

/** Its other fields are those of a picture's record: angle, adjustments, effects. */
export interface BackgroundOptions extends ElementRecord {
  align?: string;
  offsetX?: number;
  offsetY?: number;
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

interface World {
  worldWidth: number;
  worldHeight: number;
}

/** Options that place the picture; the rest is the picture's own. */
const PLACEMENT = ['align', 'offsetX', 'offsetY', 'width', 'height', 'bgMaskSize', 'forceUpdate'];

/** An image element of the page, or any surface with a size. */
export type ImageSource = HTMLImageElement | HTMLCanvasElement;

/** What lies beneath the elements: the work area's sheet, a picture of the machine's bed, and a close-up of a part of it. */
export class ViewportBackground extends SceneNode {
  readonly backdrop = new GraphicsNode();
  readonly container = new SceneNode();
  sprite: BitmapElement | null = null;
  maskSize: { width: number; height: number } | undefined;
  #isLive = false;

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
    this.#localContainer.name = 'localBgContainer';
    this.#localContainer.visible = false;
    this.#localContainer.addChild(this.#localOverlay);
    this.container.addChild(this.#localContainer);
    this.addChild(this.backdrop, this.container, this.#mask);
    this.container.mask = this.#mask;
    this.#showPictures();
    this.resize();
  }

  /** Follows the work area's size. */
  resize(): void {
    const { worldWidth, worldHeight } = this.world;
    createWorldBackdrop(worldWidth, worldHeight, this.style, this.backdrop);
    const { width, height } = this.maskSize ?? { width: worldWidth, height: worldHeight };
    this.#mask.clear().beginFill(0xffffff).drawRect(0, 0, width, height);
  }

  setImage(image: ImageSource | null | undefined): void {
    this.destroyImage();
    if (!image) return;
    this.sprite = this.container.addChildAt(new BitmapElement(image), 0);
    this.sprite.interactive = false;
    this.#showPictures();
  }

  /** Cutting them to the sheet costs as much as the sheet itself, in each frame, also when there are none. */
  #showPictures(): void {
    this.container.visible = !!this.sprite || this.#localContainer.visible;
  }

  destroyImage(): void {
    this.sprite?.destroy();
    this.sprite = null;
    this.forceUpdate = false;
    this.#showPictures();
  }

  /** What is seen of the picture, one pixel for each unit of the work area. */
  get imageData(): ImageData | null {
    const source = this.sprite?.getTextureImageSource();
    if (!source) return null;
    const width = Math.max(1, Math.round(this.sprite!.width));
    const height = Math.max(1, Math.round(this.sprite!.height));
    const context = createSurface(width, height).getContext('2d')!;
    context.drawImage(source, 0, 0, width, height);
    return context.getImageData(0, 0, width, height);
  }

  get forceUpdate(): boolean {
    return this.#isLive;
  }
  set forceUpdate(isLive: boolean) {
    const wasLive = this.#isLive;
    this.#isLive = isLive;
    if (isLive && !wasLive) this.#followLivePicture();
  }

  /** Frames are drawn only after a change, so each frame asks for the next. */
  #followLivePicture(): void {
    if (!this.#isLive || this.destroyed) return;
    this.sprite?.picture?.update();
    requestAnimationFrame(() => this.#followLivePicture());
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
    sprite.parseJSON(omit(options, PLACEMENT));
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
    this.localVisible = false;
    if (!image) return;
    const { width, height } = getImageSize(image);
    this.#localImage = this.#localContainer.addChild(new SpriteNode(new Picture(image, width, height)));
    this.updateLocalImage({ x: 0, y: 0, angle: 0, width: 140, height: 100, ...options });
    this.localVisible = true;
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
    this.#showPictures();
  }
}
