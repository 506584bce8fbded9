/*
 * Puts pictures into the scene tree, either once at their own size or repeated over a chosen area.
 * Bounds and hit tests both derive from the anchor and the two content sizes, so the subclass
 * changes both by overriding the size getters. A new picture, or news from the current one,
 * reaches the scene through invalidate.
 */
import type { Bounds } from '@/geometry/bounds';
import type { Matrix } from '@/geometry/matrix';
import { Point, type PointLike } from '@/geometry/point';
import { Change } from './change';
import type { Picture } from './picture';
import { SceneNode } from './scene-node';

/** A node that shows a picture, one unit of its own coordinates for each pixel. */
export class SpriteNode extends SceneNode {
  override readonly isSprite: boolean = true;
  /** Which point of the picture lies at the node's origin: 0 to 1 in each direction. */
  readonly anchor = new Point(0, 0);
  #picture: Picture | null = null;
  #unsubscribe: (() => void) | null = null;
  #tint = 0xffffff;

  constructor(picture: Picture | null = null) {
    super();
    this.picture = picture;
  }

  get picture() {
    return this.#picture;
  }
  set picture(value: Picture | null) {
    if (value === this.#picture) return;
    // The old subscription ends first; otherwise a picture that is no longer shown would still
    // invalidate this node.
    this.#unsubscribe?.();
    this.#picture = value;
    this.#unsubscribe = value?.subscribe(() => this.invalidate(Change.Content)) ?? null;
    this.invalidate(Change.Content);
  }

  get tint() {
    return this.#tint;
  }
  set tint(value: number) {
    this.#tint = value;
    this.invalidate(Change.Appearance);
  }

  /** Size in its own coordinates. */
  get contentWidth(): number {
    return this.#picture?.width ?? 0;
  }
  get contentHeight(): number {
    return this.#picture?.height ?? 0;
  }

  override addContentBounds(bounds: Bounds, matrix?: Matrix): void {
    const { contentWidth: width, contentHeight: height, anchor } = this;
    // An empty picture adds nothing, not even a point at the origin. With anchor 0.5, a picture of
    // 10 by 4 spans (-5, -2) to (5, 2).
    if (width && height)
      bounds.addFrame(-anchor.x * width, -anchor.y * height, (1 - anchor.x) * width, (1 - anchor.y) * height, matrix);
  }

  override containsPoint({ x, y }: PointLike): boolean {
    const left = -this.anchor.x * this.contentWidth;
    const top = -this.anchor.y * this.contentHeight;
    // The right and bottom edges don't belong to the node, so two sprites side by side don't both
    // claim the edge they share.
    return x >= left && x < left + this.contentWidth && y >= top && y < top + this.contentHeight;
  }

  override destroy(options?: unknown): void {
    this.#unsubscribe?.();
    this.#unsubscribe = null;
    super.destroy(options);
  }
}

/** Repeats its picture over an area of its own size. */
export class TilingSpriteNode extends SpriteNode {
  #width: number;
  #height: number;
  readonly tileScale = new Point(1, 1);

  constructor(picture: Picture | null, width: number, height: number) {
    // The parent's constructor already runs the picture setter, before #width and #height exist;
    // reading the size from there would throw.
    super(picture);
    this.#width = width;
    this.#height = height;
  }

  override get contentWidth(): number {
    return this.#width;
  }
  override get contentHeight(): number {
    return this.#height;
  }

  override get width(): number {
    return this.#width;
  }
  override set width(value: number) {
    this.#width = value;
    this.invalidate(Change.Content);
  }
  override get height(): number {
    return this.#height;
  }
  override set height(value: number) {
    this.#height = value;
    this.invalidate(Change.Content);
  }
}
