// Plain forms to begin with.
import { box, curve, disc, ellipse, path, polygon, regular, ring, star, union } from './region.mjs';

export const heart = (size = 36) =>
  path(
    'M0 12C-4 8-16 1-16-8C-16-14-11.5-17-8-17C-4.500-17-1.500-15 0-11.500C1.500-15 4.500-17 8-17C11.500-17 16-14 16-8C16 1 4 8 0 12Z',
  ).fit(size);
export const drop = (size = 36) => path('M0-18C4-9 11-2 11 6A11 11 0 0 1-11 6C-11-2-4-9 0-18Z').fit(size);
export const moon = (size = 36) =>
  disc(0, 0, 18)
    .cut(disc(9, -3, 15))
    .soften(0.6)
    .fit(size);
const arrow = polygon([
  [-18, -5],
  [3, -5],
  [3, -13],
  [18, 0],
  [3, 13],
  [3, 5],
  [-18, 5],
]);
const gear = (teeth, outer = 18, depth = 3.6) => {
  const tooth = polygon([
    [-1, 0],
    [-0.62, -depth - 0.6],
    [0.62, -depth - 0.6],
    [1, 0],
  ])
    .scale((outer * 1.75) / teeth, 1)
    .move(0, -outer + depth + 0.6);
  return disc(0, 0, outer - depth)
    .add(tooth.around(teeth))
    .cut(disc(0, 0, outer * 0.36));
};
const cloud = union([disc(-9, 3, 8), disc(-1, -4, 10), disc(9, 2, 8), box(20, 9, 0, 0, 6.5)]);
const tail = polygon([
  [-8, 8],
  [-11, 18],
  [2, 9],
]);

export const basic = () =>
  Object.values({
    circle: disc(0, 0, 18),
    square: box(36, 36),
    roundedSquare: box(36, 36, 6),
    triangle: polygon([
      [0, -16],
      [18, 15],
      [-18, 15],
    ]),
    heart: heart(),
    star: star(5, 18, 7.4),
    hexagon: regular(6, 18, 0),
    pentagon: regular(5, 18),
    ring: ring(18, 5),
    rectangle: box(36, 22),
    ellipse: ellipse(0, 0, 18, 11),
    capsule: box(36, 14, 6.99),
    octagon: regular(8, 18, 22.5),
    rhombus: polygon([
      [0, -18],
      [13, 0],
      [0, 18],
      [-13, 0],
    ]),
    trapezium: polygon([
      [-10, -11],
      [10, -11],
      [18, 11],
      [-18, 11],
    ]),
    parallelogram: polygon([
      [-9, -10],
      [18, -10],
      [9, 10],
      [-18, 10],
    ]),
    rightTriangle: polygon([
      [-16, -16],
      [16, 16],
      [-16, 16],
    ]),
    semicircle: disc(0, 0, 18).meet(box(40, 18, 0, 0, -9)),
    quarterCircle: disc(-9, 9, 27).meet(box(27, 27, 0, 4.5, -4.5)),
    cross: box(36, 12).add(box(12, 36)),
    fourPointedStar: star(4, 18, 6),
    sixPointedStar: star(6, 18, 10.4),
    badge: star(12, 18, 13.5),
    scallopedBadge: curve(angle => 16 + 2 * Math.cos((angle * 12 * Math.PI) / 180), 720),
    moon: moon(),
    drop: drop(),
    cloud,
    arrow,
    doubleArrow: arrow.meet(box(19, 40, 0, 9.5)).add(arrow.meet(box(19, 40, 0, 9.5)).mirror()),
    shield: path('M-17-14L0-18L17-14V0C17 9 9 15 0 18C-9 15-17 9-17 0Z').soften(0.5),
    speechBubble: box(36, 24, 5, 0, -3).add(tail),
    gear: gear(12),
  });
