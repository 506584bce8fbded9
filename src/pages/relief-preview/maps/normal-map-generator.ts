/*
 * Derives a surface direction for each pixel from the heights of its eight neighbours and stores
 * it as a colour. Heights are read from red alone, so the picture should be grey already. update
 * goes through generate of the base class, which calls draw and then smooths the result if asked.
 */
import { MapGenerator } from './map-generator';
import type { Pixels } from './pixels';

const DEFAULTS = {
  invertRed: false,
  invertGreen: false,
  invertSource: false,
  heightOffset: true,
  smoothing: 0,
  strength: 2.5,
  level: 7,
  /** 0 for the kernel of Sobel, else that of Scharr. */
  normalType: 0,
};
export type NormalOptions = typeof DEFAULTS;

/** Where the surface of each place looks. */
export class NormalMapGenerator extends MapGenerator<NormalOptions> {
  constructor(options: Partial<NormalOptions> = {}) {
    super(DEFAULTS, options);
  }

  update(picture: Pixels): Pixels {
    return this.generate(picture);
  }

  protected draw({ data, width, height }: Pixels, map: Pixels): void {
    const { invertRed, invertGreen, invertSource, heightOffset, strength, level, normalType } = this.options;
    // Weights of the corner and the middle neighbours; z isn't adjusted to them, so the second
    // kernel gives steeper slopes.
    const [side, middle] = normalType === 0 ? [1, 2] : [3, 10];
    // Inverting the source turns both slopes, so together with invertRed it cancels out in red.
    const signX = (invertRed ? -1 : 1) * (invertSource ? -1 : 1);
    const signY = (invertGreen ? -1 : 1) * (invertSource ? -1 : 1);
    // Heights are bytes already, where the picture counts from 0 to 1.
    const z = (1 + 2 ** level) / strength;
    // line is the offset of a row's first pixel, already multiplied by the width.
    const heightAt = (line: number, place: number) => data[4 * (line + place)];
    for (let row = 0, at = 0; row < height; row++) {
      // Beyond an edge the picture begins again.
      const [above, here, below] = [row + height - 1, row, row + 1].map(line => (line % height) * width);
      for (let column = 0; column < width; column++, at += 4) {
        const left = (column + width - 1) % width;
        const right = (column + 1) % width;
        const [topLeft, top, topRight] = [heightAt(above, left), heightAt(above, column), heightAt(above, right)];
        const [middleLeft, middleRight] = [heightAt(here, left), heightAt(here, right)];
        const [lowLeft, low, lowRight] = [heightAt(below, left), heightAt(below, column), heightAt(below, right)];
        const x = signX * (side * (topRight + lowRight - topLeft - lowLeft) + middle * (middleRight - middleLeft));
        const y = signY * (side * (topLeft + topRight - lowLeft - lowRight) + middle * (top - low));
        // On flat ground x and y are 0 and length equals z, which gives 128, 128, 255 for an
        // opaque pixel.
        const length = Math.sqrt(x * x + y * y + z * z);
        const alpha = data[at + 3];
        // Moves −1 to 1 into 0 to 1 and scales by alpha, so a fully transparent pixel becomes
        // black.
        map.data[at] = (0.5 + (0.5 * x) / length) * alpha;
        map.data[at + 1] = (0.5 + (0.5 * y) / length) * alpha;
        map.data[at + 2] = (heightOffset ? 0.5 + (0.5 * z) / length : z / length) * alpha;
        map.data[at + 3] = alpha;
      }
    }
  }
}
