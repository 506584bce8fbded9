import { Container, Matrix, Sprite, Text, TilingSprite } from 'pixi.js';
import { Change, GraphicsNode, LabelNode, SpriteNode, TilingSpriteNode, type SceneNode, type SceneObserver } from '..';
import { ShapeDrawing } from './shape-drawing';
import { textureOf } from './textures';

/** After this time at rest, a moved node is drawn together with its neighbours again. */
const REST = 800;
/** More nodes than this are moved in place: a render group each would cost more than it saves. */
const MOST_LIFTED = 64;
/** Fewer nodes than this, beside the moved one or in it, are drawn anew with every step: a render group costs as much. */
const FEW_NODES = 100;

const pixiMatrix = new Matrix();
const drawingOf = new WeakMap<object, NodeDrawing>();

class NodeDrawing {
  readonly container = new Container();
  shapes: ShapeDrawing | null = null;
  content: Sprite | TilingSprite | Text | null = null;
  scale = 1;
  movedAt = 0;

  constructor(readonly node: SceneNode) {
    drawingOf.set(this.container, this);
    // Its layers are drawn apart too: a guide or a frame that changes with every step must not cost as much as the
    // thousands of elements beside it.
    const isLayer = node.parent?.movesAsWhole && !(node instanceof GraphicsNode || node instanceof SpriteNode);
    if (node.movesAsWhole || node.drawnApart || isLayer) this.container.enableRenderGroup();
  }

  get ownParts(): number {
    return this.content ? 1 : (this.shapes?.partCount ?? 0);
  }
}

/** Follows a scene and keeps its PixiJS likeness; touches only what has changed. */
export class SceneDrawing implements SceneObserver {
  #drawings = new Map<SceneNode, NodeDrawing>();
  #changed = new Set<SceneNode>();
  #lifted = new Set<NodeDrawing>();
  /** Their masks come later in the scene. */
  #unmasked = new Set<NodeDrawing>();

  constructor(
    readonly root: SceneNode,
    private readonly onChange: () => void = () => {},
    private readonly resolution = 1,
    /** Only a picture is wanted: the scene's notes of what has changed stay for whoever follows it. */
    private readonly passing = false,
  ) {
    this.#create(root);
    this.#maskTheRest();
  }

  get container(): Container {
    return this.#drawings.get(this.root)!.container;
  }

  changed(node: SceneNode): void {
    this.#changed.add(node);
    this.onChange();
  }

  containerOf(node: SceneNode): Container | undefined {
    return this.#drawings.get(node)?.container;
  }

