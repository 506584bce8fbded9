import { BitmapElement } from '../../model/bitmap';
import { loadPicture } from '../../model/bitmap/image-loading';
import { encodePicture } from '../../model/bitmap/picture-tasks';
import { rasterizeSvg } from '../../model/images';
import { getSvgLength } from '../../model/shapes/svg-lengths';
import { createSurface } from '../../model/surface';
import { parseSvg } from './clean-svg';
import { expandUses } from './expand-uses';
import { addressOf } from './svg-host';

const DOTS_PER_MM = 300 / 25.4;
const MOST_PIXELS = 16e6;

interface Look {
  /** How long a unit is in millimetres. */
  scale: number;
  opacity: number;
}

/** The picture of an image element in its place; nothing when it can't be shown. */
export async function loadSvgPicture(
  image: SVGImageElement,
  { scale, opacity }: Look,
): Promise<BitmapElement | undefined> {
  let address = addressOf(image);
  if (!address.startsWith('data:')) return undefined;
  if (address.startsWith('data:image/svg')) address = (await drawDrawing(address, image, scale)) ?? '';
  if (opacity < 1) address = await fade(address, opacity).catch(() => '');
  const bitmap = new BitmapElement(address);
  await bitmap.ready;
  if (!bitmap.getTextureImageSource()) return undefined;
  bitmap.embedImage(image);
  return bitmap;
}

/** A picture of the canvas is as opaque as its pixels. */
async function fade(address: string, opacity: number): Promise<string> {
  const picture = await loadPicture(address);
  const surface = createSurface(picture.naturalWidth, picture.naturalHeight);
  const context = surface.getContext('2d')!;
  context.globalAlpha = opacity;
  context.drawImage(picture, 0, 0);
  return encodePicture(surface);
}

/** A drawing has no pixels of its own: it gets as many as its frame is worth, which also says its size when it doesn't. */
async function drawDrawing(address: string, image: SVGImageElement, scale: number): Promise<string | undefined> {
  const drawing = parseSvg(await (await fetch(address)).text());
  if (!drawing) return undefined;
  // The browser would follow some lines that name one another for hours.
  expandUses(drawing);
  const frame = { width: getSvgLength(image, 'width') || 300, height: getSvgLength(image, 'height') || 150 };
  const read = (name: 'width' | 'height') => {
    const text = drawing.getAttribute(name) ?? '';
    return text && !text.includes('%') ? drawing[name].baseVal.value : 0;
  };
  const [width, height] = [read('width'), read('height')];
  const box = drawing.viewBox.baseVal;
  const ratio = box?.width && box.height ? box.width / box.height : frame.width / frame.height;
  const isStretched = image.getAttribute('preserveAspectRatio')?.includes('none');
  // One that doesn't say its size fills the frame, and is stretched with it only where that was asked for.
  const own =
    width || height
      ? { width: width || height * ratio, height: height || width / ratio }
      : isStretched && box?.width
        ? box
        : frame;
  if (!box?.width) drawing.setAttribute('viewBox', `0 0 ${own.width} ${own.height}`);
  const wanted = Math.max(frame.width / own.width, frame.height / own.height) * scale * DOTS_PER_MM;
  const density = Math.min(wanted, Math.sqrt(MOST_PIXELS / (own.width * own.height)));
  for (const name of ['width', 'height'] as const)
    drawing.setAttribute(name, String(Math.max(1, Math.round(own[name] * density))));
  return (await rasterizeSvg(new XMLSerializer().serializeToString(drawing))).toDataURL();
}
