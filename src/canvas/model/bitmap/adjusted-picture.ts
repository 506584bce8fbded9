import type { Size } from '@/geometry/sizes';
import { Picture, SpriteNode } from '../../scene';
import { deepCopy, isPlainRecord, mergeDeep } from '../deep-copy';
import { ElementOf, type ElementRecord } from '../element';
import { getImageSize, imageToDataURL, limitImage } from '../images';
import { getTextureResourceScale } from '../masked-picture';
import { imageToSurface, pixelsToSurface } from '../surface';
import { Adjusting } from './adjusting';
import { createPicture, isHeavy, type LoadedPicture } from './decoding';
import { applySteps, type EffectStep } from './kernels';
import { findResult } from './latest-results';
import { SMALL_PICTURE } from './picture-tasks';
import {
  DEFAULT_PROCESS_ATTRIBUTES,
  FILTER_SYNC_CONFIG,
  getUpdateImageDataSetting,
  pickValidChangedProcessAttrs,
  type ProcessAttributes,
  resolveUpdateProcessTypes,
  splitEffects,
  type UpdateType,
} from './process-attributes';
import { readPixels, SmallCopy } from './small-copy';

type TriedEffects = Pick<ProcessAttributes, 'filterList' | 'filterAttrsMap'>;

function encode(source: LoadedPicture, format: string): string {
  return imageToDataURL(source instanceof ImageBitmap ? imageToSurface(source) : source, { format });
}

/**
 * A node that shows a picture as its settings ask. One unit of its coordinates is one pixel of the picture as it was
 * loaded, also when the device could only take a smaller copy. Adjustments always start from the loaded pixels.
 */
export class AdjustedPicture extends ElementOf(SpriteNode) implements ProcessAttributes {
  /** Which parameters can be set, and for which effects. */
  static readonly FILTER_SYNC_CONFIG = FILTER_SYNC_CONFIG;

  grayValue!: number[];
  sharpness!: number;
  brightness!: number;
  contrast!: number;
  saturation!: number;
  temperature!: number;
  tone!: number;
  colorInverted!: boolean;
  filterList!: string[];
  filterAttrsMap!: ProcessAttributes['filterAttrsMap'];
  /** The picture's address in the cloud storage. */
  currentUrl!: string;
  updateProcessTypes: UpdateType[] = [];
  /** Rises whenever the pixels, the mask or what is drawn of them change. */
  graphicsUpdateId = -1;

  /** Set by the editor's image tools. */
  modifyData: Record<string, unknown> = {};

  /** As loaded, before any adjustment. */
  protected source: LoadedPicture | null = null;
  #originPixels: ImageData | null = null;
  #smallCopy: SmallCopy | null = null;
  /** What `source` was loaded from. */
  protected originText: string | undefined;
  protected format = '';
  #effects: EffectStep[] = [];
  #tried: TriedEffects | undefined;
  protected readonly adjusting = new Adjusting({
    getSource: () => this.source,
    getAddress: () => this.originText,
    getCopy: () => this.getHitPixels(),
    isOnCanvas: () => this.parent !== null,
    show: result => this.#show(result),
  });

  constructor() {
    super(new Picture(null, 0, 0));
    Object.assign(this, deepCopy(DEFAULT_PROCESS_ATTRIBUTES));
  }

  /** Called when other pixels are shown, or the same ones in another size. */
  protected pictureChanged(): void {}

  // ---- the picture

  /** The picture as given, or encoded when it came as pixels. */
  get originBase64(): string {
    return (this.originText ??= this.source ? encode(this.source, this.format) : '');
  }

