import { Container, Matrix, Sprite, Text, Texture, TilingSprite } from 'pixi.js';
import {
  Change,
  GraphicsNode,
  LabelNode,
  ShadedNode,
  SpriteNode,
  TilingSpriteNode,
  type Picture,
  type SceneNode,
} from '..';
import { unbundled } from './bundles';
import { ShadedMesh } from './shaded-mesh';
import { ShapeDrawing } from './shape-drawing';
import { isAtHand, isReduced, loadDetail, loadDetailLater, textureOf } from './textures';

/** How a likeness is drawn; the same for all its nodes. */
export interface ViewOptions {
  /** What is drawn, without its own place. */
  root: SceneNode;
  resolution: number;
  /** Only a picture is wanted: everything is drawn at once, and the scene's notes of its changes stay as they are. */
  passing: boolean;
  /** Something that took longer can be drawn now. */
  onReady(): void;
  /** Brings a large picture to the graphics card; without it, whoever draws waits for that. */
  bringPicture?(picture: Picture): Promise<void>;
}

const pixiMatrix = new Matrix();

const scaleOf = ({ a, b, c, d }: SceneNode['localTransform']) => Math.max(Math.hypot(a, b), Math.hypot(c, d));

/** How much larger the node is drawn than its own units say; the zoom of the canvas doesn't count. */
function enlargementOf(node: SceneNode): number {
  let scale = 1;
  for (let up: SceneNode | null = node; up && !up.movesAsWhole; up = up.parent) scale *= scaleOf(up.localTransform);
  return scale || 1;
}

/** The likeness of one node: what it draws itself, and after that the views of its children. */
export class NodeView extends Container {
  /** The view that this one cuts out, when it is a mask. */
  cuts: NodeView | null = null;
  #shapes: ShapeDrawing | null = null;
  #content: Sprite | TilingSprite | Text | ShadedMesh | null = null;
  /** The enlargement for which the shapes are refined. */
  #refinedFor = 1;
  #ownScale = 1;

  constructor(
    readonly node: SceneNode,
    private readonly options: ViewOptions,
  ) {
    super();
    if (node instanceof GraphicsNode)
      this.#shapes = new ShapeDrawing(this, node, options.passing ? undefined : options.onReady);
    // Layers are drawn apart too: a guide or a frame that changes with every step must not cost as much as the
    // thousands of elements beside it.
    const isLayer = node.parent?.movesAsWhole && !(node instanceof GraphicsNode || node instanceof SpriteNode);
    if (node.movesAsWhole || node.drawnApart || isLayer) this.enableRenderGroup();
  }

  /** How many of the container's children are the node's own drawing; those of its children follow. */
  get ownParts(): number {
    return this.#content ? 1 : (this.#shapes?.partCount ?? 0);
  }

  get inner(): NodeView[] {
    return unbundled(this).filter(child => child instanceof NodeView);
  }

