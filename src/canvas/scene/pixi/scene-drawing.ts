import { Change, type SceneNode, type SceneObserver } from '..';
import { placeInBundles } from './bundles';
import { NodeView, type ViewOptions } from './node-view';

/** Thousands of new nodes are drawn in portions of so many milliseconds, so that the page answers in between. */
const LONGEST_PORTION = 200;
/** With fewer in it, a node comes whole. */
const MANY = 1000;

/**
 * Follows a scene and keeps its PixiJS likeness: one view for each node. The scene tells which nodes have changed, and
 * `update` touches only those. A node that can't be drawn is left as it was; all others go on.
 */
export class SceneDrawing implements SceneObserver {
  readonly #views = new Map<SceneNode, NodeView>();
  readonly #changed = new Set<SceneNode>();
  /** Taken out of their places. They go for good, unless another node has taken them over. */
  readonly #loose = new Set<NodeView>();
  /** Their masks have no view yet: they may come later in the scene. */
  readonly #unmasked = new Set<NodeView>();
  /** They couldn't be drawn when they changed last: with the next change, all of them is drawn anew. */
  readonly #failed = new WeakSet<NodeView>();
  /** They show a picture with fewer pixels than it has. */
  readonly #reduced = new Set<NodeView>();
  readonly #options: ViewOptions;
  /** Some of their children have no views yet. */
  readonly #unfinished = new Set<SceneNode>();
  /** Nothing while all has to be there at once. */
  #portion: { end: number; count: number } | undefined;

  constructor(
    readonly root: SceneNode,
    { resolution = 1, passing = false, onReady = () => {}, bringPicture }: Partial<ViewOptions> = {},
  ) {
    this.#options = { root, resolution, passing, onReady, bringPicture };
    this.#create(root);
    this.#setMasks();
    this.#sharpen();
  }

  get container(): NodeView {
    return this.#views.get(this.root)!;
  }

  changed(node: SceneNode): void {
    this.#changed.add(node);
    this.#options.onReady();
  }

  /** Brings the likeness up to date. Of very much that is new, the rest comes with the next frames. */
  update(): void {
    // Preparing one node may change others: they join the set while it is walked. What comes in portions is prepared then.
    for (const node of this.#changed)
      if (!node.destroyed && (this.#changed.size < MANY || this.#views.has(node)))
        attempt(node, () => node.prepareDrawing());
    const nodes = [...this.#changed];
    this.#changed.clear();
    const begun = [...this.#unfinished].filter(node => !(node.pendingChanges & Change.Children));
    this.#unfinished.clear();
    this.#portion = { end: performance.now() + LONGEST_PORTION, count: 0 };
    for (const node of begun) this.#arrange(node);
    for (const node of nodes) if (node.pendingChanges & Change.Children) this.#arrange(node);
    for (const node of nodes) {
      const view = this.#views.get(node);
      const changes = node.pendingChanges;
      if (!view || !changes) continue;
      node.pendingChanges = 0;
      this.#show(view, changes);
    }
    for (const view of this.#loose) if (!view.parent) this.#remove(view);
    this.#loose.clear();
    this.#setMasks();
    this.#sharpen();
    if (this.#unfinished.size) this.#options.onReady();
  }

  destroy(): void {
    this.#remove(this.container);
  }

  /** Some come each time, however slow the computer is. */
  #isPortionFull(): boolean {
    const portion = this.#portion;
    return portion !== undefined && ++portion.count > MANY / 2 && performance.now() > portion.end;
  }

  #create(node: SceneNode): NodeView {
    attempt(node, () => node.prepareDrawing());
    if (!this.#options.passing) node.pendingChanges = 0;
    const view = new NodeView(node, this.#options);
    this.#views.set(node, view);
    this.#show(view, Change.All);
    this.#arrange(node);
    return view;
  }

  #show(view: NodeView, changes: number): void {
    const isDrawn = attempt(view.node, () => view.show(this.#failed.has(view) ? Change.All : changes));
    if (isDrawn) this.#failed.delete(view);
    else this.#failed.add(view);
    if (changes & Change.Appearance) this.#unmasked.add(view);
    if (view.isReduced) this.#reduced.add(view);
  }

  /** Puts the views of the node's present children into its own, in the order in which they are drawn. */
  #arrange(node: SceneNode): void {
    const view = this.#views.get(node);
    if (!view) return;
    const children = node.childrenInDrawingOrder();
    const wanted = node.overlay ? [...children, node.overlay] : children;
    const inner: NodeView[] = [];
    for (const child of wanted) {
      const known = this.#views.get(child);
      if (known) inner.push(known);
      else if (wanted.length > MANY && this.#isPortionFull()) this.#unfinished.add(node);
      else inner.push(this.#create(child));
    }
    const staying = new Set(inner);
    for (const former of view.inner)
      if (!staying.has(former)) {
        former.removeFromParent();
        this.#loose.add(former);
      }
    placeInBundles(view, view.ownParts, inner);
  }

  /** With all that is in it. What the scene has taken elsewhere is no longer there. */
  #remove(view: NodeView): void {
    if (this.#views.get(view.node) === view) this.#views.delete(view.node);
    for (const inner of view.inner) this.#remove(inner);
    // Its mask may come back.
    if (view.cuts) this.#unmasked.add(view.cuts);
    view.destroy();
    this.#unmasked.delete(view);
    this.#reduced.delete(view);
  }

  /** Whatever has changed the size of the pictures, the zoom included. */
  #sharpen(): void {
    for (const view of this.#reduced) {
      if (view.isReduced) view.sharpen();
      if (view.isReduced) continue;
      this.#reduced.delete(view);
      view.show(Change.Content);
    }
  }

  /** PixiJS shows a mask again that is taken away: another node can have it only after that. */
  #setMasks(): void {
    for (const isMasked of [false, true])
      for (const view of this.#unmasked) {
        const { mask } = view.node;
        if (Boolean(mask) !== isMasked) continue;
        const maskView = (mask && this.#views.get(mask)) ?? null;
        attempt(view.node, () => view.cutBy(maskView));
        if (!mask || maskView) this.#unmasked.delete(view);
      }
  }
}

/** One node that fails must not keep the others from being drawn. */
function attempt(node: SceneNode, step: () => void): boolean {
  try {
    step();
    return true;
  } catch (error) {
    console.error('A node of the canvas could not be drawn:', node.type || node.name, error);
    return false;
  }
}
