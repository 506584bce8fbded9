import type { Shape } from './turned-shape';

const turnedByHalf = ({ pieces, width, height }: Shape) =>
  pieces.map(piece => piece.map((value, i) => (i % 2 ? height : width) - value));

/** A convex piece is known by its corners, whichever comes first. */
const keyOf = ({ pieces }: Pick<Shape, 'pieces'>) =>
  pieces
    .map(piece => {
      const corners: string[] = [];
      for (let i = 0; i < piece.length; i += 2) corners.push(`${piece[i].toFixed(2)} ${piece[i + 1].toFixed(2)}`);
      return corners.sort().join();
    })
    .sort()
    .join(';');

/** Copies share their shape, and a square needs no turning: what is worked out for one holds for all. */
export class KnownShapes {
  readonly list: Shape[] = [];
  private readonly places = new Map<string, number>();

  /** Gives its place in the list. */
  add(shape: Shape): number {
    const key = keyOf(shape);
    const place = this.places.get(key) ?? this.list.push(shape) - 1;
    this.places.set(key, place);
    return place;
  }

  /** Once all are known. */
  findOpposites(): void {
    for (const shape of this.list) shape.opposite = this.places.get(keyOf({ pieces: turnedByHalf(shape) }));
  }
}
