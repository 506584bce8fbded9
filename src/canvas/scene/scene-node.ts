import EventEmitter from 'eventemitter3';
import { nanoid } from 'nanoid';
import { Bounds } from '@/geometry/bounds';
import { Matrix, type MatrixLike } from '@/geometry/matrix';
import { Point, type PointLike } from '@/geometry/point';
import { Rectangle, type RectangleLike } from '@/geometry/rectangle';
import { Change, type SceneObserver } from './change';
import { newSingleTag } from './group-tag';
import { ObservablePoint } from './observable-point';

export interface HitArea {
  contains(x: number, y: number): boolean;
  /** A box that holds all of it; without one it may reach anywhere. */
  readonly extent?: RectangleLike;
}

const TAU = Math.PI * 2;

/** Goes on with every node that moves: until then, what was looked up is still true. */
let clock = 0;

/**
 * A node of the canvas's scene: a transform, children, and the fields that every canvas object answers, be it an
 * element, a layer or a handle. It knows no renderer: a `SceneObserver` on the root hears what has changed and draws it.
 * World transforms and bounds are always up to date when read.
 */
export class SceneNode extends EventEmitter {
  // What every canvas object carries. An object that never set one answers the default.
  type = '';
  name: string | undefined = undefined;
  lockRatio = true;
  isValid = true;
  enableFill = true;
  originColor = '#000000';
  isClosePath = false;
  enableTransform = true;
  visibleState = true;
  lockState = false;
  resourceOrigin = '';
  sourceId: string | undefined = undefined;
  layerTag: string | undefined = undefined;
  layerColor: string | undefined = undefined;
  customData: Record<string, unknown> | undefined = undefined;
  #exportOption: { removeSamePoint: boolean } | undefined;
  #id = '';
  #groupTag = '';

  parent: SceneNode | null = null;
  readonly children: SceneNode[] = [];
  /** Children are drawn and hit by `zIndex` (ties: in their order) instead of their order alone. */
  sortableChildren = false;
  /** A hint for drawing: what it holds moves together and often, as a viewport's layers do. */
  movesAsWhole = false;
  /** A hint for drawing: it holds thousands of nodes that mustn't be gone through when something beside them changes. */
  readonly drawnApart: boolean = false;
  destroyed = false;

  /** Receives pointer events. */
  interactive = false;
  interactiveChildren = true;
  #hitArea: HitArea | null = null;
  cursor: string | undefined = undefined;
  /** Answers true for nodes that show a picture. */
  readonly isSprite: boolean = false;

  readonly position = new ObservablePoint(this);
  readonly scale = new ObservablePoint(this, 1);
  readonly pivot = new ObservablePoint(this);
  readonly skew = new ObservablePoint(this);
  #rotation = 0;
  #visible = true;
  #renderable = true;
  #alpha = 1;
  #zIndex = 0;
  #mask: SceneNode | null = null;
  #isMask = false;
  #overlay: SceneNode | null = null;

  #local = new Matrix();
  #localStale = false;
  #world = new Matrix();
  #worldVersion = 0;
  #worldStale = true;
  #parentVersion = -1;
  #checkedAt = -1;

  /** On the root only: hears every change below it. */
  observer: SceneObserver | null = null;
  /** Grows whenever the node, or anything in it, may have got another place, size or form. */
  extentVersion = 0;
  /** What the drawing has not yet taken over; bits of `Change`. */
  pendingChanges: number = Change.All;

  // ---- identity

