/*
 * Draws elements of the canvas into bitmaps and reports their size in millimetres and in pixels.
 * The shot by ids or query takes the most options: it waits for its elements, sorts and measures
 * them, settles a scale within the largest side allowed, and then draws through pictureOf or the
 * SVG export. The other methods choose elements and bounds and pass them to getDisplaysShot,
 * except that the layer shot without a type filter calls pictureOf itself. getDisplayRenderData
 * reads the pixels of a shot of one element.
 */
import type { RectangleLike } from '@/geometry/rectangle';
import { integerFitScale } from '@/geometry/sizes';
import type { SceneElement } from '../contracts';
import { DEFAULT_SHOT_SCALE } from '../defaults';
import { filterByType, type TypeFilter, untilReady } from '../model/element-utilities';
import type { ElementQuery } from '../q-canvas/display-layer';
import type { QCanvas } from '../q-canvas/q-canvas';
import { SceneNode } from '../scene';
import { fitResolution, largestSide, pictureOf, type PictureOptions } from './element-picture';
import { generateSvg } from './svg';

export interface ShotOptions {
  displayIds?: string[];
  /**
   * Takes the place of displayIds when both are given.
   */
  query?: ElementQuery;
  /** Pixels that the shot should fill. */
  targetSize?: { width: number; height: number };
  /** In which order they are drawn. */
  sortBy?: 'zOrder' | 'x' | 'y';
  sortOrder?: 'asc' | 'desc';
  /** Pixels around the elements. */
  padding?: number;
  forceFill?: boolean;
  /** May hold "x" and "y". */
  flipEach?: string;
  withStroke?: boolean;
  /** Pixels a millimetre. */
  scaleNum?: number;
  tintColor?: string;
  /** It may have as many pixels as a photograph. */
  isLarge?: boolean;
  /** Shapes thinner than a pixel show all the same. */
  ensureOnePxWidth?: boolean;
  /** Of bitmaps only the fill and line that the print view lays over them. */
  onlyPaint?: boolean;
  /** Drawn by the canvas ("pixi"), or through its SVG ("svg", "svg-canvas", "svg-canvas-new"). */
  mode?: string;
  /**
   * Further options pass the type check but are not read here, so a misspelt name goes unnoticed.
   */
  [option: string]: unknown;
}

/** Size and place in millimetres, `oWidth` and `oHeight` in pixels. */
export interface Shot extends RectangleLike {
  canvas: HTMLCanvasElement;
  oWidth: number;
  oHeight: number;
  scaleNum: number;
}

const SVG_MODES: Record<string, string | undefined> = {
  svg: 'canvas',
  'svg-canvas': 'canvas',
  'svg-canvas-new': 'canvas-new',
};

/**
 * An element that has both a fill and a stroke matches neither of the first two rules and keeps
 * its colours, unless it is marked with path-stroke.
 */
const tintRules = (color: string) => [
  `[stroke="none"]:not([fill="none"]) { fill: ${color} }`,
  `[fill="none"]:not([stroke="none"]) { stroke: ${color} }`,
  `[path-stroke="true"] { fill: ${color}; stroke: ${color} }`,
];

/**
 * Sorts in place, so it needs a list of its own. Elements with equal keys keep their order, and a
 * sortOrder other than "asc" counts as descending.
 */
function sortForShot(elements: SceneElement[], { sortBy = 'zOrder', sortOrder = 'asc' }: ShotOptions): void {
  const direction = sortOrder === 'asc' ? 1 : -1;
  elements.sort((one, other) => (one[sortBy] - other[sortBy]) * direction);
}

