/*
 * Makes three framed maps from one picture. A grey copy of it goes through the displacement
 * generator, and the framed results feed the other two generators, so displacement options such as
 * contrast also shape normals and light.
 */
import { AmbientOcclusionMapGenerator, type AmbientOcclusionOptions } from './ambient-occlusion-map-generator';
import { DisplacementMapGenerator, type DisplacementOptions } from './displacement-map-generator';
import { frameImage } from './frame-image';
import { grayscale } from './grayscale';
import { NormalMapGenerator, type NormalOptions } from './normal-map-generator';
import type { Pixels } from './pixels';

const BORDER = 50;
const WHITE = 255;

/** All maps of one picture, whose greys are heights. */
export class ReliefMapSet {
  constructor(
    private readonly displacement: Partial<DisplacementOptions> = {},
    private readonly normal: Partial<NormalOptions> = {},
    private readonly ambientOcclusion: Partial<AmbientOcclusionOptions> = {},
  ) {}

  getMapsByImage(picture: Pixels): { displacementMap: Pixels; normalMap: Pixels; ambientOcclusionMap: Pixels } {
    // grayscale writes in place, so it gets a copy and the caller's picture keeps its colours.
    const heights = grayscale({ ...picture, data: picture.data.slice() });
    const draw = (options: Partial<DisplacementOptions>) =>
      new DisplacementMapGenerator({ ...this.displacement, ...options }).createDisplacementMap(heights);

    // Inversion is off here and the rim white, which the default mean of 1 counts as fully lit.
    const plain = frameImage(draw({ invert: false, smoothing: 0 }), BORDER, WHITE);
    const ambientOcclusionMap = new AmbientOcclusionMapGenerator(this.ambientOcclusion).createAmbientOcclusionTexture(
      plain,
    );
    // Light follows the heights as they are; only the surface itself is smoothed.
    const sharp = frameImage(draw({ smoothing: 0 }), BORDER);
    // The rim of this frame is 0, the same as white after inversion, so an inverted picture meets
    // its border without a step.
    const normalMap = new NormalMapGenerator(this.normal).update(sharp);
    // Without smoothing the sharp frame itself is returned; the normal map has its own data either
    // way.
    const displacementMap = this.displacement.smoothing ? frameImage(draw({}), BORDER) : sharp;
    return { displacementMap, normalMap, ambientOcclusionMap };
  }
}
