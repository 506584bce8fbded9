import { MapGenerator } from './map-generator';
import type { Pixels } from './pixels';

const DEFAULTS = {
  invert: false,
  smoothing: 0,
  strength: 1,
  /** The height that counts as fully lit, and the distance from it at which no light is left. */
  mean: 1,
  range: 1,
};
export type AmbientOcclusionOptions = typeof DEFAULTS;

/** How much light reaches each place. */
export class AmbientOcclusionMapGenerator extends MapGenerator<AmbientOcclusionOptions> {
  constructor(options: Partial<AmbientOcclusionOptions> = {}) {
    super(DEFAULTS, options);
  }

  createAmbientOcclusionTexture(picture: Pixels): Pixels {
    return this.generate(picture);
  }

  protected draw({ data }: Pixels, map: Pixels): void {
    const { invert, strength, mean, range } = this.options;
    const lights = Array.from({ length: 256 }, (_, value) => {
      const light = Math.sqrt(Math.max(0, (range - Math.abs(value / 255 - mean)) / range));
      const mixed = light + (1 - light) * (1 - strength);
      return (invert ? 1 - mixed : mixed) || 1;
    });
    for (let at = 0; at < data.length; at += 4) {
      const alpha = data[at + 3];
      map.data.fill(Math.round(lights[data[at]] * alpha), at, at + 3);
      map.data[at + 3] = alpha;
    }
  }
}
