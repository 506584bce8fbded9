import { DISPLAY_VIEW_TYPE } from '@/canvas/enums';
import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import { QCanvasManager } from './canvases/registry';

const LARGE_SIDE = 500;
/** About the width in which lists and cards show such pictures. */
const SHOWN_WIDTH = 220;

const SVG_ADDRESS = 'data:image/svg+xml;base64,';
const OTHER_LETTER = /[\u0080-\uffff]/;

/** The text as the address of an SVG picture. */
export function toSvgUrl(text: string): string {
  // Large drawings have hardly ever other letters; going through their bytes would hold up the page.
  if (!OTHER_LETTER.test(text)) return SVG_ADDRESS + btoa(text);
  const bytes = new TextEncoder().encode(text);
  let binary = '';
  for (let start = 0; start < bytes.length; start += 0x8000)
    binary += String.fromCharCode(...bytes.subarray(start, start + 0x8000));
  return SVG_ADDRESS + btoa(binary);
}

/** The whole work area as a small picture; an empty text when there is nothing to show. */
export async function takeCanvasThumbnail(
  canvasId: string,
  query: unknown = 'all',
  way: 'pixi' | 'svg' = 'pixi',
): Promise<{ data: string }> {
  const canvas = QCanvasManager.getCanvas(canvasId);
  if (!canvas) return { data: '' };
  if (way === 'svg') {
    const picture = await canvas.exportCanvasThumbnail({ query: (query || []) as string[] });
    return { data: picture?.data ? toSvgUrl(String(picture.data)) : '' };
  }
  const { worldWidth: width = 1, worldHeight: height = 1 } = canvas.viewport;
  const scaleNum = Math.max(width, height) > LARGE_SIDE ? 0.5 : 2;
  const shot = await canvas.getDisplayLayerShot({ scaleNum, onlyViewportArea: true });
  return { data: shot?.canvas ? toCover(canvas, shot.canvas).toDataURL('image/png') : '' };
}

/**
 * The picture within this size. A laser's lines have one pixel, and would be next to nothing where it is shown smaller:
 * they get as many as are shown as one. What is printed has a width of its own, and is half transparent here and there.
 */
function toCover(
  { configManager }: QCanvas,
  picture: HTMLCanvasElement,
  width = picture.width,
  height = picture.height,
): HTMLCanvasElement {
  // A large drawing gives a larger picture than was asked for.
  const scale = Math.min(1, width / picture.width, height / picture.height);
  const size = { width: Math.round(picture.width * scale) || 1, height: Math.round(picture.height * scale) || 1 };
  const isPrint = configManager.displayConfig.viewType === DISPLAY_VIEW_TYPE.PRINT;
  const doublings = isPrint ? 0 : Math.max(0, Math.ceil(Math.log2(size.width / SHOWN_WIDTH)));
  // The outermost lines grow beyond the drawing.
  const room = 2 ** doublings - 1;
  const small = Object.assign(document.createElement('canvas'), {
    width: size.width + room,
    height: size.height + room,
  });
  const context = small.getContext('2d')!;
  context.imageSmoothingQuality = 'high';
  context.drawImage(picture, 0, 0, size.width, size.height);
  // Copies go behind the picture, which stays as sharp as it was.
  context.globalCompositeOperation = 'destination-over';
  for (let line = 1; line <= room; line *= 2)
    for (const [x, y] of [
      [line, 0],
      [0, line],
      [line, line],
    ] as const)
      context.drawImage(small, x, y);
  return small;
}

/** The project's cover, taken from the canvas that is shown; nothing without one. */
export async function getProjectShot(width = 400, height = 400): Promise<string | null> {
  const { canvas } = QCanvasManager;
  const bounds = canvas?.getDisplaysBounds(canvas.getInteractiveElements({ excludeHidden: true }));
  const scaleNum = bounds ? Math.min(width / bounds.width, height / bounds.height) : 1;
  // Whole pixels a millimetre look best, but a large drawing has less than one.
  const shot = await canvas?.getDisplayLayerShot(scaleNum < 1 ? { scaleNum } : { targetSize: { width, height } });
  return shot?.canvas ? toCover(canvas!, shot.canvas, width, height).toDataURL('image/png') : null;
}
