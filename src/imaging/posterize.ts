/**
 * Reduces the colours of a picture to a few levels and keeps its size. `posterize` tries the
 * browser's SVG filter, which uses `TABLE`, and computes the pixels from `LEVELS` when `filter`
 * gives undefined.
 */
const LEVELS = [0, 51, 102, 153, 204, 255];
const TABLE = '0 0.2 0.4 0.6 0.8 1';

export interface PosterizedImage {
  imageData: ImageData;
  width: number;
  height: number;
}

/** The middle of the band that holds a colour value. */
export function posterizeValue(value: number): number {
  // Index 0 is skipped, so `upper - 1` exists even for 0. An upper bound belongs to its band: 51
  // gives (0 + 51) / 2 = 25.5, 60 gives (51 + 102) / 2 = 76.5.
  const upper = LEVELS.findIndex((level, index) => index > 0 && value <= level);
  return (LEVELS[upper - 1] + LEVELS[upper]) / 2;
}

/** Reduces a picture to a few levels of each colour. */
export function posterize(source: ImageData): PosterizedImage {
  const { width, height } = source;
  return { imageData: filter(source) ?? posterizePixels(source), width, height };
}

function posterizePixels({ data, width, height }: ImageData): ImageData {
  // The clamped array rounds halves to the even number: 25.5 becomes 26, 76.5 becomes 76.
  const bands = Uint8ClampedArray.from({ length: 256 }, (_, value) => posterizeValue(value));
  const result = new ImageData(new Uint8ClampedArray(data), width, height);
  // Every fourth byte is alpha and stays as copied.
  for (let index = 0; index < data.length; index++) if (index % 4 !== 3) result.data[index] = bands[data[index]]!;
  return result;
}

/** The browser's own filter; nothing where a canvas can't use one. */
function filter(source: ImageData): ImageData | undefined {
  const canvas = document.createElement('canvas');
  const context = canvas.getContext('2d');
  if (!context || !('filter' in context)) return undefined;
  const colour = (name: string) => `<feFunc${name} type="discrete" tableValues="${TABLE}"/>`;
  const holder = document.createElementNS('http://www.w3.org/2000/svg', 'svg');
  holder.setAttribute('width', '0');
  holder.setAttribute('height', '0');
  holder.innerHTML = `<filter id="kvx-posterize" color-interpolation-filters="sRGB"><feComponentTransfer>
    ${colour('R')}${colour('G')}${colour('B')}<feFuncA type="discrete" tableValues="0 1"/>
  </feComponentTransfer></filter>`;
  const { width, height } = source;
  const original = document.createElement('canvas');
  Object.assign(original, { width, height });
  Object.assign(canvas, { width, height });
  // `putImageData` ignores a context's filter, so the pixels take the way over a second canvas and
  // `drawImage`.
  original.getContext('2d')!.putImageData(source, 0, 0);
  document.body.append(holder);
  context.filter = 'url(#kvx-posterize)';
  context.drawImage(original, 0, 0);
  holder.remove();
  return context.getImageData(0, 0, width, height);
}
