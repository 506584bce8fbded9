/** A garment as lines, in millimetres. x 0 is its middle, y 0 the highest point of its shoulders; y runs downwards. */
export interface GarmentDrawing {
  /** The square that is shown. */
  side: number;
  /** Where the garment's middle and top lie in that square. */
  origin: { x: number; y: number };
  /** Everything that is cloth; pieces may overlap. */
  body: string[];
  /** Edges where cloth lies on cloth. */
  seams: string[];
  /** Sewn lines. */
  stitches: string[];
  /** Cloth that lies in waves, from side to side. */
  folds: Fold[];
  /** Knitted edges. */
  ribs: string[];
  /** Inside of the garment, seen through its neck: in the shade, and never printed. */
  inside: string[];
  /** Cords, zips and handles that lie over a print. */
  cords: Cord[];
  /** Pieces of another colour. */
  panels: string[];
  measures: Partial<Record<'shoulder_width' | 'length', Measure>>;
}

export interface Fold {
  path: string;
  width: number;
  /** Millimetres; less than 0 for a valley. */
  height: number;
}
export interface Cord {
  path: string;
  width: number;
  isMetal?: true;
}
export interface Measure {
  start: readonly [x: number, y: number];
  end: readonly [x: number, y: number];
}

export type Point = readonly [x: number, y: number];
export const at = ([x, y]: Point) => `${x.toFixed(1)} ${y.toFixed(1)}`;

/** M…, L… and C… with their points. */
export type Line = readonly (readonly [command: string, ...points: Point[]])[];

/** A path whose right half is given, from the middle's top to the middle's bottom. */
export function mirrored(half: Line): string {
  const right = half.map(([command, ...points]) => command + points.map(at).join(' ')).join('');
  const flip = ([x, y]: Point): Point => [-x, y];
  const ends = half.map(([, ...points]) => points.at(-1)!);
  const left = [...half.keys()]
    .slice(1)
    .reverse()
    .map(index => {
      const [command, ...points] = half[index];
      const way = [...points.slice(0, -1).reverse(), ends[index - 1]];
      return command + way.map(flip).map(at).join(' ');
    })
    .join('');
  return `${right}${left}Z`;
}
/** The same line on both sides. */
export const onBothSides = (points: readonly Point[], command = 'C'): string =>
  [1, -1]
    .map(side => {
      const [first, ...rest] = points.map(([x, y]): Point => [x * side, y]);
      return `M${at(first)}${command}${rest.map(at).join(' ')}`;
    })
    .join('');

/** The same area on both sides. */
export const mirroredPatch = (points: readonly Point[]): string =>
  [1, -1].map(side => `M${points.map(([x, y]) => at([x * side, y])).join('L')}Z`).join('');