function toPictureOptions(
  { tintColor, forceFill, flipEach, ensureOnePxWidth, isLarge, onlyPaint }: ShotOptions,
  { x, y, width, height }: RectangleLike,
  resolution: number,
  padding: number,
): PictureOptions {
  // Padding is in pixels but the region in millimetres: 0.5 pixels at 10 pixels a millimetre are
  // 0.05 mm on each side.
  const margin = padding / resolution;
  return {
    region: { x: x - margin, y: y - margin, width: width + 2 * margin, height: height + 2 * margin },
    resolution,
    attributes: { ...(tintColor && { layerColor: tintColor }), ...(forceFill && { isFill: true, enableFill: true }) },
    flipX: flipEach?.includes('x'),
    flipY: flipEach?.includes('y'),
    ensureOnePxWidth,
    isLarge,
    onlyPaint,
  };
}

/** Pictures of elements. */
export class CanvasShotsMixin {
  /**
   * Gives null when no element is left to draw. The returned place and size are those of the
   * bounds without padding, while the canvas from pictureOf has the padding in it, so oWidth can
   * exceed width times scaleNum.
   */
  async getSpecifiedDisplaysShotById(this: QCanvas, options: ShotOptions = {}): Promise<Shot | null> {
    const { displayIds = [], query, targetSize, padding = 0.5 } = options;
    const asked = this.getViewportDisplayObjects(query ?? displayIds);
    // What they cover is known only then.
    await untilReady(asked);
    // Elements can be destroyed during the wait. The filter also makes a new array, which
    // sortForShot may reorder.
    const elements = asked.filter(({ destroyed }) => !destroyed);
    if (!elements.length) return null;
    sortForShot(elements, options);
    const bounds = options.withStroke ? this.getStrokeBoundsOf(elements) : this.getDisplaysBounds(elements);
    const wanted = targetSize ? integerFitScale(bounds, targetSize) : (options.scaleNum ?? DEFAULT_SHOT_SCALE);
    // A targetSize outranks scaleNum, and the limit outranks both: 1000 mm at 10 pixels a
    // millimetre would need 10000 pixels, so a largest side of 4096 lowers the scale to 4.096.
    const scaleNum = fitResolution(bounds, wanted, largestSide(this, options.isLarge));
    // A missing or unlisted mode, "pixi" among them, finds no entry and is drawn by the canvas.
    // The SVG way is given only scale, padding and tint; flipping, forced fill and the one-pixel
    // line belong to the other way.
    const output = SVG_MODES[options.mode ?? ''];
    const canvas = output
      ? await this.drawShotAsSvg(elements, output, scaleNum, padding, options.tintColor)
      : await pictureOf(this, elements, toPictureOptions(options, bounds, scaleNum, padding));
    const { x, y, width, height } = bounds;
    return { canvas, x, y, width, height, oWidth: canvas.width, oHeight: canvas.height, scaleNum };
  }

  async drawShotAsSvg(
    this: QCanvas,
    objs: SceneElement[],
    outputType: string,
    scale: number,
    padding: number,
    tint?: string,
  ): Promise<HTMLCanvasElement> {
    // The cast relies on an outputType that yields a canvas, as the values of SVG_MODES do.
    const { data } = (await generateSvg(this, {
      objs,
      outputType,
      unit: 'px',
      frame: { box: 'content', scale, padding },
      bitmapExtra: { enabled: true, sizeMode: 'original' },
      getDataOptions: {
        fillStrokeExportMode: 'as-is',
        fillAlwaysAddStroke: true,
        tryMergeFillAndStroke: false,
        convertStrokeOversizePath: true,
      },
      styleChildren: tint ? tintRules(tint) : undefined,
    })) as { data: HTMLCanvasElement };
    return data;
  }

  /**
   * The bounds alone decide what part is pictured; they need not be those of the elements, and no
   * padding is added.
   */
  async getDisplaysShot(
    this: QCanvas,
    elements: readonly SceneElement[],
    bounds: RectangleLike,
    scale = DEFAULT_SHOT_SCALE,
  ): Promise<Omit<Shot, 'scaleNum' | 'x' | 'y'>> {
    const canvas = await pictureOf(this, elements, { region: bounds, resolution: this.fitResolution(bounds, scale) });
    const { width, height } = bounds;
    return { canvas, width, height, oWidth: canvas.width, oHeight: canvas.height };
  }