  show(changes: number): void {
    const { node } = this;
    const isRescaled = !!(changes & Change.Transform) && this.#place();
    if (changes & Change.Content || (isRescaled && this.#isCoarse())) this.#draw();
    if (isRescaled && !node.movesAsWhole) this.#refineInner();
    if (!(changes & Change.Appearance)) return;
    this.visible = node.visible;
    this.renderable = node.renderable;
    this.alpha = node.alpha;
    this.#shapes?.updateColours();
    if (node instanceof SpriteNode && this.#content) this.#content.tint = node.tint;
    if (this.#content instanceof ShadedMesh) this.#content.updateValues();
  }

  /** True when the node has another size now. */
  #place(): boolean {
    const { node, options } = this;
    const { a, b, c, d, tx, ty } = node.localTransform;
    // What is drawn by mouse lies between two pixels: its thin lines are sharp in the middle of one.
    const shift = node.movesAsWhole && !options.passing ? 0.5 / options.resolution : 0;
    this.setFromMatrix(pixiMatrix.set(a, b, c, d, tx + shift, ty + shift));
    const scale = scaleOf(node.localTransform);
    if (scale === this.#ownScale) return false;
    this.#ownScale = scale;
    return true;
  }

  /** Letters grow with their text. */
  #refineInner(): void {
    for (const view of this.inner) {
      if (view.#isCoarse()) view.#draw();
      view.#refineInner();
    }
  }

  /** Whether the shapes were refined for another size; a little more or less doesn't show. */
  #isCoarse(): boolean {
    if (!this.#shapes) return false;
    const enlargement = enlargementOf(this.node);
    return enlargement > this.#refinedFor * 2 || enlargement < this.#refinedFor / 8;
  }

  #draw(): void {
    const { node } = this;
    if (this.#shapes) {
      this.#refinedFor = enlargementOf(node);
      this.#shapes.updateShapes(this.#refinedFor);
    } else if (node instanceof TilingSpriteNode) {
      const tiles = (this.#content ??= this.addChildAt(new TilingSprite(), 0)) as TilingSprite;
      tiles.texture = textureOf(node.picture);
      tiles.width = node.width;
      tiles.height = node.height;
      tiles.tileScale.copyFrom(node.tileScale);
    } else if (node instanceof SpriteNode) {
      const sprite = (this.#content ??= this.addChildAt(new Sprite(), 0)) as Sprite;
      sprite.texture = this.#findTexture(node, sprite.texture !== Texture.EMPTY);
      sprite.anchor.copyFrom(node.anchor);
      // A picture may stand for a larger one: its node's size counts, not the texture's.
      if (sprite.texture.width > 1) sprite.setSize(node.contentWidth, node.contentHeight);
    } else if (node instanceof ShadedNode) {
      this.#content ??= this.addChildAt(new ShadedMesh(node), 0);
    } else if (node instanceof LabelNode) {
      const { resolution } = this.options;
      const text = (this.#content ??= this.addChildAt(new Text({ resolution }), 0)) as Text;
      text.text = node.text;
      const { fill, fontSize, fontFamily, fontWeight, align } = node.style;
      text.style = { fill, fontSize, fontFamily, fontWeight: fontWeight as '400', align };
    }
  }

  /** Nothing until a large picture has come. */
  #findTexture(node: SpriteNode, isReplacing: boolean): Texture {
    const { picture } = node;
    const { bringPicture } = this.options;
    if (!picture || !bringPicture || isAtHand(picture, isReplacing)) return textureOf(picture);
    void bringPicture(picture).then(() => node.invalidate(Change.Content));
    return Texture.EMPTY;
  }

  /** A picture of which the graphics card has a smaller copy. */
  get isReduced(): boolean {
    return this.#content instanceof Sprite && isReduced(this.#content.texture);
  }

  /** Has all pixels of such a picture brought when it is shown larger than its copy. */
  sharpen(): void {
    const { texture } = this.#content as Sprite;
    const { root, resolution, passing, onReady } = this.options;
    let scale = resolution;
    for (let up: SceneNode | null = this.node; up && up !== root; up = up.parent) scale *= scaleOf(up.localTransform);
    if (scale <= texture.source.resolution) return;
    if (passing) loadDetail(texture);
    else void loadDetailLater(texture, onReady);
  }

  cutBy(mask: NodeView | null): void {
    // Of a picture only the picture itself is cut, not the strokes that lie over it.
    const masked = this.#content ?? this;
    if ((masked.mask ?? null) === mask) return;
    if (masked.mask instanceof NodeView) masked.mask.cuts = null;
    masked.mask = mask;
    if (mask) mask.cuts = this;
  }

  /** The views of the children have to be gone. */
  override destroy(): void {
    if (this.destroyed) return;
    this.cuts?.cutBy(null);
    this.cutBy(null);
    this.#shapes?.destroy();
    super.destroy({ children: true });
  }
}
