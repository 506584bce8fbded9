/*
 * Extends a camera with the layers of a canvas: background, elements and a marker for picking a
 * place. Fitting turns the screen space left by margins and offsets into a scale; alignment then
 * turns the scaled content size into a position, so the scale must be set first. The view bounds
 * invert the same scale and position to tell which part of the world shows. Queries walk the
 * element layer or a temporary one and supply the candidates for hit tests, bulk updates and
 * clearing.
 */
import type { PointLike } from '@/geometry/point';
import { Rectangle, type RectangleLike } from '@/geometry/rectangle';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import type { ElementRecord, InteractiveElementOptions, SceneElement, Sides, ViewportOptions } from '../../contracts';
import { DEFAULT_VIEWPORT_CONFIG, DEFAULT_WORLD_PADDING } from '../../defaults';
import { ViewportAlignOption } from '../../enums';
import { getDisplaysInRect, hitTestDisplaysAtPoint } from '../../model/hit-test';
import { CrowdNode, SceneNode } from '../../scene';
import { calculateGroupOrientedBounds } from '../transformer/measure';
import { Camera } from './camera';
import { CapturePointMarker, type MarkerOptions } from './capture-point-marker';
import {
  ViewportBackground,
  type BackgroundOptions,
  type ImageSource,
  type LocalImageOptions,
} from './viewport-background';

type HorizontalAlign = 'left' | 'center' | 'right';
type VerticalAlign = 'top' | 'center' | 'bottom';

/** How near, in screen pixels, a click must come to an element. */
const TOUCH_TOLERANCE = 6;

/**
 * A missing value leaves the present setting as it is; gridVisible has an effect only together
 * with gridInstance.
 */
export interface ViewportSettings {
  gridVisible?: boolean;
  gridInstance?: SceneNode | null;
  backdropVisible?: boolean;
  interactive?: boolean;
  focusOffsetRatio?: number;
  isRezieAlign?: boolean;
  offsetX?: number;
  offsetY?: number;
  offsetRight?: number;
  offsetBottom?: number;
}

/** The camera and the layers of one canvas. World units are millimetres of the work area. */
export class CanvasViewport extends Camera {
  fitOffsetRatio: number;
  focusOffsetRatio: number;
  alignOption: string;
  offsetX: number;
  offsetY: number;
  offsetRight: number;
  offsetBottom: number;
  isRezieAlign: boolean;
  tempLayer: SceneNode | null = null;
  readonly bgLayer: ViewportBackground;
  readonly displayLayer = new CrowdNode();
  readonly layerContainer = new SceneNode();
  readonly #marker = new CapturePointMarker(this);
  #worldPadding: Sides = { ...DEFAULT_WORLD_PADDING };

