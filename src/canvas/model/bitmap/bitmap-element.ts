import { Bounds } from '@/geometry/bounds';
import { Matrix } from '@/geometry/matrix';
import { PathData } from '@/geometry/path-data';
import type { PointLike } from '@/geometry/point';
import { Rectangle } from '@/geometry/rectangle';
import type { Size } from '@/geometry/sizes';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import { DEFAULT_DISPLAY_CONFIG, DEFAULT_DISPLAY_STYLE } from '../../defaults';
import { DISPLAY_EVENT, type DISPLAY_VIEW_TYPE } from '../../enums';
import { SceneNode } from '../../scene';
import { ImageDataSource } from '../image-data-source';
import { deepCopy } from '../deep-copy';
import type { ElementRecord, OutlineOptions, StrokeDisplay } from '../element';
import type { ElementConfig, QGraphic } from '../graphic';
import { getImageSize } from '../images';
import { createDisplayByType } from '../kinds';
import {
  getTextureResourceScale,
  getVisualBounds,
  measureMaskedContent,
  renderMaskedImageData,
} from '../masked-picture';
import { applyMaskRecord, getMaskObject } from '../masks';
import { isDescendantOf } from '../node-tree';
import type { PathElement } from '../path-element';
import { RectElement } from '../shapes';
import { imageToSurface, pixelsToSurface } from '../surface';
import type { SvgDataOptions, SvgNode } from '../svg-hooks';
import { placeInFrame } from '../svg-import/image-frame';
import { AdjustedPicture } from './adjusted-picture';
import { CanvasPicture } from './canvas-picture';
import { createPicture, decodeAhead } from './decoding';
import { isLoaded, loadPicture } from './image-loading';
import { traceVisibleOutline } from './picture-tasks';

export type PictureSource = string | HTMLImageElement | HTMLCanvasElement;

const isWaiting = (source: PictureSource): source is string | HTMLImageElement =>
  typeof source === 'string' || (source instanceof HTMLImageElement && !isLoaded(source));

const sizeOf = (width: unknown, height: unknown): Size | undefined =>
  Number.isFinite(width) && Number.isFinite(height) ? { width: width as number, height: height as number } : undefined;

/** A record's own word on how many pixels its picture has. */
export function getOriginSizeFromJSON(record: ElementRecord = {}): Size | undefined {
  const { originWidth, originHeight, width, height, scale } = record;
  return sizeOf(originWidth, originHeight) ?? sizeOf(width! / scale?.x!, height! / scale?.y!);
}

/**
 * A picture on the canvas. One unit of its own coordinates is one pixel of the picture as it was loaded, also when the
 * device could only take a smaller copy. Adjustments always start from the loaded pixels. A mask cuts it out; the print
 * view lays a fill and a stroke along the outline of what can be seen.
 */
export class BitmapElement extends AdjustedPicture {
  isFill = true;
  /** Further channels of an imported TIFF. */
  extraChannels: unknown = undefined;
  config: ElementConfig = { ...DEFAULT_DISPLAY_CONFIG, originLayerData: {} };
  outlinePath: string | undefined = undefined;
  /** Settles when the picture that was given last has been loaded, or couldn't be. */
  ready: Promise<void> = Promise.resolve();

  /** A new picture that is still loading; until it has, the old one is shown and stored. */
  awaitedPicture: string | undefined = undefined;

  /** Counts loads: only the last one counts. */
  #load = 0;
  #maskedPixels: ImageData | null = null;
  #maskedBounds: Rectangle | null = null;
  #outlining: Promise<void> | undefined;
  /** The outline, along which fill and stroke lie, couldn't be found. */
  #isUntraced = false;
  /** Holds what is drawn over the picture: hover frame, fill and stroke. */
  readonly #decoration = new SceneNode();
  #hover: RectElement | null = null;
  #fill: QGraphic | null = null;
  #stroke: StrokeDisplay | null = null;

