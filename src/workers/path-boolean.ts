import { fromLibraryCommandList, type LibraryCommand } from '@/geometry/library-commands';
import { loadPathKitOnPage } from '@/geometry/load-path-kit';
import { PathData } from '@/geometry/path-data';
import type { LibraryPath, PathKit } from '@/geometry/path-kit';
import { foldPathOperation } from '@/geometry/path-union';
import { PathStringWriter } from '@/geometry/path-writer';
import { checkUnion, haveNearCopies } from './near-copies';

/** A path as text or library commands, its matrix as nine numbers row by row, and its fill rule. */
export type PathInfo = [path: string | LibraryCommand[], matrix?: number[] | null, fillRule?: string];

export interface BoolRequest {
  op: string;
  pathInfos: PathInfo[];
  matrix?: number[];
}

export interface BooleanResult {
  dPath: string;
  fillRule: string;
}

const OPERATIONS: Record<string, keyof PathKit['PathOp']> = {
  union: 'UNION',
  difference: 'DIFFERENCE',
  intersection: 'INTERSECT',
  xor: 'XOR',
};

/** A path of the library, which the reader owns, and the commands that it was made of. */
interface ReadPath {
  path: LibraryPath;
  commands: LibraryCommand[];
}

function readPath({ FromCmds, FillType }: PathKit, [given, matrix, fillRule]: PathInfo): ReadPath | undefined {
  try {
    const commands = typeof given === 'string' ? new PathData().addString(given).toLibraryCommands() : given;
    const path = FromCmds(commands);
    if (matrix) path.transform(...matrix);
    if (fillRule === 'nonzero') path.setFillType(FillType.WINDING);
    else if (fillRule === 'evenodd') path.setFillType(FillType.EVENODD);
    return { path, commands };
  } catch (error) {
    console.error('The path could not be read:', error);
    return undefined;
  }
}

/** Combines the later paths into the first one. Nothing for an unknown operation, or when no path can be read. */
export async function combinePaths(
  { op, pathInfos, matrix }: BoolRequest,
  load: () => Promise<PathKit> = loadPathKitOnPage,
): Promise<BooleanResult | null> {
  if (!Object.hasOwn(OPERATIONS, op)) return null;
  const kit = await load();
  const read = pathInfos.flatMap(info => readPath(kit, info) ?? []);
  if (!read.length) return null;
  const paths = read.map(({ path }) => path);
  const commandsOf = new Map(read.map(({ path, commands }) => [path, commands]));
  let result: LibraryPath | undefined;
  try {
    const isRisky = op === 'union' && haveNearCopies(paths);
    const folded = foldPathOperation(paths, kit.PathOp[OPERATIONS[op]], path => commandsOf.get(path) ?? path.toCmds());
    result = await (isRisky ? folded.catch(() => undefined) : folded);
    const lines = isRisky ? await checkUnion(paths, result) : undefined;
    if (lines) {
      result?.delete();
      result = readPath(kit, [lines, null, 'evenodd'])?.path;
    }
    if (!result) return null;
    if (matrix) result.transform(...matrix);
    return {
      dPath: new PathStringWriter().appendBatch(fromLibraryCommandList(result.toCmds())).toString(),
      fillRule: result.getFillTypeString() === 'evenodd' ? 'evenodd' : 'nonzero',
    };
  } finally {
    for (const path of paths) path.delete();
    result?.delete();
  }
}

/** The same for a pool of workers, whose partial results are combined again: nothing is an empty path there. */
export async function combineChunk(request: BoolRequest, load?: () => Promise<PathKit>): Promise<BooleanResult> {
  return (await combinePaths(request, load)) ?? { dPath: '', fillRule: 'evenodd' };
}