  constructor(given: ViewportOptions) {
    const options = { ...DEFAULT_VIEWPORT_CONFIG, ...given };
    super(options);
    this.fitOffsetRatio = options.fitOffsetRatio;
    this.focusOffsetRatio = options.focusOffsetRatio;
    this.alignOption = options.align ?? ViewportAlignOption.CENTER;
    this.offsetX = options.offsetX;
    this.offsetY = options.offsetY;
    this.offsetRight = options.offsetRight ?? 0;
    this.offsetBottom = options.offsetBottom ?? 0;
    this.isRezieAlign = options.isRezieAlign ?? true;
    this.sortableChildren = true;
    this.bgLayer = this.addChild(new ViewportBackground(this, options));
    this.align();
    this.layerContainer.name = 'layerContainer';
    this.displayLayer.name = 'displayLayer';
    this.displayLayer.sortableChildren = true;
    this.layerContainer.addChild(this.displayLayer);
    this.addChild(this.layerContainer, this.#marker);
    this.setWorldPadding(options.worldPadding);
  }

  // ---- sizes

  get worldPadding(): Sides {
    return { ...this.#worldPadding };
  }
  /**
   * Replaces the whole padding: a side that is missing or not finite becomes 0 instead of keeping
   * its former value. Given { left: 5 }, a padding of 10 all round becomes 5 on the left and 0
   * elsewhere.
   */
  setWorldPadding(padding: Partial<Sides> = {}): void {
    for (const side of Object.keys(DEFAULT_WORLD_PADDING) as (keyof Sides)[])
      this.#worldPadding[side] = Number.isFinite(padding?.[side]) ? padding[side]! : 0;
  }
  get worldContentWidth(): number {
    return this.worldWidth - this.#worldPadding.left - this.#worldPadding.right;
  }
  get worldContentHeight(): number {
    return this.worldHeight - this.#worldPadding.top - this.#worldPadding.bottom;
  }
  get alignmentOffset() {
    const { offsetX, offsetY, offsetRight, offsetBottom } = this;
    return { offsetX, offsetY, offsetRight, offsetBottom };
  }

  /**
   * Offsets and ratios are stored without refitting; they take effect at the next fit, alignment
   * or view query.
   */
  updateViewportConfig(config: ViewportSettings): void {
    const { gridInstance, backdropVisible, interactive, focusOffsetRatio, isRezieAlign } = config;
    if (gridInstance) gridInstance.visible = config.gridVisible ?? gridInstance.visible;
    this.bgLayer.backdrop.visible = backdropVisible ?? this.bgLayer.backdrop.visible;
    this.interactive = interactive ?? this.interactive;
    this.focusOffsetRatio = focusOffsetRatio ?? this.focusOffsetRatio;
    this.isRezieAlign = isRezieAlign ?? this.isRezieAlign;
    for (const side of ['offsetX', 'offsetY', 'offsetRight', 'offsetBottom'] as const)
      if (typeof config[side] === 'number') this[side] = config[side];
  }

  /**
   * The new sizes must be in place before align, which computes from them. With isRezieAlign off,
   * align is skipped and its argument goes unused.
   */
  resize(screenWidth: number, screenHeight: number, worldWidth: number, worldHeight: number, align?: string): void {
    this.resizeScreen(screenWidth, screenHeight, worldWidth, worldHeight);
    if (this.isRezieAlign) this.align(align);
    this.bgLayer.resize();
  }

  /** The part of the world that rulers and panels leave visible. */
  getViewBounds() {
    // The offsets are screen pixels, so they are combined with the position before the division by
    // the scale. With offsetX 20, position.x -180 and scale 2, leftBound is (20 + 180) / 2 = 100;
    // a 1000 px screen without a right offset leaves 980 px, so rightBound is 100 + 490 = 590.
    const { scale, position, offsetX, offsetY } = this;
    const effectiveWidth = this.screenWidth - offsetX - this.offsetRight;
    const effectiveHeight = this.screenHeight - offsetY - this.offsetBottom;
    const leftBound = (offsetX - position.x) / scale.x;
    const topBound = (offsetY - position.y) / scale.y;
    return {
      effectiveWidth,
      effectiveHeight,
      leftBound,
      topBound,
      rightBound: leftBound + effectiveWidth / scale.x,
      bottomBound: topBound + effectiveHeight / scale.y,
    };
  }

  getViewCenter(): PointLike {
    const { leftBound, rightBound, topBound, bottomBound } = this.getViewBounds();
    return { x: (leftBound + rightBound) / 2, y: (topBound + bottomBound) / 2 };
  }

  isPointInView({ x, y }: PointLike): boolean {
    const { leftBound, rightBound, topBound, bottomBound } = this.getViewBounds();
    return x >= leftBound && x <= rightBound && y >= topBound && y <= bottomBound;
  }

  /**
   * Without inWorld the result is a clone of the measured inner bounds, so changing it does not
   * touch the measurement. With it, two opposite corners go through toLocal, which gives a true
   * box as long as the viewport is not rotated.
   */
  getGroupBounds(elements: SceneElement[], inWorld = false): Rectangle {
    const { innerBounds, topLeft, bottomRight } = calculateGroupOrientedBounds(elements, 0);
    if (!inWorld) return innerBounds.clone();
    const min = this.toLocal(topLeft);
    const max = this.toLocal(bottomRight);
    return new Rectangle(min.x, min.y, max.x - min.x, max.y - min.y);
  }

  // ---- fit and align

  fit(keepCenter = false, width = this.worldWidth, height = this.worldHeight, ratio = this.fitOffsetRatio): this {
    // Read before the scale changes, so that moveCenter can bring the same point back afterwards.
    const { center } = this;
    // Here the ratio is taken once off the whole screen, while fitWidth and fitHeight take it on
    // both sides. A 1000 px screen with ratio 0.1 and no offsets leaves 900 px, so a world 500
    // wide allows a scale of 1.8.
    const free = {
      x: this.screenWidth - (this.screenWidth * ratio + this.offsetX + this.offsetRight),
      y: this.screenHeight - (this.screenHeight * ratio + this.offsetY + this.offsetBottom),
    };
    // The smaller scale lets the content fit both ways; clampZoom has the last word, so the result
    // may differ from the exact fit.
    this.scale.set(this.clampZoom(Math.min(free.x / width, free.y / height)));
    if (keepCenter) this.moveCenter(center);
    return this;
  }

  /**
   * The ratio is a margin on each side: 1000 px at 0.1 without offsets leaves 800, so a world 400
   * wide asks for scale 2. With scaleY false the vertical scale stays as it was, and noClamp takes
   * the wanted scale unchanged.
   */
  fitWidth(width = this.worldWidth, keepCenter = false, scaleY = true, noClamp = false): this {
    const margin = this.screenWidth * this.fitOffsetRatio * 2 + this.offsetX + this.offsetRight;
    return this.#fitOneWay('x', (this.screenWidth - margin) / width, keepCenter, scaleY, noClamp);
  }

  fitHeight(height = this.worldHeight, keepCenter = false, scaleX = true, noClamp = false): this {
    const margin = this.screenHeight * this.fitOffsetRatio * 2 + this.offsetY + this.offsetBottom;
    return this.#fitOneWay('y', (this.screenHeight - margin) / height, keepCenter, scaleX, noClamp);
  }

  #fitOneWay(axis: 'x' | 'y', wanted: number, keepCenter: boolean, both: boolean, noClamp: boolean): this {
    const { center } = this;
    const scale = noClamp ? wanted : this.clampZoom(wanted);
    if (both) this.scale.set(scale);
    else this.scale[axis] = scale;
    if (keepCenter) this.moveCenter(center);
    return this;
  }

  /** Where content of a size on the screen lands. */
  alignment(
    horizontal: HorizontalAlign,
    vertical: VerticalAlign,
    width: number,
    height: number,
    ratio = this.fitOffsetRatio,
  ): PointLike {
    const { screenWidth, screenHeight, offsetX, offsetY, offsetRight, offsetBottom } = this;
    const place = (align: string, size: number, screen: number, before: number, after: number) => {
      if (align === 'left' || align === 'top') return screen * ratio + before;
      // Centres in the space between the offsets and ignores the ratio: content of 400 on a 1000
      // px screen with 50 before and 0 after lands at (1000 - 400 - 50) / 2 + 50 = 325.
      if (align === 'center') return (screen - size - before - after) / 2 + before;
      // Reached by 'right' and 'bottom': the same content with ratio 0.1 lands at 1000 - 0 - 100 -
      // 400 = 500.
      return screen - after - screen * ratio - size;
    };
    return {
      x: place(horizontal, width, screenWidth, offsetX, offsetRight),
      y: place(vertical, height, screenHeight, offsetY, offsetBottom),
    };
  }

  alignmentViewport(horizontal: HorizontalAlign, vertical: VerticalAlign): void {
    const { worldWidth, worldHeight, scale } = this;
    this.position.copyFrom(this.alignment(horizontal, vertical, worldWidth * scale.x, worldHeight * scale.y));
  }

  /**
   * An option given here serves this call and is not stored. Values other than the three tested
   * ones centre the world.
   */
  align(option: string = this.alignOption): this {
    if (option === ViewportAlignOption.TOP_LEFT) {
      this.fit(true);
      this.position.set(this.offsetX, this.offsetY);
    } else if (option === ViewportAlignOption.WIDTH) this.fitWidth().alignmentViewport('center', 'top');
    else if (option === ViewportAlignOption.HEIGHT) this.fitHeight().alignmentViewport('left', 'center');
    else this.fit(true).alignmentViewport('center', 'center');
    this.changed('zoomed', 'align');
    return this;
  }

  focusDisplay(elements: SceneElement[]): void {
    if (!elements.length) return;
    const { x, y, width, height } = this.getGroupBounds(elements, true);
    this.fit(false, width, height, this.focusOffsetRatio);
    const { scale } = this;
    const target = this.alignment('center', 'center', width * scale.x, height * scale.y, this.focusOffsetRatio);
    // The position is that of the world's origin, so the scaled distance of the elements from it
    // is taken off: target 300, x 100 and scale 4 give 300 - 400 = -100.
    this.position.set(target.x - x * scale.x, target.y - y * scale.y);
    this.changed('zoomed', 'focus');
  }

  updatePosition(x: number, y: number): void {
    this.position.set(x, y);
    this.changed('moved', 'position');
  }

  toZoomMode(): void {}

  updateCursor(cursor: string): void {
    this.cursor = cursor;
  }

  // ---- background

  get bgContainer(): SceneNode {
    return this.bgLayer.container;
  }
  get backgroundSprite(): SceneNode | null {
    return this.bgLayer.sprite;
  }
  set backgroundImage(image: ImageSource | null | undefined) {
    this.bgLayer.setImage(image);
  }
  get backgroundImageData(): ImageData | null {
    return this.bgLayer.imageData;
  }
  destroyBackgroundImage(): void {
    this.bgLayer.destroyImage();
  }
  updateBackgroundImage(options?: BackgroundOptions, image?: ImageSource | null): void {
    this.bgLayer.update(options, image);
  }
  fitBGToCenter(): void {
    this.bgLayer.center();
  }
  setLocalBackgroundImage(image: ImageSource | null | undefined, options?: LocalImageOptions): void {
    this.bgLayer.setLocalImage(image, options);
  }
  updateLocalBackgroundImage(options: LocalImageOptions): void {
    this.bgLayer.updateLocalImage(options);
  }
  setLocalBackdropVisible(visible: boolean): void {
    this.bgLayer.localVisible = visible;
  }

  // ---- layers

  addToLayer<T extends SceneNode>(element: T): T {
    return this.displayLayer.addChild(element);
  }

  /**
   * Without a tempLayer, a node meant for it is added nowhere; a missing or unknown name puts the
   * node directly into the viewport.
   */
  addToContainer(node: SceneNode, name?: string): void {
    if (name === 'bgLayer') this.bgLayer.addChild(node);
    else if (name === 'displayLayer') this.displayLayer.addChild(node);
    else if (name !== 'tempLayer') this.addChild(node);
    else this.tempLayer?.addChild(node);
  }

  getContainer(scope?: string): SceneNode {
    return scope === 'tempLayer' && this.tempLayer ? this.tempLayer : this.displayLayer;
  }

  get displayLayerVisible(): boolean {
    return this.displayLayer.visible;
  }
  set displayLayerVisible(visible: boolean) {
    this.displayLayer.visible = visible;
  }

  /**
   * The query does not look inside an element that it returns, so no element in the list is
   * destroyed along with another one before its turn.
   */
  clearLayer(): void {
    for (const element of this.getInteractiveElements()) this.removeElement(element);
  }

  /** Destroys an element and the groups that it leaves empty. */
  removeElement(element: SceneElement): void {
    // These nodes survive even when empty: the upward walk stops at the first of them.
    const layers: (SceneNode | null)[] = [this.displayLayer, this.tempLayer, this];
    // Taken first, since destroying the element may detach it. An element alone in a group that is
    // itself alone in a group takes both groups with it.
    let { parent } = element;
    element.destroy({ children: true });
    while (parent && !layers.includes(parent) && !parent.children.length) {
      const emptied: SceneNode = parent;
      parent = emptied.parent;
      emptied.destroy();
    }
  }

  updateInteractivedDisplay(attributes: ElementRecord): void {
    for (const element of this.getInteractiveElements()) element.parseJSON(attributes);
  }

  // ---- queries

  getInteractiveElements(options: InteractiveElementOptions = {}): SceneElement[] {
    const { scope, ids, excludeIds, near } = options;
    // A ready list is handed back as the same array, with none of the other options applied.
    if (Array.isArray(scope)) return scope;
    if (scope === 'tempLayer' && !this.tempLayer) return [];
    const container = this.getContainer(scope);
    if (!container.visible) return [];
    // An empty ids list matches nothing, whereas an absent one sets no condition.
    const wanted = ids && new Set(ids);
    const unwanted = excludeIds && new Set(excludeIds);
    const passes = (element: SceneElement) =>
      element.interactive &&
      (!wanted || wanted.has(element.id)) &&
      !unwanted?.has(element.id) &&
      !(options.excludeHidden && !element.visible) &&
      !(options.excludeLock && !element.enableTransform) &&
      !(options.excludeOutSide && this.isOutSide(element, options.outSideRange, options.outSideTolerance)) &&
      !(options.excludeNoVisiblePainted && !element.hasVisiblePaintArea());
    const found: SceneElement[] = [];
    // An element that passes is returned whole, without its children. One that fails, for whatever
    // reason, is searched further, so a group left out by excludeIds can still yield its children;
    // texts and bitmaps are not entered.
    const walk = (nodes: readonly SceneNode[]) => {
      for (const child of nodes as SceneElement[]) {
        if (passes(child)) found.push(child);
        else if (child.type !== DISPLAY_TYPE.TEXT && child.type !== DISPLAY_TYPE.BITMAP) walk(child.children);
      }
    };
    // The near search narrows the top-level nodes of the display layer; in another container near
    // is ignored. Dividing by the zoom keeps the tolerance constant on the screen: 6 pixels are 3
    // world units at a zoom of 2.
    const isIndexed = near && container === this.displayLayer;
    walk(isIndexed ? this.displayLayer.childrenAround(near, TOUCH_TOLERANCE / this.scaled) : container.children);
    return found;
  }

  /**
   * True when the element lies wholly beyond a side of the area, which is the work area by
   * default. One that overlaps a little, or misses by no more than the tolerance, still counts as
   * inside: a right edge at -0.0005 does with 0.001.
   */
  isOutSide(element: SceneElement, range?: RectangleLike, tolerance = 0.001): boolean {
    const area = range ?? { x: 0, y: 0, width: this.worldWidth, height: this.worldHeight };
    const { left, right, top, bottom } = this.getGroupBounds([element], true);
    return (
      right < area.x - tolerance ||
      bottom < area.y - tolerance ||
      left > area.x + area.width + tolerance ||
      top > area.y + area.height + tolerance
    );
  }

  getPointClickElements(
    point: PointLike,
    candidates: SceneElement[] = this.getInteractiveElements({ excludeHidden: true }),
  ): SceneElement[] {
    return hitTestDisplaysAtPoint(point, candidates, this, { scale: this.scale.x, touchTor: TOUCH_TOLERANCE });
  }

  getRegionalElements(
    start: PointLike,
    end: PointLike,
    candidates: SceneElement[] = this.getInteractiveElements(),
  ): SceneElement[] {
    return getDisplaysInRect(start, end, candidates, this);
  }

  /** Shows the marker and only the region it may reach; the answer restores what was, and picks the place if asked to. */
  setupAssistantEle(options: MarkerOptions): (confirm?: boolean) => void {
    const { mask, confirm, clearFn } = this.#marker.setup(this.worldWidth, this.worldHeight, options);
    const covered = [this.getChildByName('AXIS_MASK'), options.gridInstance, this.bgLayer].filter(node => !!node);
    // Kept by index, so that each node gets its own earlier mask back.
    const masks = covered.map(node => node.mask);
    for (const node of covered) node.mask = mask;
    // The masks go back first because clearFn destroys the shared one, and the place is reported
    // before the box is taken away.
    return (confirmed = false) => {
      covered.forEach((node, i) => (node.mask = masks[i]));
      if (confirmed) confirm();
      clearFn();
    };
  }
}