  /** Brings the likeness up to date. */
  update(now = performance.now()): void {
    if (this.#changed.size) {
      // Preparing one node may change others: they join the set while it is walked.
      for (const node of this.#changed) if (!node.destroyed) node.prepareDrawing();
      const nodes = [...this.#changed];
      this.#changed.clear();
      for (const node of nodes) if (node.pendingChanges & Change.Children) this.#updateChildren(node);
      for (const node of nodes) {
        const drawing = this.#drawings.get(node);
        if (!drawing || !node.pendingChanges) continue;
        if (nodes.length <= MOST_LIFTED && node.pendingChanges & (Change.Transform | Change.Content))
          this.#lift(drawing, now);
        this.#apply(drawing, node.pendingChanges);
      }
      this.#maskTheRest();
    }
    for (const drawing of this.#lifted)
      if (now - drawing.movedAt > REST) {
        this.#lifted.delete(drawing);
        if (!drawing.container.destroyed) drawing.container.disableRenderGroup();
      }
  }

  /** True while moved nodes are still drawn apart: `update` has to be called again later. */
  get isSettling(): boolean {
    return this.#lifted.size > 0;
  }

  destroy(): void {
    this.#remove(this.root);
    this.#changed.clear();
    this.#lifted.clear();
    this.#unmasked.clear();
  }

  #create(node: SceneNode): NodeDrawing {
    node.prepareDrawing();
    const drawing = new NodeDrawing(node);
    this.#drawings.set(node, drawing);
    if (node instanceof GraphicsNode)
      drawing.shapes = new ShapeDrawing(drawing.container, node, this.passing ? undefined : this.onChange);
    this.#apply(drawing, Change.All);
    drawing.container.sortableChildren = node.sortableChildren;
    for (const child of node.children) drawing.container.addChild(this.#create(child).container);
    if (node.overlay) this.#addOverlay(drawing.container, node.overlay);
    if (node.mask) this.#updateMask(drawing);
    if (!this.passing) node.pendingChanges = 0;
    return drawing;
  }

  #remove(node: SceneNode): void {
    const drawing = this.#drawings.get(node);
    if (!drawing) return;
    this.#drawings.delete(node);
    this.#lifted.delete(drawing);
    for (const child of node.children) this.#remove(child);
    if (node.overlay) this.#remove(node.overlay);
    drawing.shapes?.destroy();
    drawing.container.destroy({ children: true });
  }

  #updateChildren(node: SceneNode): void {
    const drawing = this.#drawings.get(node);
    if (!drawing) return;
    const { container, ownParts } = drawing;
    const wanted = new Set(node.children);
    if (node.overlay) wanted.add(node.overlay);
    for (const [child, { container: view }] of this.#childDrawings(container))
      if (!wanted.has(child)) {
        container.removeChild(view);
        // A node that has only changed its parent is taken over there.
        if (child.destroyed || child.root !== this.root) this.#remove(child);
      }
    container.sortableChildren = node.sortableChildren;
    node.children.forEach((child, index) => {
      const view = (this.#drawings.get(child) ?? this.#create(child)).container;
      if (node.sortableChildren) {
        // Sorted by zIndex: where it stands in the list doesn't matter.
        if (view.parent !== container) container.addChild(view);
        return;
      }
      const place = ownParts + index;
      if (container.children[place] === view) return;
      if (view.parent === container) container.setChildIndex(view, place);
      else container.addChildAt(view, Math.min(place, container.children.length));
    });
    if (node.overlay) this.#addOverlay(container, node.overlay);
    if (node.mask) this.#updateMask(drawing);
    node.pendingChanges &= ~Change.Children;
  }

  #addOverlay(container: Container, overlay: SceneNode): void {
    const view = (this.#drawings.get(overlay) ?? this.#create(overlay)).container;
    container.addChild(view);
    view.zIndex = Number.MAX_SAFE_INTEGER;
  }

  /** A mask may be a child of the node that it masks, and so come after it. */
  #updateMask(drawing: NodeDrawing): void {
    const { node, container, content } = drawing;
    const mask = (node.mask && this.#drawings.get(node.mask)?.container) ?? null;
    if (node.mask && !mask) this.#unmasked.add(drawing);
    // Of a picture only the picture itself is cut, not the strokes that lie over it.
    const masked = content ?? container;
    if ((masked.mask ?? null) !== mask) masked.mask = mask;
  }

  #maskTheRest(): void {
    const drawings = [...this.#unmasked];
    this.#unmasked.clear();
    for (const drawing of drawings) if (!drawing.container.destroyed) this.#updateMask(drawing);
    // A mask outside the scene is none.
    this.#unmasked.clear();
  }

  #childDrawings(container: Container): [SceneNode, NodeDrawing][] {
    const found: [SceneNode, NodeDrawing][] = [];
    for (const view of container.children) {
      const drawing = drawingOf.get(view);
      if (drawing) found.push([drawing.node, drawing]);
    }
    return found;
  }

  #apply(drawing: NodeDrawing, changes: number): void {
    const { node, container } = drawing;
    if (!this.passing) node.pendingChanges &= Change.Children;
    if (changes & Change.Transform) {
      const { a, b, c, d, tx, ty } = node.localTransform;
      // What is drawn by mouse lies between two pixels: its thin lines are sharp in the middle of one.
      const shift = node.movesAsWhole && !this.passing ? 0.5 / this.resolution : 0;
      container.setFromMatrix(pixiMatrix.set(a, b, c, d, tx + shift, ty + shift));
      const scale = Math.max(Math.hypot(a, b), Math.hypot(c, d));
      if (scale > drawing.scale * 2 || scale < drawing.scale / 8) changes |= Change.Content;
    }
    if (changes & Change.Content) this.#updateContent(drawing);
    if (changes & Change.Appearance) {
      container.visible = node.visible;
      container.alpha = node.alpha;
      container.zIndex = node.parent?.overlay === node ? Number.MAX_SAFE_INTEGER : node.zIndex;
      drawing.shapes?.updateColours();
      if (node instanceof SpriteNode && drawing.content) drawing.content.tint = node.tint;
      this.#updateMask(drawing);
    }
  }

  /** What changes gets a render group of its own, so that its neighbours needn't be drawn anew with every step. */
  #lift(drawing: NodeDrawing, now: number): void {
    drawing.movedAt = now;
    if (drawing.container.isRenderGroup || this.#lifted.size >= MOST_LIFTED) return;
    const { children, parent } = drawing.node;
    if (children.length < FEW_NODES && (parent?.children.length ?? 0) < FEW_NODES) return;
    drawing.container.enableRenderGroup();
    this.#lifted.add(drawing);
  }

  #updateContent(drawing: NodeDrawing): void {
    const { node, container } = drawing;
    const { a, b, c, d } = node.localTransform;
    drawing.scale = Math.max(Math.hypot(a, b), Math.hypot(c, d)) || 1;
    if (drawing.shapes) return drawing.shapes.updateShapes(drawing.scale);
    if (node instanceof TilingSpriteNode) {
      const tiles = (drawing.content ??= container.addChildAt(new TilingSprite(), 0)) as TilingSprite;
      tiles.texture = textureOf(node.picture);
      tiles.width = node.width;
      tiles.height = node.height;
      tiles.tileScale.copyFrom(node.tileScale);
    } else if (node instanceof SpriteNode) {
      const sprite = (drawing.content ??= container.addChildAt(new Sprite(), 0)) as Sprite;
      sprite.texture = textureOf(node.picture);
      sprite.anchor.copyFrom(node.anchor);
      // A picture may stand for a larger one: its node's size counts, not the texture's.
      if (sprite.texture.width > 1) sprite.setSize(node.contentWidth, node.contentHeight);
    } else if (node instanceof LabelNode) {
      const text = (drawing.content ??= container.addChildAt(new Text({ resolution: this.resolution }), 0)) as Text;
      text.text = node.text;
      const { fill, fontSize, fontFamily, fontWeight, align } = node.style;
      text.style = { fill, fontSize, fontFamily, fontWeight: fontWeight as '400', align };
    }
  }
}
