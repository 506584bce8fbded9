import { DISPLAY_VIEW_TYPE } from '../../enums';
import { preloadSvgFonts } from '../../model/svg-import';
import { registerResourceLoader } from '../resource-loaders';
import { keepStretch, readPageSize } from './page-size';
import { withSvgOnPage } from './svg-host';
import { SvgScene } from './svg-scene';

/** A drawing that has been read from a file. Lengths are in units of the drawing but for width and height. */
export interface SvgResource {
  /** Cleaned: nothing in it can run or ask for anything. */
  source: SVGSVGElement;
  /** Of its content, in millimetres. */
  width: number;
  height: number;
  x: number;
  y: number;
  contentWidth: number;
  contentHeight: number;
  /** Millimetres in one unit. */
  scale: number;
  unitScale: number;
  viewBoxScale: number;
  originId: string;
  originSource: string;
  /** What the file holds that can't be shown, counted by kind; reading goes on counting. */
  omitted?: Map<string, number>;
}

/** Larger paths are stored smaller, so that drawing can take their coordinates. */
const LARGEST_PATH = 6000;

/** The size of a drawing, from a cleaned document. */
export function measureSvg(source: SVGSVGElement, unitScale?: number): Promise<SvgResource> {
  keepStretch(source);
  return withSvgOnPage(source, copy => {
    const { x, y, width: contentWidth, height: contentHeight } = copy.getBBox();
    const size = readPageSize(source, unitScale);
    return {
      source,
      x,
      y,
      contentWidth,
      contentHeight,
      ...size,
      width: contentWidth * size.scale,
      height: contentHeight * size.scale,
      originId: source.getAttribute('data-id') ?? '',
      originSource: source.getAttribute('data-software') ?? '',
    };
  });
}

interface LoadSettings {
  parseColor?: boolean;
  viewType?: DISPLAY_VIEW_TYPE;
  signal?: AbortSignal;
}

registerResourceLoader('svg', async resource => {
  const { source, scale, parseColor, omitted, viewType, signal } = resource as unknown as SvgResource & LoadSettings;
  try {
    return await withSvgOnPage(source, async (copy, lostReferences) => {
      if (lostReferences) omitted?.set('use', lostReferences);
      const { lossFonts } = await preloadSvgFonts(copy);
      const { width, height } = copy.getBBox();
      const maxSize = Math.max(width, height) > LARGEST_PATH ? LARGEST_PATH : 0;
      const isPrinted = viewType === DISPLAY_VIEW_TYPE.PRINT;
      const scene = new SvgScene(copy, { parseColor, scale, lossFonts, omitted, maxSize, isPrinted, signal });
      return { result: await scene.populateScene(), lossFonts };
    });
  } catch (error) {
    signal?.throwIfAborted();
    console.error('The drawing could not be read:', error);
    return { result: null };
  }
});