  constructor(source: PictureSource, record: ElementRecord = {}) {
    super();
    this.type = DISPLAY_TYPE.BITMAP;
    this.interactive = true;
    this.lockRatio = true;
    this.displayStyle = deepCopy(DEFAULT_DISPLAY_STYLE);
    if (this.displayStyle.stroke) this.displayStyle.stroke.visible = false;
    this.overlay = this.#decoration;
    this.format = record.format ?? '';
    // An image that is there already comes with what it was loaded from.
    this.originText = (typeof source === 'string' ? source : record.base64) || undefined;

    const size = getOriginSizeFromJSON(record);
    if (isWaiting(source)) {
      this.setPicture(null, size ?? { width: 0, height: 0 });
      // A record without its picture gets it later.
      if (source) this.ready = this.#loadFirst(source, size);
    } else this.setupTexture(source, size);
    super.parseJSON(record);
    this.#readBitmapFields(record);
    this.setImageAttrs(record);
    // At once, whether the picture is there or not: the record may be written again before it is.
    applyMaskRecord(this, record.mask);
    if (this.source) this.#finish();
  }

  async #loadFirst(source: string | HTMLImageElement, size: Size | undefined): Promise<void> {
    const load = ++this.#load;
    try {
      const image = await loadPicture(source);
      if (load !== this.#load || this.destroyed) return;
      this.setupTexture(image, size);
      this.#finish();
    } catch (error) {
      if (load === this.#load) console.error(error);
    }
  }

  /** A picture is there: shows it as the settings ask, through its mask. */
  #finish(): void {
    this.updateProcessEffect(['imageData', 'filter']);
    this.updateMaskedCache();
    this.shouldRedrawStroke = true;
  }

  override get viewType(): DISPLAY_VIEW_TYPE | undefined {
    return this.config.viewType;
  }

  get hoverColor(): number | undefined {
    return this.config.hoverColor;
  }

  protected override pictureChanged(): void {
    this.#maskedPixels = this.#maskedBounds = null;
    this.#removeHover();
    this.#renewOutline();
  }

  // ---- record

  override toJSON(container?: SceneNode | null, options: { texture?: boolean } = {}): ElementRecord {
    const record = super.toJSON(container, options);
    const { contentWidth, contentHeight } = this;
    return {
      base64: options.texture ? this.originBase64 : '',
      ...record,
      width: contentWidth * record.scale!.x,
      height: contentHeight * record.scale!.y,
      isFill: this.isFill,
      filterList: [...this.filterList],
      grayValue: [...this.grayValue],
      sharpness: this.sharpness,
      brightness: this.brightness,
      contrast: this.contrast,
      saturation: this.saturation,
      temperature: this.temperature,
      tone: this.tone,
      colorInverted: this.colorInverted,
      filterAttrsMap: deepCopy(this.filterAttrsMap),
      mask: this.exportMaskJSON(this, options),
      originWidth: contentWidth,
      originHeight: contentHeight,
      ...(this.extraChannels !== undefined && { extraChannels: deepCopy(this.extraChannels) }),
      modifyData: deepCopy(this.modifyData),
      currentUrl: this.currentUrl,
      dpi: this.dpi,
    };
  }

  override parseJSON(record: ElementRecord): void {
    // An empty text stands in records that were written without the picture.
    // The first picture was given up for another one before either had come: it has to be loaded again.
    const isGivenUp = !this.source && this.awaitedPicture !== undefined;
    const isNew = Boolean(record.base64) && (record.base64 !== this.originText || isGivenUp);
    const size: Size = { width: record.width ?? this.width, height: record.height ?? this.height };
    super.parseJSON(record);
    this.#readBitmapFields(record);
    this.setImageAttrs(record);
    if (isNew) {
      this.#setSize(size);
      this.ready = this.#replacePicture(record, size);
      return;
    }
    if (record.base64 && this.awaitedPicture) {
      // Back to the picture that is there: the other one must not come any more.
      this.#load++;
      this.awaitedPicture = undefined;
    }
    this.updateProcessEffect();
    if ('mask' in record) this.importMaskJSON(record.mask);
  }

