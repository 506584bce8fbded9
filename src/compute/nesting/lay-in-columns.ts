import type { PackingRequest, Placing } from './placing';

/** In millimetres: nobody can cut that much off a part to make it fit. */
const FIT = 1e-3;

/** By their boxes, the widest first; all turned so that this side of theirs is the shorter one. */
export function layInColumns(request: PackingRequest, side: 'width' | 'height'): Placing[] | undefined {
  const { parts, shapes, width, height, spacing } = request;
  const turned = parts.map((part, index) => {
    const shape = part.shapes.reduce((best, one) => (shapes[one][side] < shapes[best][side] ? one : best));
    return { index, shape, ...shapes[shape] };
  });
  const places: Placing[] = [];
  let [x, y, next] = [0, 0, 0];
  for (const part of turned.sort((one, other) => other.width - one.width)) {
    if (y + part.height > height + FIT) [x, y] = [next, 0];
    if (x + part.width > width + FIT) return undefined;
    places[part.index] = { shape: part.shape, x, y };
    next = Math.max(next, x + part.width + spacing);
    y += part.height + spacing;
  }
  return places;
}
