import { getPathBounds } from '@/geometry/path-bounds';

export const square = (x: number, y: number, size: number) => `M${x} ${y}h${size}v${size}h${-size}Z`;

/** Rounded to hundredths. */
export const boundsOf = (path: string) => {
  const { x, y, width, height } = getPathBounds(path, { isTight: true });
  return [x, y, width, height].map(value => Math.round(value * 100) / 100);
};