  async getDisplayLayerShot(
    this: QCanvas,
    options: TypeFilter & {
      onlyViewportArea?: boolean;
      targetSize?: { width: number; height: number };
      withStroke?: boolean;
      scaleNum?: number;
    } = {},
  ) {
    const { include, exclude, withStroke = true, targetSize } = options;
    // Bounds are only right once the elements are ready, so the list is read again after the wait.
    await untilReady(this.getInteractiveElements());
    // Copies would show what is hidden.
    const all = this.getInteractiveElements({ excludeHidden: true });
    const bounds = withStroke ? this.getStrokeBoundsOf(all) : this.getDisplaysBounds(all);
    const wanted = targetSize ? integerFitScale(bounds, targetSize) : (options.scaleNum ?? DEFAULT_SHOT_SCALE);
    // The frame stays that of all visible elements, not just of those that pass the filter, so
    // shots with different filters lie exactly over each other. This branch returns a PNG data URL
    // instead of a canvas and doesn't look at onlyViewportArea.
    if (include || exclude) {
      const { canvas, ...size } = await this.getDisplaysShot(filterByType(all, options), bounds, wanted);
      return { url: canvas.toDataURL('image/png'), ...size };
    }
    const { worldWidth, worldHeight } = this.viewport;
    const region = options.onlyViewportArea ? { x: 0, y: 0, width: worldWidth, height: worldHeight } : bounds;
    const scaleNum = this.fitResolution(region, wanted);
    return { canvas: await pictureOf(this, all, { region, resolution: scaleNum, takesTurns: true }), scaleNum };
  }

  /**
   * The frame is the whole selection, even where the filter leaves out some of it.
   */
  async getSelectedShot(this: QCanvas, options: TypeFilter & { scaleNum?: number } = {}) {
    return this.getDisplaysShot(
      filterByType(this.selected, options),
      this.getDisplaysBounds('selected'),
      options.scaleNum,
    );
  }

  async getAllDisplaysShot(this: QCanvas, options: TypeFilter & { scaleNum?: number } = {}) {
    // Hidden elements are not excluded here, and copies made from records are set visible, so they
    // can appear in this shot.
    const all = this.getInteractiveElements();
    return this.getDisplaysShot(filterByType(all, options), this.getDisplayLayerBounds(), options.scaleNum);
  }

  async getSpecifiedDisplaysShot(
    this: QCanvas,
    { targetDisplays, scaleNum }: { targetDisplays: SceneElement[]; scaleNum?: number },
  ) {
    return this.getDisplaysShot(targetDisplays, this.getDisplaysBounds(targetDisplays), scaleNum);
  }

  /** The element's pixels as it stands in its parent, and how many of them a unit there has. */
  async getDisplayRenderData(
    this: QCanvas,
    element: SceneElement,
    { resolution = DEFAULT_SHOT_SCALE, padding = 0 } = {},
  ): Promise<{ imageData: ImageData; imageDataScale: number }> {
    const isLoose = !element.parent;
    // The zoom of the canvas is no business of an element that isn't there.
    if (isLoose) new SceneNode().setFromMatrix(this.viewport.worldTransform).addChild(element);
    try {
      const shot = await this.getSpecifiedDisplaysShotById({ query: [element], scaleNum: resolution, padding });
      // The element must outlive the wait: for a destroyed one the shot is null and reading it
      // throws. The scale can be lower than the resolution asked for, which is why it is returned
      // with the pixels.
      const { canvas, scaleNum } = shot!;
      const imageData = canvas.getContext('2d')!.getImageData(0, 0, canvas.width, canvas.height);
      return { imageData, imageDataScale: scaleNum };
    } finally {
      // Runs after a failed shot too, so a loose element is loose again in either case.
      if (isLoose) element.removeFromParent();
    }
  }
}
