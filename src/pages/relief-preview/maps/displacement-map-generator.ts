/*
 * Turns each colour channel into a displacement through a table of 256 values, built once per map
 * from contrast and inversion. The base class calls draw and then applies the smoothing.
 */
import { MapGenerator } from './map-generator';
import type { Pixels } from './pixels';

const DEFAULTS = { invert: false, contrast: 0, smoothing: 0 };
export type DisplacementOptions = typeof DEFAULTS;

/** How far each place is moved. */
export class DisplacementMapGenerator extends MapGenerator<DisplacementOptions> {
  constructor(options: Partial<DisplacementOptions> = {}) {
    super(DEFAULTS, options);
  }

  createDisplacementMap(picture: Pixels): Pixels {
    return this.generate(picture);
  }

  protected draw({ data }: Pixels, map: Pixels): void {
    const { invert, contrast } = this.options;
    // Contrast 0 gives factor 1 and changes nothing; 0.5 gives 3, so 153 becomes 3 × 25.5 + 127.5
    // = 204.
    const factor = (contrast + 1) / (1 - contrast);
    const values = Uint8ClampedArray.from({ length: 256 }, (_, value) => {
      const moved = Math.min(255, Math.max(0, factor * (value - 127.5) + 127.5));
      return invert ? 255 - moved : moved;
    });
    for (let at = 0; at < data.length; at += 4) {
      const isOpaque = data[at + 3] === 255;
      // A pixel short of full alpha counts as white, which inversion turns into 0.
      for (let channel = at; channel < at + 3; channel++) map.data[channel] = values[isOpaque ? data[channel] : 255]!;
      map.data[at + 3] = 255;
    }
  }
}
