/*
 * Paints what belongs around and above the garment, leaving the cloth itself transparent. The
 * shadow is worked out on a coarse grid and read back smoothly for the full picture, which spares
 * blurring every pixel. Ground comes first, then the cords over it.
 */
import type { Cover } from './cover';
import type { Cord, GarmentDrawing } from './garment-drawing';
import type { Colour, GarmentColours } from './render-garment';
import { blur, COARSE, sample } from './soft-heights';

/** Around the garment its ground with a soft shadow; on it the cords that lie over a print. */
export async function renderScene(
  { side, cords }: GarmentDrawing,
  { cloth, ground }: GarmentColours,
  {
    pixels,
    body,
    inside,
    cover,
  }: { pixels: number; body: ArrayLike<number>; inside?: ArrayLike<number>; cover: Cover },
): Promise<Uint8ClampedArray> {
  const coarse = Math.ceil(pixels / COARSE);
  const thin = new Float32Array(coarse * coarse);
  const drawnCords = await Promise.all(
    cords.map(async cord => ({
      ...cord,
      mask: await cover(cord.path, cord.width),
      core: await cover(cord.path, cord.width * 0.45),
    })),
  );
  for (let row = 0, at = 0; row < coarse; row++)
    for (let column = 0; column < coarse; column++, at++) {
      // The grid is rounded up, so its last row or column may lie beyond the picture and is held
      // at the edge.
      const place = Math.min(pixels - 1, row * COARSE) * pixels + Math.min(pixels - 1, column * COARSE);
      thin[at] = Math.max(body[place], ...drawnCords.map(({ mask }) => mask[place])) / 255;
    }
  const millimetre = coarse / side;
  const [wide, close] = [blur(thin, coarse, 20 * millimetre), blur(thin, coarse, 5 * millimetre)];
  // Reading further up and left moves the wide shadow 12 millimetres down and 7.2 to the right;
  // the close one moves only 3.6 down.
  const shift = 12 * millimetre;
  const scene = new Uint8ClampedArray(pixels * pixels * 4);
  for (let row = 0, at = 0; row < pixels; row++)
    for (let column = 0; column < pixels; column++, at++) {
      const around = 1 - body[at] / 255;
      if (around) {
        const [x, y] = [column / COARSE, row / COARSE];
        const far = sample(wide, coarse, Math.max(0, x - shift * 0.6), Math.max(0, y - shift));
        const near = sample(close, coarse, x, Math.max(0, y - shift * 0.3));
        // Where both shadows are full, the ground keeps 0.48 of its colour.
        const light = 1 - 0.3 * far - 0.22 * near;
        for (let band = 0; band < 3; band++) scene[at * 4 + band] = ground[band] * light;
        scene[at * 4 + 3] = around * 255;
      }
      for (const cord of drawnCords) {
        const share = cord.mask[at] / 255;
        if (share) layCord(scene, at * 4, cord, cord.core[at] / 255, share, cloth);
      }
      // A print ends at the neck.
      if (inside?.[at] && !around) scene[at * 4 + 3] = Math.max(scene[at * 4 + 3], inside[at] * 0.1);
    }
  return scene;
}

function layCord(scene: Uint8ClampedArray, at: number, { isMetal }: Cord, core: number, share: number, cloth: Colour) {
  // The core brightens the middle, so a flat stroke looks round: a cloth cord runs from 0.74 at
  // its rim to 1.04.
  const light = (isMetal ? 0.62 : 0.74) + 0.3 * core;
  for (let band = 0; band < 3; band++) {
    const colour = (isMetal ? 190 : cloth[band]) * light;
    scene[at + band] = scene[at + band] * (1 - share) + colour * share;
  }
  // The larger value wins, so a cord's soft rim never makes the ground beneath it more
  // transparent.
  scene[at + 3] = Math.max(scene[at + 3], share * 255);
}
