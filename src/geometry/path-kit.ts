import type { LibraryCommand } from './library-commands';
import type { MatrixLike } from './matrix';

export const PATH_FILL_RULE = { NONZERO: 'nonzero', EVENODD: 'evenodd' } as const;
export type PathFillRule = (typeof PATH_FILL_RULE)[keyof typeof PATH_FILL_RULE];

/** Shape code of a path of several contours, beside the codes 0 to 4 of the simple shapes. */
export const PATH_SHAPE_TYPE = 100;

/** A value of one of the library's enumerations. */
export type LibraryEnum = object;

export interface LibraryStrokeOptions {
  width?: number;
  cap?: LibraryEnum;
  join?: LibraryEnum;
  miter_limit?: number;
}

export interface LibraryBox {
  fLeft: number;
  fTop: number;
  fRight: number;
  fBottom: number;
}

/** A path in the library's own memory, which only `delete` frees. */
export interface LibraryPath {
  copy(): LibraryPath;
  delete(): void;
  addPath(other: LibraryPath): LibraryPath;
  equals(other: LibraryPath): boolean;
  op(other: LibraryPath, operation: LibraryEnum): LibraryPath | null;
  simplify(): LibraryPath | null;
  stroke(options?: LibraryStrokeOptions): LibraryPath | null;
  transform(...rowMajor: number[]): LibraryPath;
  getBounds(): LibraryBox;
  /** Without control points. */
  computeTightBounds(): LibraryBox;
  getFillTypeString(): PathFillRule;
  setFillType(fillType: LibraryEnum): void;
  toCmds(): LibraryCommand[];
  toSVGString(): string;
}

export interface PathKit {
  FromCmds(commands: LibraryCommand[]): LibraryPath;
  NewPath(): LibraryPath;
  SkOpBuilder: new () => {
    add(path: LibraryPath, operation: LibraryEnum): void;
    make(): LibraryPath | null;
    delete(): void;
  };
  PathOp: Record<'DIFFERENCE' | 'INTERSECT' | 'UNION' | 'XOR' | 'REVERSE_DIFFERENCE', LibraryEnum>;
  FillType: Record<'WINDING' | 'EVENODD', LibraryEnum>;
  StrokeCap: Record<'BUTT' | 'ROUND' | 'SQUARE', LibraryEnum>;
  StrokeJoin: Record<'MITER' | 'ROUND' | 'BEVEL', LibraryEnum>;
}

let library: PathKit | undefined;
let loading: Promise<PathKit> | undefined;

/** Loads the library once; each side hands in how it reaches the file. Await it before the first canvas. */
export function loadPathKit(load: () => Promise<PathKit>): Promise<PathKit> {
  loading ??= load().then(
    loaded => (library = loaded),
    error => {
      loading = undefined;
      throw error;
    },
  );
  return loading;
}

export function getPathKit(): PathKit {
  if (!library) throw new Error('The path-geometry library has not been loaded yet');
  return library;
}

export function toRowMajor(m: MatrixLike): number[] {
  return [m.a, m.c, m.tx, m.b, m.d, m.ty, 0, 0, 1];
}

/** The library answers null when it has given up. */
export function checked(path: LibraryPath | null, task: string): LibraryPath {
  if (!path) throw new Error(`The path could not be ${task}`);
  return path;
}