  #readBitmapFields(record: ElementRecord): void {
    if (record.viewType !== undefined) this.config.viewType = record.viewType;
    if (record.hoverColor !== undefined) this.config.hoverColor = record.hoverColor;
    if (record.extraChannels !== undefined) this.extraChannels = deepCopy(record.extraChannels);
    if (record.isFill !== undefined) this.isFill = record.isFill;
    if (record.fill || record.viewType !== undefined) this.computeFillGraphics();
  }

  #setSize({ width, height }: Size): void {
    if (width) this.width = width;
    if (height) this.height = height;
  }

  /** The old picture stays until the new one is there; only the newest of several counts. */
  async #replacePicture(record: ElementRecord, size: Size): Promise<void> {
    const load = ++this.#load;
    this.awaitedPicture = record.base64;
    try {
      const image = await loadPicture(record.base64);
      if (this.parent) await decodeAhead(image);
      if (load !== this.#load || this.destroyed) return;
      this.awaitedPicture = undefined;
      this.originText = record.base64;
      const { contentWidth, contentHeight, scale } = this;
      this.setupTexture(image, getOriginSizeFromJSON(record));
      // As large as the old one: the user may have sized that meanwhile.
      if (contentWidth && contentHeight)
        scale.set((scale.x * contentWidth) / this.contentWidth, (scale.y * contentHeight) / this.contentHeight);
      else this.#setSize(size);
      if (getMaskObject(this) && !('mask' in record)) this.adjustMask({ width: contentWidth, height: contentHeight });
      applyMaskRecord(this, record.mask);
      this.#finish();
      await this.adjusting.untilDone();
      this.#renewOutline();
      this.emit(DISPLAY_EVENT.TEXTURE_UPDATED);
    } catch (error) {
      if (load !== this.#load) return;
      this.awaitedPicture = undefined;
      console.error(error);
    }
  }

  // ---- mask

  hasMask(): boolean {
    return getMaskObject(this) !== null;
  }

  get isMaskEmbed(): boolean {
    return isDescendantOf(this, getMaskObject(this));
  }

  get isMaskOverlap(): boolean {
    const bounds = this.getMaskedLocalBounds();
    return Boolean(bounds && bounds.width > 0 && bounds.height > 0);
  }

  importMaskJSON(record: ElementRecord | null | undefined): void {
    applyMaskRecord(this, record);
    this.updateMaskedCache();
  }

  exportMaskJSON(container: SceneNode = this, options?: Record<string, unknown>): ElementRecord | null {
    return getMaskObject(this)?.toJSON(container, options) ?? null;
  }

  /** Keeps the mask on its place of the picture when another one has more or fewer pixels. */
  adjustMask(previous: Size): void {
    const mask = getMaskObject(this);
    if (!mask || !previous.width || !previous.height) return;
    const factor = { x: this.contentWidth / previous.width, y: this.contentHeight / previous.height };
    mask.setFromMatrix(mask.localTransform.clone().scale(factor.x, factor.y));
    this.updateMaskedCache();
  }

  /** The mask has changed: what shows through it is found out anew when it is next asked for. */
  updateMaskedCache(): void {
    this.pictureChanged();
    this.graphicsUpdateId++;
  }

  calculateMaskedCache(): void {
    const source = this.getTextureImageSource();
    const size = source && getImageSize(source);
    if (!this.hasMask() || !size?.width || !size.height) return;
    this.#maskedPixels = renderMaskedImageData(this);
    this.#maskedBounds = measureMaskedContent(this, this.#maskedPixels);
  }

  getMaskedImageData(): ImageData | null {
    if (!this.#maskedPixels) this.calculateMaskedCache();
    return this.#maskedPixels;
  }

  getMaskedLocalBounds(): Rectangle | null {
    if (!this.#maskedBounds) this.calculateMaskedCache();
    return this.#maskedBounds;
  }

  /** What shows through the mask, cut to its box. */
  getMaskedImage(): HTMLCanvasElement | null {
    const pixels = this.getMaskedImageData();
    const bounds = this.getMaskedLocalBounds();
    if (!pixels || !bounds) return null;
    const { x, y } = getTextureResourceScale(this);
    return pixelsToSurface(pixels, {
      canvasSize: { width: bounds.width * x, height: bounds.height * y },
      offset: { x: -bounds.x * x, y: -bounds.y * y },
    });
  }

  // ---- bounds and hits

  getTransformerBounds(): { transform: Matrix; localBounds: Rectangle } {
    const transform = this.worldTransform;
    const mask = this.isMaskEmbed ? getMaskObject(this) : null;
    if (!mask) return { transform, localBounds: this.getLocalBounds() };
    if (this.isMaskOverlap) return { transform, localBounds: this.getMaskedLocalBounds()!.clone() };
    return { transform: mask.worldTransform, localBounds: mask.getLocalBounds() };
  }

  getRealBounds(bounds = new Bounds()): Bounds {
    bounds.addRectangle(getVisualBounds(this));
    return bounds;
  }

  getStrokeRealBounds(): Bounds {
    return this.strokeDisplay?.getStrokeRealBounds() ?? new Bounds();
  }

  /** Whether something can be seen at a point of the element's own coordinates. */
  hitTest(point: PointLike): boolean {
    const area = (this.hasMask() && this.getMaskedLocalBounds()) || this.getLocalBounds();
    if (!area.contains(point.x, point.y)) return false;
    const pixels = this.hasMask() ? this.getMaskedImageData() : this.getHitPixels();
    // Until it has loaded, a picture is hit anywhere: it can be moved already.
    if (!pixels) return true;
    const x = Math.min(pixels.width - 1, Math.round((point.x * pixels.width) / this.contentWidth));
    const y = Math.min(pixels.height - 1, Math.round((point.y * pixels.height) / this.contentHeight));
    return pixels.data[(y * pixels.width + x) * 4 + 3] !== 0;
  }

  override containsPoint(point: PointLike): boolean {
    return this.hitTest(point);
  }

  // ---- hover

  #removeHover(): void {
    this.#hover?.destroy();
    this.#hover = null;
  }

  highlightBound(_event?: unknown): void {
    this.#hover ??= this.#decoration.addChildAt(this.#newHoverFrame(), 0);
    this.#hover.visible = true;
    this.strokeDisplay?.highlightBound();
  }

  #newHoverFrame(): RectElement {
    const { localBounds, transform } = this.getTransformerBounds();
    const frame = new RectElement();
    frame.name = 'basicRect';
    frame.interactive = false;
    frame.parseJSON({ viewType: this.viewType, fill: { visible: false }, stroke: { visible: false } });
    frame.originWidth = localBounds.width;
    frame.originHeight = localBounds.height;
    frame.config.hoverColor = this.hoverColor;
    frame.isFill = false;
    frame.draw();
    const place = this.worldTransform.clone().invert().append(transform);
    frame.setFromMatrix(place.append(new Matrix().translate(localBounds.x, localBounds.y)));
    frame.highlightBound();
    return frame;
  }

  reset(): void {
    if (this.#hover) this.#hover.visible = false;
    this.strokeDisplay?.reset();
  }

  // ---- fill and stroke of the print view

  override get strokeDisplay(): StrokeDisplay | null {
    return this.#stroke?.destroyed ? null : (this.#stroke ?? null);
  }
  override set strokeDisplay(value: StrokeDisplay | null) {
    if (this.#stroke && this.#stroke !== value) this.#stroke.removeFromParent();
    this.#stroke = value;
    if (value) this.#decoration.addChild(value);
  }

  override canRenderStrokeDisplay(): boolean {
    return this.useStrokeDisplay && (this.isStrokeStyleVisible() || this.isFillStyleVisible());
  }

  override hasVisiblePaintArea(): boolean {
    return true;
  }

  override _renderStrokeDisplay(): void {
    const isShown = this.canRenderStrokeDisplay();
    if (this.#fill) this.#fill.visible = isShown && this.isFillStyleVisible();
    if (isShown && this.outlinePath === undefined) void this.prepareOutlinePath();
    else super._renderStrokeDisplay();
  }

  /** Computes the outline unless that is already being done. */
  prepareOutlinePath(): Promise<void> {
    return (this.#outlining ??= this.updateOutlinePath().finally(() => (this.#outlining = undefined)));
  }

  async updateOutlinePath(): Promise<void> {
    const source = this.hasMask() ? this.getMaskedImageData() : this.source;
    if (!source) return;
    const changed = this.graphicsUpdateId;
    this.#isUntraced = false;
    try {
      const resource = getTextureResourceScale(this);
      const { path, scale } = await traceVisibleOutline(source);
      if (this.destroyed) return;
      this.outlinePath = new PathData()
        .addString(path)
        .transform(new Matrix().scale(1 / (scale * resource.x), 1 / (scale * resource.y)))
        .toString();
    } catch (error) {
      console.error('The outline of the picture could not be traced:', error);
      this.outlinePath = '';
      this.#isUntraced = true;
    }
    this.shouldRedrawStroke = true;
    this.computeFillGraphics();
    if (changed !== this.graphicsUpdateId && this.canRenderStrokeDisplay()) return this.updateOutlinePath();
  }

  #renewOutline(): void {
    if (this.outlinePath !== undefined) void this.prepareOutlinePath();
  }

  getOutlinePathData(): PathData | undefined {
    return this.outlinePath ? new PathData().addString(this.outlinePath) : undefined;
  }

  override toPathData(options: OutlineOptions = {}): PathData {
    if (options.withMask) {
      const { x, y, width, height } = this.getTransformerBounds().localBounds;
      const path = new PathData();
      path.rect(x, y, width, height);
      return path;
    }
    return (options.useOutline && this.getOutlinePathData()) || super.toPathData(options);
  }

  computeFillGraphics(): void {
    this.#fill?.destroy();
    this.#fill = null;
    if (!this.isFillStyleVisible() || this.outlinePath === undefined) return;
    const shared = { viewType: this.viewType, fill: deepCopy(this.displayStyle?.fill), stroke: { visible: false } };
    const dPath = this.toPathData({ useOutline: true }).toString();
    const fill = createDisplayByType<PathElement>(DISPLAY_TYPE.PATH, { dPath, ...shared });
    if (!fill) return;
    fill.interactive = false;
    this.#fill = this.#decoration.addChildAt(fill, this.#hover ? 1 : 0);
  }

  override async whenReady(): Promise<void> {
    await this.ready;
    await this.adjusting.untilDone();
    // Fill and stroke lie along the outline, which is traced beside the page.
    const isTraced = this.outlinePath !== undefined && !this.#outlining && !this.#isUntraced;
    if (this.canRenderStrokeDisplay() && !isTraced) await this.prepareOutlinePath();
  }

  override get isAdjusted(): boolean {
    return super.isAdjusted && !(this.#isUntraced && this.canRenderStrokeDisplay());
  }

  override async asyncRenderComputeTask(): Promise<void> {
    await this.whenReady();
    this.computeFillGraphics();
  }

  transformUpdate(): void {}

  transformCommit(): void {
    this.shouldRedrawStroke = true;
  }

  // ---- SVG

  override getSVGData(options: SvgDataOptions = {}): SvgNode {
    const node = super.getSVGData(options);
    const bounds = this.hasMask() ? this.getMaskedLocalBounds() : null;
    const masked = bounds && this.getMaskedImage();
    const adjusted = masked ? null : this.getAdjustedPicture();
    // Whoever shows the document would load at once what the canvas refused, or is still looking at.
    const asItCame = this.source ? this.originBase64 : '';
    const { x, y, width, height } = masked
      ? bounds
      : { x: 0, y: 0, width: this.contentWidth, height: this.contentHeight };
    return {
      ...node,
      tag: 'image',
      attrs: {
        ...node.attrs,
        x,
        y,
        width,
        height,
        'xlink:href': new ImageDataSource(masked ?? (adjusted ? imageToSurface(adjusted) : asItCame)),
        'kvx:image': true,
      },
    };
  }

  override willExportAsSVGPath(): boolean {
    return this.isPrintView;
  }

  override exportAsSVGPath(options: SvgDataOptions): SvgNode {
    const image = this.getSVGData({ ...options, withFillStroke: false });
    image.attrs.fill = 'none';
    if (!this.isPrintView) return image;
    return { tag: 'g', attrs: {}, children: [image, super.exportAsSVGPath(options)] };
  }

  /** Takes place and size of an image in an imported drawing. One that covers its frame reaches beyond it. */
  embedImage(image: SVGImageElement): void {
    const { x, y, ...size } = placeInFrame(image, { width: this.contentWidth, height: this.contentHeight });
    this.position.set(x, y);
    this.#setSize(size);
  }

  /** A bare node with all pixels that the picture has, for exports that must not lose any. */
  cloneWithoutCompress(container?: SceneNode | null, { withMask = true } = {}): CanvasPicture {
    const source = this.getTextureImageSource();
    const size = source ? getImageSize(source) : { width: this.contentWidth, height: this.contentHeight };
    const copy = new CanvasPicture(createPicture(source, { width: this.contentWidth, height: this.contentHeight }));
    const frame = container ?? this.parent;
    copy.parseJSON(super.toJSON(frame));
    if (withMask) applyMaskRecord(copy, this.exportMaskJSON() ?? undefined);
    const own = size.width / size.height;
    const ratio = container === this ? own : this.width / this.height;
    copy.width = ratio > own ? size.height * ratio : size.width;
    copy.height = ratio < own ? size.width / ratio : size.height;
    return copy;
  }

  override destroy(options?: unknown): void {
    if (this.destroyed) return;
    this.#load++;
    super.destroy(options);
    this.#maskedPixels = null;
  }
}
