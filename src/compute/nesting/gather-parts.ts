import { TOUCH, type Contacts } from './contacts';
import type { PackingRequest, Placing } from './placing';

const MOST_ROUNDS = 8;

/**
 * Parts that have more room than they need lie anywhere in it: each slides up and to the left, as far as it can. This ends
 * when none slides further than `least`.
 */
export function gatherParts(
  places: readonly Placing[],
  { shapes, spacing, fixed = [] }: PackingRequest,
  contacts: Contacts,
  least: number,
): Placing[] {
  const all = [...places, ...fixed];
  const slide = (part: number, axis: 0 | 1): boolean => {
    const { shape, x, y } = all[part];
    let way = axis ? y : x;
    all.forEach((other, at) => {
      if (at === part || way <= TOUCH) return;
      const gap = axis ? y - other.y - shapes[other.shape].height : x - other.x - shapes[other.shape].width;
      if (gap - spacing < way) way = contacts.wayTo(other.shape, shape, x - other.x, y - other.y, axis, way);
    });
    if (way <= TOUCH) return false;
    all[part] = axis ? { shape, x, y: y - way } : { shape, x: x - way, y };
    return way > least;
  };
  const parts = [...places.keys()];
  for (let hasMoved = true, round = 0; hasMoved && round < MOST_ROUNDS; round++) {
    parts.sort((one, other) => all[one].y - all[other].y);
    const rose = parts.map(part => slide(part, 1)).includes(true);
    parts.sort((one, other) => all[one].x - all[other].x);
    hasMoved = parts.map(part => slide(part, 0)).includes(true) || rose;
  }
  return all.slice(0, places.length);
}
