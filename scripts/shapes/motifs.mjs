// Small pieces from which frames, wreaths and plants are put together. Each stands on the origin and grows upwards.
import { disc, ellipse, path, stroke, union } from './region.mjs';

/** A leaf with its tip up; `belly` is where it is widest. */
export const leaf = (length, width, belly = 0.45) => {
  const [l, w] = [length, width / 2];
  const at = -l * belly;
  return path(
    `M0 0C${w * 0.7} ${at * 0.25} ${w} ${at * 0.6} ${w} ${at}C${w} ${at - (l + at) * 0.45} ${w * 0.35} ${-l * 0.9} 0 ${-l}` +
      `C${-w * 0.35} ${-l * 0.9} ${-w} ${at - (l + at) * 0.45} ${-w} ${at}C${-w} ${at * 0.6} ${-w * 0.7} ${at * 0.25} 0 0Z`,
  );
};
/** With a vein that ends before the tip. */
export const veined = (length, width, vein = 0.9, belly) =>
  leaf(length, width, belly).cut(stroke(`M0 1L0 ${-length * 0.7}`, vein));
export const petal = (length, width) => leaf(length, width, 0.68);
/** Round at its end, with a notch. */
export const notched = (length, width) =>
  petal(length, width)
    .add(ellipse(0, -length * 0.66, width / 2, length * 0.3))
    .cut(disc(0, -length * 1.03, width * 0.14));
export const heartAt = size =>
  path(
    'M0 0C-2-3-8-6-8-11C-8-14.500-5.800-16-4-16C-2.200-16-.700-15 0-13C.700-15 2.200-16 4-16C5.800-16 8-14.500 8-11C8-6 2-3 0 0Z',
  ).scale(size / 16);
export const flower = (petals, radius, width, middle, shape = petal) =>
  shape(radius, width)
    .around(petals)
    .cut(disc(0, 0, middle + 0.9))
    .add(disc(0, 0, middle));

/** Leaves in pairs along an upright stem. */
export const sprig = ({
  height,
  pairs,
  size,
  width = size * 0.5,
  angle = 50,
  stem = 1,
  top = true,
  shape = leaf,
  first = 0.2,
}) => {
  const parts = [stroke(`M0 0L0 ${-height}`, stem)];
  for (let i = 0; i < pairs; i++) {
    const way = first + ((1 - first) * i) / pairs;
    const shrink = 1 - 0.35 * way;
    const one = shape(size * shrink, width * shrink)
      .turn(angle)
      .move(0, -height * way);
    parts.push(one, one.mirror());
  }
  if (top) parts.push(shape(size * 0.75, width * 0.7).move(0, -height + 0.5));
  return union(parts);
};

/** Leaves by turns, on a stem that swings. */
export const twig = ({ height, count, size, width = size * 0.45, angle = 48, stem = 1, shape = leaf }) => {
  const swing = way => Math.sin(way * Math.PI * 1.4) * height * 0.06;
  const d = Array.from({ length: 21 }, (_, i) => `${i ? 'L' : 'M'}${swing(i / 20)} ${(-height * i) / 20}`).join('');
  const parts = [stroke(d, stem), shape(size * 0.8, width * 0.8).move(swing(1), -height + 0.4)];
  for (let i = 0; i < count; i++) {
    const way = 0.15 + (0.8 * i) / count;
    const one = shape(size * (1 - 0.3 * way), width * (1 - 0.3 * way)).turn(i % 2 ? angle : -angle);
    parts.push(one.move(swing(way), -height * way));
  }
  return union(parts);
};

export const bow = size =>
  union([
    path('M0 0C3-4 8-5 9-3C10 0 10 2 9 4C7 5 3 3 0 0Z').both(),
    path('M0 0L5 9L2.500 8.500L1.500 11L-.500 1Z').both(),
    disc(0, 0, 2),
  ]).scale(size / 18);