  get id(): string {
    return (this.#id ||= nanoid());
  }
  set id(value: string) {
    this.#id = value ?? '';
  }

  get groupTag(): string {
    return (this.#groupTag ||= newSingleTag());
  }
  set groupTag(value: string) {
    this.#groupTag = value ?? '';
  }

  get exportOption(): { removeSamePoint: boolean } {
    return (this.#exportOption ??= { removeSamePoint: true });
  }
  set exportOption(value: { removeSamePoint: boolean }) {
    this.#exportOption = value;
  }

  // ---- appearance

  get visible() {
    return this.#visible;
  }
  set visible(value: boolean) {
    if (value === this.#visible) return;
    this.#visible = value;
    this.#extentChanged();
    this.invalidate(Change.Appearance);
  }

  /** Without it, a node isn't drawn, but is measured, hit and selected as ever. */
  get renderable() {
    return this.#renderable;
  }
  set renderable(value: boolean) {
    if (value === this.#renderable) return;
    this.#renderable = value;
    this.invalidate(Change.Appearance);
  }

  get hitArea() {
    return this.#hitArea;
  }
  set hitArea(value: HitArea | null) {
    if (value === this.#hitArea) return;
    this.#hitArea = value;
    this.#extentChanged();
  }

  get alpha() {
    return this.#alpha;
  }
  set alpha(value: number) {
    if (value === this.#alpha) return;
    this.#alpha = value;
    this.invalidate(Change.Appearance);
  }

  get worldAlpha(): number {
    return this.#alpha * (this.parent?.worldAlpha ?? 1);
  }

  get worldVisible(): boolean {
    return this.#visible && (this.parent?.worldVisible ?? true);
  }

  get zIndex() {
    return this.#zIndex;
  }
  set zIndex(value: number) {
    if (value === this.#zIndex) return;
    this.#zIndex = value;
    if (this.parent?.sortableChildren) this.parent.invalidate(Change.Children);
  }

  /** Drawing order of an element within its layer; the same value as `zIndex`. */
  get zOrder() {
    return this.#zIndex;
  }
  set zOrder(value: number) {
    this.zIndex = value;
  }

  /** Only what lies under the mask's fill is drawn and hit. The mask itself is a node of the same scene. */
  get mask() {
    return this.#mask;
  }
  set mask(value: SceneNode | null) {
    if (value === this.#mask) return;
    for (const [node, isMask] of [
      [this.#mask, false],
      [value, true],
    ] as const) {
      if (!node) continue;
      node.#isMask = isMask;
      node.#redrawAll();
    }
    this.#mask = value;
    this.invalidate(Change.Appearance);
  }

  /** The letters of a text are parts of a mask, too. */
  #redrawAll(): void {
    this.invalidate(Change.Appearance);
    for (const child of this.children) child.#redrawAll();
  }

  /** The node is a mask or a part of one: where it is filled counts, not its colours. */
  get isMask(): boolean {
    return this.#isMask || (this.parent?.isMask ?? false);
  }

  /**
   * Drawn right after the node and its children, in the node's coordinates, without being one of the children: no
   * listing, no bounds and no hit test of the node knows it.
   */
  get overlay() {
    return this.#overlay;
  }
  set overlay(value: SceneNode | null) {
    if (value === this.#overlay) return;
    if (this.#overlay) this.#overlay.parent = null;
    this.#overlay = value;
    if (value) {
      value.removeFromParent();
      value.parent = this;
      value.#moved();
    }
    this.invalidate(Change.Children);
    if (value) value.#reportPending();
  }

  // ---- transform

  get x() {
    return this.position.x;
  }
  set x(value: number) {
    this.position.x = value;
  }
  get y() {
    return this.position.y;
  }
  set y(value: number) {
    this.position.y = value;
  }

  /** Radians. */
  get rotation() {
    return this.#rotation;
  }
  set rotation(value: number) {
    if (value === this.#rotation) return;
    this.#rotation = value;
    this.transformChanged();
  }

  /** Degrees. */
  get angle() {
    return (this.#rotation * 180) / Math.PI;
  }
  set angle(value: number) {
    this.rotation = (value * Math.PI) / 180;
  }

  /** Relative to the parent; read only: change it with `setFromMatrix` or the single fields. */
  get localTransform(): Matrix {
    if (this.#localStale) {
      const { position, scale, pivot, skew } = this;
      const a = Math.cos(this.#rotation + skew.y) * scale.x;
      const b = Math.sin(this.#rotation + skew.y) * scale.x;
      const c = -Math.sin(this.#rotation - skew.x) * scale.y;
      const d = Math.cos(this.#rotation - skew.x) * scale.y;
      this.#local.set(a, b, c, d, position.x - (pivot.x * a + pivot.y * c), position.y - (pivot.x * b + pivot.y * d));
      this.#localStale = false;
    }
    return this.#local;
  }

  /** From this node's coordinates to those of the root, always fresh; read only. */
  get worldTransform(): Matrix {
    this.#refreshWorld();
    return this.#world;
  }

  #moved(): void {
    this.#worldStale = true;
    clock++;
  }

  #refreshWorld(): number {
    if (this.#checkedAt === clock) return this.#worldVersion;
    this.#checkedAt = clock;
    const parentVersion = this.parent ? this.parent.#refreshWorld() : -1;
    if (this.#worldStale || parentVersion !== this.#parentVersion) {
      this.#world.copyFrom(this.localTransform);
      if (this.parent) this.#world.prepend(this.parent.#world);
      this.#parentVersion = parentVersion;
      this.#worldStale = false;
      this.#worldVersion++;
    }
    return this.#worldVersion;
  }

  /** Takes the matrix over as position, scale, skew and rotation; the pivot stays. */
  setFromMatrix(matrix: MatrixLike): this {
    const { a, b, c, d, tx, ty } = matrix;
    const skewX = -Math.atan2(-c, d);
    const skewY = Math.atan2(b, a);
    const difference = Math.abs(skewX + skewY);
    // Only rounding errors are taken for none: what is written must come back the same.
    if (difference < 1e-11 || Math.abs(TAU - difference) < 1e-11) {
      this.#rotation = skewY;
      this.skew.set(0, 0);
    } else {
      this.#rotation = 0;
      this.skew.set(skewX, skewY);
    }
    this.scale.set(Math.hypot(a, b), Math.hypot(c, d));
    this.position.set(tx + (this.pivot.x * a + this.pivot.y * c), ty + (this.pivot.x * b + this.pivot.y * d));
    this.transformChanged();
    return this;
  }

  /** Position, scale, pivot and skew tell of their changes here. */
  transformChanged(): void {
    this.#localStale = true;
    this.#moved();
    this.invalidate(Change.Transform);
  }

  toGlobal<T extends PointLike = Point>(point: PointLike, out?: T): T {
    return this.worldTransform.apply(point, out);
  }

  /** From the coordinates of `from` (of the root when absent) to this node's. */
  toLocal<T extends PointLike = Point>(point: PointLike, from?: SceneNode | null, out?: T): T {
    return this.worldTransform.applyInverse(from ? from.toGlobal(point) : point, out);
  }

  // ---- bounds

  /** Adds what the node itself draws, without its children, in its own coordinates. */
  addContentBounds(_bounds: Bounds, _matrix?: Matrix): void {}

  #addBounds(bounds: Bounds, matrix: Matrix | undefined): void {
    this.addContentBounds(bounds, matrix);
    for (const child of this.children) {
      if (!child.#visible || child === this.#mask) continue;
      const inner = matrix ? Matrix.product(matrix, child.localTransform) : child.localTransform;
      child.#addBounds(bounds, inner);
    }
  }

  /** The box around the node and its visible children in its own coordinates. */
  getLocalBounds(out?: Rectangle): Rectangle {
    const bounds = new Bounds();
    this.#addBounds(bounds, undefined);
    return bounds.getRectangle(out);
  }

  /** The box around the node and its visible children in world coordinates. */
  getBounds(out?: Rectangle): Rectangle {
    const bounds = new Bounds();
    this.#addBounds(bounds, this.worldTransform);
    return bounds.getRectangle(out);
  }

  /** Width in the parent's units. Setting it scales the node. */
  get width(): number {
    return Math.abs(this.scale.x) * this.getLocalBounds().width;
  }
  set width(value: number) {
    const { width } = this.getLocalBounds();
    this.scale.x = width ? (value / width) * (Math.sign(this.scale.x) || 1) : 1;
  }
  get height(): number {
    return Math.abs(this.scale.y) * this.getLocalBounds().height;
  }
  set height(value: number) {
    const { height } = this.getLocalBounds();
    this.scale.y = height ? (value / height) * (Math.sign(this.scale.y) || 1) : 1;
  }

  /** Whether the node itself, without its children, is hit at a point of its own coordinates. */
  containsPoint(_point: PointLike): boolean {
    return false;
  }

  // ---- tree

  addChild<T extends SceneNode>(...nodes: [T, ...SceneNode[]]): T {
    for (const node of nodes) this.addChildAt(node, this.children.length - (node.parent === this ? 1 : 0));
    return nodes[0];
  }

  addChildAt<T extends SceneNode>(node: T, index: number): T {
    for (let up: SceneNode | null = this; up; up = up.parent)
      if (up === node) throw new Error('A node cannot become a child of itself.');
    node.parent?.removeChild(node);
    this.children.splice(Math.max(0, Math.min(index, this.children.length)), 0, node);
    node.parent = this;
    node.#moved();
    this.invalidate(Change.Children);
    node.#reportPending();
    node.emit('added', this);
    return node;
  }

  removeChild<T extends SceneNode>(...nodes: T[]): T | undefined {
    for (const node of nodes) {
      // Who takes thousands begins with the last.
      const index = this.children.lastIndexOf(node);
      if (index >= 0) this.removeChildAt(index);
    }
    return nodes[0];
  }

  removeChildAt(index: number): SceneNode {
    const [node] = this.children.splice(index, 1);
    if (!node) throw new Error(`There is no child at ${index}.`);
    node.parent = null;
    node.#moved();
    this.invalidate(Change.Children);
    node.emit('removed', this);
    return node;
  }

  removeChildren(begin = 0, end = this.children.length): SceneNode[] {
    const removed = this.children.splice(begin, end - begin);
    if (!removed.length) return removed;
    this.invalidate(Change.Children);
    for (const node of removed) {
      node.parent = null;
      node.#moved();
      node.emit('removed', this);
    }
    return removed;
  }

  get root(): SceneNode {
    let root: SceneNode = this;
    while (root.parent) root = root.parent;
    return root;
  }

  removeFromParent(): void {
    this.parent?.removeChild(this);
  }

  getChildIndex(node: SceneNode): number {
    return this.children.indexOf(node);
  }

  setChildIndex(node: SceneNode, index: number): void {
    const from = this.children.indexOf(node);
    if (from < 0) throw new Error('The node is no child of this one.');
    this.children.splice(from, 1);
    this.children.splice(index, 0, node);
    this.invalidate(Change.Children);
  }

  getChildByName(name: string, deep = false): SceneNode | null {
    for (const child of this.children) if (child.name === name) return child;
    if (deep)
      for (const child of this.children) {
        const found = child.getChildByName(name, true);
        if (found) return found;
      }
    return null;
  }

  /** The children in the order in which they are drawn. */
  childrenInDrawingOrder(): SceneNode[] {
    if (!this.sortableChildren) return this.children;
    return this.children.slice().sort((one, other) => one.#zIndex - other.#zIndex);
  }

  /** The children that a point of the root's coordinates may hit, in drawing order. Who holds thousands may leave out others. */
  childrenNear(_global: PointLike): readonly SceneNode[] {
    return this.childrenInDrawingOrder();
  }

  // ---- drawing

  /** Notes a change for whoever draws the scene. */
  invalidate(change: number): void {
    if (change & ~Change.Appearance) this.#extentChanged();
    const first = this.pendingChanges === 0;
    this.pendingChanges |= change;
    if (!first) return;
    this.root.observer?.changed(this);
  }

  #extentChanged(): void {
    for (let up: SceneNode | null = this; up; up = up.parent) up.extentVersion++;
  }

  /** Called before a node that has changed is drawn: the place to bring up to date what follows from the change. */
  prepareDrawing(): void {}

  /** Changes made while the node stood outside the scene were heard by nobody. */
  #reportPending(): void {
    const { observer } = this.root;
    if (!observer) return;
    const report = (node: SceneNode) => {
      if (node.pendingChanges) observer.changed(node);
      for (const child of node.children) report(child);
      if (node.#overlay) report(node.#overlay);
    };
    report(this);
  }

  /** Leaves the tree and takes its children along; destroying twice does nothing. */
  destroy(_options?: unknown): void {
    if (this.destroyed) return;
    this.destroyed = true;
    if (this.parent?.overlay === this) this.parent.overlay = null;
    else this.removeFromParent();
    for (const child of this.removeChildren()) child.destroy(_options);
    this.#overlay?.destroy(_options);
    this.#overlay = null;
    this.emit('destroyed');
    this.removeAllListeners();
    this.#mask = null;
    this.#hitArea = null;
  }
}
