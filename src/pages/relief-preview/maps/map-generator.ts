import { emptyPixels, type Pixels } from './pixels';

/** The blur's weights from the middle outwards. */
const WEIGHTS = [0.1633, 0.1531, 0.12245, 0.0918, 0.051];
const REACH = WEIGHTS.length - 1;

/** One direction of the filter: sharper above 0, softer below. Beyond an edge the picture begins again. */
const filter = (source: Pixels, smoothing: number, isVertical: boolean): Pixels => {
  const { data, width, height } = source;
  const filtered = emptyPixels(width, height);
  const length = isVertical ? height : width;
  const step = smoothing / (5 * (isVertical ? width : height));
  const stride = isVertical ? 4 * width : 4;
  const taps = Array.from({ length }, (_, index) =>
    Array.from({ length: 2 * REACH + 1 }, (_, tap) => {
      const place = (index + 0.5) / length + (tap - REACH) * step;
      return Math.min(length - 1, Math.floor((place < 0 ? place + 1 : place >= 1 ? place - 1 : place) * length));
    }),
  );
  for (let at = 0; at < data.length; at++) {
    const pixel = at >> 2;
    const index = isVertical ? Math.floor(pixel / width) : pixel % width;
    const start = at - index * stride;
    let blur = 0;
    taps[index].forEach((place, tap) => (blur += data[start + place * stride] * WEIGHTS[Math.abs(tap - REACH)]));
    filtered.data[at] = smoothing > 0 ? 2 * data[at] - blur : blur;
  }
  return filtered;
};

/** Makes a map of a picture's heights: a value for each pixel, then a filter. After each pass values are bytes again. */
export abstract class MapGenerator<Options extends { smoothing: number }> {
  readonly options: Options;

  constructor(defaults: Options, options: Partial<Options>) {
    this.options = { ...defaults, ...options };
  }

  /** Writes the map of a picture, from 0 to 255. */
  protected abstract draw(picture: Pixels, map: Pixels): void;

  protected generate(picture: Pixels): Pixels {
    const { smoothing } = this.options;
    const map = emptyPixels(picture.width, picture.height);
    this.draw(picture, map);
    // Without a strength both passes change nothing.
    return smoothing === 0 ? map : filter(filter(map, smoothing, true), smoothing, false);
  }
}
