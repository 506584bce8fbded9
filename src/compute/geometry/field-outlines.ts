import RBush from 'rbush';
import type { Areas } from './areas';
import type { Fields } from './fields';
import type { Contour } from './flatten-path';
import { GAP } from './meetings';

/** Fields that have grown to the middle of the line between them overlap by so much. */
const TOUCH = 0.01;

interface Corner {
  x: number;
  y: number;
}

/** Finds the corner of a drawing that lies nearest to a place. */
class Corners {
  private readonly tree = new RBush<Corner>();

  constructor(lines: readonly Contour[]) {
    this.tree.toBBox = ({ x, y }) => ({ minX: x, minY: y, maxX: x, maxY: y });
    this.tree.compareMinX = (one, other) => one.x - other.x;
    this.tree.compareMinY = (one, other) => one.y - other.y;
    this.tree.load(lines.flatMap(({ points }) => points.flatMap((x, at) => (at % 2 ? [] : { x, y: points[at + 1] }))));
  }

  /** The place itself where there is no corner. */
  near(x: number, y: number): Corner {
    let [best, least] = [{ x, y }, GAP];
    for (const corner of this.tree.search({ minX: x - GAP, minY: y - GAP, maxX: x + GAP, maxY: y + GAP })) {
      const distance = Math.hypot(corner.x - x, corner.y - y);
      if (distance < least) [best, least] = [corner, distance];
    }
    return best;
  }
}

/** Draws what goes around fields, along the lines that divide them. */
export class FieldOutlines {
  private readonly corners: Corners;

  constructor(
    lines: readonly Contour[],
    private readonly fields: Fields,
    private readonly areas: Areas,
  ) {
    this.corners = new Corners(lines);
  }

  /** Around all of them together: they touch each other once they have grown. */
  around(fields: readonly number[]): number[][] {
    const { areas } = this;
    const borders = fields.map(field => ({ points: [...this.fields.list[field]!.points], closed: true }));
    const grown = areas.move(areas.of(borders), GAP / 2 + TOUCH, true);
    const found = areas.outlines(areas.move(grown, -TOUCH, true)).map(({ points }) => this.leadBack(points));
    areas.free();
    return found.filter(({ length }) => length > 4);
  }

  /** A border lies beside the lines that it was drawn along. */
  private leadBack(border: readonly number[]): number[] {
    const points: number[] = [];
    for (let at = 0; at < border.length; at += 2) {
      const { x, y } = this.corners.near(border[at], border[at + 1]);
      if (x !== points.at(-2) || y !== points.at(-1)) points.push(x, y);
    }
    return points[0] === points.at(-2) && points[1] === points.at(-1) ? points.slice(0, -2) : points;
  }
}
