/** So much is all of a pixel. */
const FULL = 65535;
const WAY = -1;
/** The colour of ways without the beam. */
const RED = [255, 0, 0] as const;

export interface Area {
  left: number;
  top: number;
  right: number;
  bottom: number;
}

const nowhere = (): Area => ({ left: Infinity, top: Infinity, right: -Infinity, bottom: -Infinity });

/**
 * A picture made of lines. Lines that share a pixel fill it together, so that a photo of thousands of lines looks like
 * itself in a few hundred pixels; only where no room is left does a later line cover what lies below.
 */
export class PathRaster {
  /** Red, green, blue and coverage of each pixel; colours hold their coverage already. */
  private readonly pixels: Uint16Array;
  /** How much of each pixel lies below ways without the beam. They don't add up: many of them stay as faint as one. */
  private readonly veil: Uint8Array;
  /** What has been drawn since it was last shown. */
  changed = nowhere();

  constructor(
    readonly width: number,
    readonly height: number,
  ) {
    this.pixels = new Uint16Array(4 * width * height);
    this.veil = new Uint8Array(width * height);
  }

  clear(): void {
    this.pixels.fill(0);
    this.veil.fill(0);
    this.touch();
  }

  /** The picture so far, in less room. */
  save(): Uint8Array {
    const { pixels, veil } = this;
    const saved = new Uint8Array(pixels.length + veil.length);
    for (let at = 0; at < pixels.length; at++) saved[at] = (pixels[at] + 128) / 257;
    saved.set(veil, pixels.length);
    return saved;
  }

  restore(saved: Uint8Array): void {
    const { pixels } = this;
    for (let at = 0; at < pixels.length; at++) pixels[at] = saved[at] * 257;
    this.veil.set(saved.subarray(pixels.length));
    this.touch();
  }

  /**
   * A straight line between two places, in pixels. `alpha` is how much of what lies below it hides. Without a colour it
   * is a way without the beam.
   */
  line(x0: number, y0: number, x1: number, y1: number, thickness: number, colour = WAY, alpha = 1): void {
    const [dx, dy] = [x1 - x0, y1 - y0];
    const isFlat = Math.abs(dx) >= Math.abs(dy);
    if (isFlat ? dx < 0 : dy < 0) return this.line(x1, y1, x0, y0, thickness, colour, alpha);
    if (dx === 0 && dy === 0) return;
    if (isFlat) this.run(x0, y0, x1, dy / dx, isFlat, thickness, colour, alpha);
    else this.run(y0, x0, y1, dx / dy, isFlat, thickness, colour, alpha);
  }

  /** Fills what has changed into a picture with this ground, given as red, green and blue or as a picture itself. */
  show(
    target: Uint8ClampedArray,
    area: Area,
    ground: Uint8ClampedArray | readonly [number, number, number],
    showsWays: boolean,
  ): void {
    const { pixels, veil, width } = this;
    const isPicture = ground instanceof Uint8ClampedArray;
    let to = 0;
    for (let row = area.top; row < area.bottom; row++) {
      for (let at = 4 * (row * width + area.left); at < 4 * (row * width + area.right); at += 4) {
        const left = (FULL - pixels[at + 3]) / FULL;
        const hidden = showsWays ? veil[at >> 2] / 255 : 0;
        for (let channel = 0; channel < 3; channel++) {
          const below = pixels[at + channel] / 257 + left * ground[isPicture ? at + channel : channel];
          target[to++] = below + (RED[channel] - below) * hidden;
        }
        target[to++] = 255;
      }
    }
  }

  /**
   * Goes along the axis on which the line is longer, pixel by pixel: from the left to the right when it is flat, else from
   * the top down. `a` stands for places on that axis, `b` for those on the other.
   */
  private run(
    a0: number,
    b0: number,
    a1: number,
    slope: number,
    isFlat: boolean,
    thickness: number,
    colour: number,
    alpha: number,
  ): void {
    const { width, height } = this;
    const [aLimit, bLimit] = isFlat ? [width, height] : [height, width];
    const [aStride, bStride] = isFlat ? [4, 4 * width] : [4 * width, 4];
    const half = (thickness * Math.sqrt(1 + slope * slope)) / 2;
    const from = a0 > 0 ? a0 : 0;
    const to = a1 < aLimit ? a1 : aLimit;
    if (from >= to) return;
    const [bStart, bEnd] = [b0 + (from - a0) * slope, b0 + (to - a0) * slope];
    const [lowest, highest] = bStart < bEnd ? [bStart - half, bEnd + half] : [bEnd - half, bStart + half];
    if (highest <= 0 || lowest >= bLimit) return;
    this.mark(from, to, lowest, highest, isFlat);

    const [red, green, blue] = [(colour >>> 16) * 257, ((colour >>> 8) & 255) * 257, (colour & 255) * 257];
    for (let a = Math.floor(from); a < to; a++) {
      const start = a > from ? a : from;
      const end = a + 1 < to ? a + 1 : to;
      const middle = b0 + ((start + end) / 2 - a0) * slope;
      const top = middle - half > 0 ? middle - half : 0;
      const bottom = middle + half < bLimit ? middle + half : bLimit;
      const strength = (end - start) * alpha;
      for (let b = Math.floor(top); b < bottom; b++) {
        const first = b > top ? b : top;
        const last = b + 1 < bottom ? b + 1 : bottom;
        const at = a * aStride + b * bStride;
        const part = (last - first) * strength;
        if (colour !== WAY) this.blend(at, part, red, green, blue);
        else if (part * 255 > this.veil[at >> 2]) this.veil[at >> 2] = part * 255;
      }
    }
  }

  private blend(at: number, part: number, red: number, green: number, blue: number): void {
    const { pixels } = this;
    const added = part * FULL;
    const covered = pixels[at + 3];
    let kept = 1;
    if (added > FULL - covered) {
      kept = (FULL - added) / covered;
      pixels[at + 3] = FULL;
    } else pixels[at + 3] = covered + added;
    pixels[at] = pixels[at] * kept + red * part;
    pixels[at + 1] = pixels[at + 1] * kept + green * part;
    pixels[at + 2] = pixels[at + 2] * kept + blue * part;
  }

  private mark(a0: number, a1: number, b0: number, b1: number, isFlat: boolean): void {
    const { changed } = this;
    const [left, right, top, bottom] = isFlat ? [a0, a1, b0, b1] : [b0, b1, a0, a1];
    if (left < changed.left) changed.left = Math.max(0, Math.floor(left));
    if (right > changed.right) changed.right = Math.min(this.width, Math.ceil(right));
    if (top < changed.top) changed.top = Math.max(0, Math.floor(top));
    if (bottom > changed.bottom) changed.bottom = Math.min(this.height, Math.ceil(bottom));
  }

  /** Everything is to be shown anew. */
  touch(): void {
    this.changed = { left: 0, top: 0, right: this.width, bottom: this.height };
  }

  /** The changed area, which counts as shown from now on; nothing when there is none. */
  takeChanged(): Area | undefined {
    const { changed } = this;
    this.changed = nowhere();
    return changed.right > changed.left && changed.bottom > changed.top ? changed : undefined;
  }
}
