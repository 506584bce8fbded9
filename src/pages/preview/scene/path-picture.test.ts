/*
 * Checks the drawn pixels of paths made with the real builder, on a view of 40 by 40 pixels where
 * a millimetre is normally one pixel. One helper prepares a picture, another sets the length to
 * show, draws slice by slice until the picture is whole and copies it out over white.
 */
import { expect, it } from 'vitest';
import type { GCodePath } from './gcode-path';
import { GCodePathBuilder } from './gcode-path-builder';
import { PathPicture } from './path-picture';

const SIZE = 40;
const view = { width: SIZE, height: SIZE, scale: 1, left: 0, top: 0, thin: 1, dotAlpha: 1 };

const draw = (build: (builder: GCodePathBuilder) => void, scale = 1) => {
  const builder = new GCodePathBuilder();
  build(builder);
  const picture = new PathPicture();
  picture.setPaths([builder.finish()]);
  picture.setView({ ...view, scale });
  return picture;
};
const show = (picture: PathPicture, length = Infinity, showsWays = true) => {
  picture.setGoal({ task: 0, length });
  while (!picture.draw(5));
  const image = new Uint8ClampedArray(4 * SIZE * SIZE);
  picture.raster.show(image, { left: 0, top: 0, right: SIZE, bottom: SIZE }, [255, 255, 255], showsWays);
  return image;
};
/**
 * Four bytes a pixel, of which this reads the red one; for greys it stands for all three.
 */
const greyAt = (image: Uint8ClampedArray, x: number, y: number) => image[4 * (y * SIZE + x)];

/** Lines of half power, or black dots and white in turn, as pictures are engraved. */
const scan = (pitch: number, isDithered: boolean) => (builder: GCodePathBuilder) => {
  // Fills the upper left quarter alone, from 0 to 20 mm. With a pitch of 0.1 about ten lines share
  // a row of pixels.
  for (let y = pitch / 2; y < SIZE / 2; y += pitch) {
    builder.addLine(0, y, 0, 0, pitch);
    for (let x = pitch; x < SIZE / 2; x += pitch) {
      const isBlack = Math.round(x / pitch + y / pitch) % 2 === 0;
      // Half power gives grey 127, and black pieces in turn with unburnt ones should average about
      // the same, hence the limits of 118 and 138.
      builder.addLine(x, y, isDithered ? (isBlack ? 1000 : 0) : 500, 1, pitch);
    }
  }
};

it.each([0.1, 0.3, 0.05])('shows an engraved area in its own grey, however many lines share a pixel (%f mm)', pitch => {
  for (const isDithered of [false, true]) {
    const image = show(draw(scan(pitch, isDithered)), Infinity, false);
    for (const place of [5, 9, 14]) {
      expect(greyAt(image, place, place)).toBeGreaterThan(118);
      expect(greyAt(image, place, place)).toBeLessThan(138);
    }
    // Outside the engraved quarter the ground must stay white.
    expect(greyAt(image, 30, 30)).toBe(255);
  }
});

it('draws an outline of a thousand pieces as one black line', () => {
  const image = show(
    draw(builder => {
      builder.addLine(0, 20.5, 0, 0);
      // Pieces of 0.04 mm, so 25 fall on each pixel; their soft edges mustn't add up to gaps or a
      // wider line. At 20.5 the line runs through the middle of row 20, and row 19 has to stay
      // white.
      for (let x = 0; x <= 1000; x++) builder.addLine(x / 25, 20.5, 1001, 1);
    }),
  );
  for (let x = 1; x < SIZE - 1; x++) expect([greyAt(image, x, 19), greyAt(image, x, 20)]).toEqual([255, 0]);
});

it('keeps ways without the beam faint, however many there are', () => {
  const image = show(
    draw(builder => {
      for (let way = 0; way < 20; way++) builder.addLine(way % 2 ? 0 : SIZE, 10.5, 0, 0);
    }),
  );
  // Red laid once over white at about 30 % leaves 255 × 0.7 ≈ 179 in green and blue. Nineteen ways
  // cross this pixel, and adding them up would push both far lower.
  expect([...image.slice(4 * (10 * SIZE + 20), 4 * (10 * SIZE + 20) + 3)]).toEqual([255, 179, 179]);
});

it('gives the same picture for a length, wherever the playback comes from', () => {
  const spiral = (builder: GCodePathBuilder) => {
    for (let step = 0; step < 400_000; step++) {
      const angle = step / 300;
      const radius = 18 * Math.abs(Math.sin(step / 9000));
      builder.addLine(20 + radius * Math.cos(angle), 20 + radius * Math.sin(angle), (step % 900) + 50, 1);
    }
  };
  const moved = draw(spiral);
  const total = (moved as unknown as { paths: GCodePath[] }).paths[0].totalDistance;
  // Jumps back and forth, far and near, as the moved picture carries its state from one length to
  // the next.
  const lengths = [0.9, 0.2, 0.55, 0.54, 0.541, 0.97].map(part => part * total);
  for (const length of lengths) {
    const image = show(moved, length);
    const fresh = show(draw(spiral), length);
    // The largest difference in any byte; up to 3 is allowed for rounding.
    const difference = image.reduce((most, value, at) => Math.max(most, Math.abs(value - fresh[at])), 0);
    expect(difference).toBeLessThan(4);
  }
});