  get originTextureData(): ImageData | null {
    return (this.#originPixels ??= this.source && readPixels(this.source));
  }

  /** Takes a picture that is ready; too large a one is kept smaller. */
  setupTexture(source: LoadedPicture, size: Size = getImageSize(source)): void {
    this.source = limitImage(source);
    this.#originPixels = this.#smallCopy = null;
    this.setPicture(this.source, size);
    this.graphicsUpdateId++;
  }

  protected setPicture(resource: CanvasImageSource | null, { width, height }: Size): void {
    const previous = this.picture;
    this.picture = createPicture(resource, { width, height });
    previous?.destroy();
    this.pictureChanged();
  }

  /** The size in pixels that the picture stands for. */
  updateTextureOriginSize(size: Size | undefined): void {
    const { picture } = this;
    if (size && picture && (size.width !== picture.width || size.height !== picture.height))
      this.setPicture(picture.resource as CanvasImageSource | null, size);
  }

  /** Reads the loaded pixels anew. */
  updateOriginTexture(): void {
    if (!this.source) return;
    this.#originPixels = this.#smallCopy = null;
    this.graphicsUpdateId++;
    this.pictureChanged();
  }

  updateOriginBase64(canvas: HTMLCanvasElement): void {
    this.originText = canvas.toDataURL('image/png');
  }

  /** Makes what is shown now the picture itself. */
  updateOriginDatasource(): void {
    const shown = this.getTextureImageSource();
    if (!shown) return;
    this.source = shown;
    this.originText = undefined;
    this.format = 'png';
    this.updateOriginTexture();
  }

  getTextureImageSource(): LoadedPicture | null {
    return (this.picture?.resource as LoadedPicture | null) ?? null;
  }

  /** What is seen instead of the picture as it was given, if that was adjusted. */
  protected getAdjustedPicture(): LoadedPicture | null {
    const shown = this.getTextureImageSource();
    return shown === this.source ? null : shown;
  }

  get isResourceScaled(): boolean {
    const { x, y } = getTextureResourceScale(this);
    return x !== 1 || y !== 1;
  }

  /** Pixels per inch as placed. */
  get dpi(): { dpiX: number; dpiY: number } {
    return { dpiX: 25.4 / Math.abs(this.scale.x), dpiY: 25.4 / Math.abs(this.scale.y) };
  }

  /** Pixels whose opacity tells where something can be seen; nothing until they are known. */
  protected getHitPixels(): ImageData | null {
    const { source } = this;
    if (!source) return null;
    const { width, height } = getImageSize(source);
    if (width * height <= SMALL_PICTURE) return this.originTextureData;
    if (!this.#smallCopy || this.#smallCopy.hasFailed) this.#smallCopy = new SmallCopy(source);
    return this.#smallCopy.pixels;
  }

  // ---- adjustments and effects

  /** Takes over what a record changes, and notes what has to be done for it. */
  setImageAttrs(record: ElementRecord, forceAll = false): void {
    const changed = pickValidChangedProcessAttrs(record, this);
    const types: UpdateType[] = forceAll ? ['imageData', 'filter'] : resolveUpdateProcessTypes(changed, this);
    this.updateProcessTypes = [...new Set([...this.updateProcessTypes, ...types])];
    for (const [name, value] of Object.entries(changed)) {
      const current = (this as Record<string, any>)[name];
      if (isPlainRecord(value) && isPlainRecord(current)) mergeDeep(current, value);
      else (this as Record<string, any>)[name] = value;
    }
    if (isPlainRecord(record.modifyData)) this.modifyData = deepCopy(record.modifyData);
    if (Object.keys(changed).length) this.graphicsUpdateId++;
  }

  updateProcessEffect(types: UpdateType[] = this.updateProcessTypes): void {
    if (!this.source) return;
    const attributes: ProcessAttributes = { ...this, ...this.#tried };
    if (types.includes('filter')) this.updateFilterList(splitEffects(attributes)[1]);
    if (types.length) this.updateImageTexture(getUpdateImageDataSetting(attributes));
    this.updateProcessTypes = [];
  }

  /** Shows other effects than its own until it's called without any. No record knows of them, nor do undo and files. */
  tryEffects(effects?: TriedEffects): void {
    this.#tried = effects;
    this.updateProcessEffect(['imageData', 'filter']);
  }

  /** The effects that lie over the finished picture. */
  updateFilterList(effects: EffectStep[]): void {
    this.#effects = [];
    for (const { type, params } of effects)
      if (type === 'dot') this.dot();
      else if (type === 'emboss') this.emboss(params as { strength?: number });
  }

  dot(): void {
    this.#effects.push({ type: 'dot', params: { scale: 1, angle: 0 } });
  }

  emboss({ strength = 5 }: { strength?: number } = {}): void {
    this.#effects.push({ type: 'emboss', params: { strength } });
  }

  hasShaderFilter(): boolean {
    return this.#effects.length > 0;
  }

  /** Shows the loaded pixels after the given steps. Large pictures follow a little later, after a smaller copy. */
  updateImageTexture(steps: EffectStep[]): void {
    const all = [...steps, ...this.#effects];
    const source = this.source!;
    const { width, height } = getImageSize(source);
    this.adjusting.cancel();
    // The graphics card may have lost a large one: it is readied first, as when it came.
    if (!all.length && !(this.parent && isHeavy(source))) return this.#show(source);
    if (all.length && width * height <= SMALL_PICTURE) {
      const { data } = applySteps(this.originTextureData!, all);
      return this.#show(pixelsToSurface(new ImageData(data as Uint8ClampedArray<ArrayBuffer>, width, height)));
    }
    const known = findResult(this.originText, all);
    if (known) this.#show(known);
    else this.adjusting.begin(all);
  }

  override get isAdjusted(): boolean {
    return !this.adjusting.hasFailed;
  }

  #show(source: LoadedPicture): void {
    const { picture } = this;
    this.graphicsUpdateId++;
    if (picture && picture.resource !== source) this.setPicture(source, picture);
  }

  override destroy(options?: unknown): void {
    if (this.destroyed) return;
    this.adjusting.cancel();
    const { picture } = this;
    super.destroy(options);
    picture?.destroy();
    this.source = this.#originPixels = this.#smallCopy = null;
  }
}
