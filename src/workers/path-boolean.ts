import { fromLibraryCommandList, type LibraryCommand } from '@/geometry/library-commands';
import { loadPathKitOnPage } from '@/geometry/load-path-kit';
import { PathData } from '@/geometry/path-data';
import type { LibraryPath, PathKit } from '@/geometry/path-kit';
import { foldPathOperation } from '@/geometry/path-union';
import { PathStringWriter } from '@/geometry/path-writer';
import { checkUnion, haveNearCopies } from './near-copies';

/** A path as text or library commands, its matrix as nine numbers row by row, and its fill rule. */
export type BoolPathInfo = [path: string | LibraryCommand[], matrix?: number[] | null, fillRule?: string];

export interface BoolRequest {
  op: string;
  pathInfos: BoolPathInfo[];
  matrix?: number[];
}

export interface BoolResult {
  dPath: string;
  fillRule: string;
}

const OPERATIONS: Record<string, keyof PathKit['PathOp']> = {
  union: 'UNION',
  difference: 'DIFFERENCE',
  intersection: 'INTERSECT',
  xor: 'XOR',
};

function readPath(
  { FromCmds, FillType }: PathKit,
  [path, matrix, fillRule]: BoolPathInfo,
  given?: Map<LibraryPath, LibraryCommand[]>,
): LibraryPath | undefined {
  try {
    const commands = typeof path === 'string' ? new PathData().addString(path).toLibraryCommands() : path;
    const read = FromCmds(commands);
    given?.set(read, commands);
    if (matrix) read.transform(...matrix);
    if (fillRule === 'nonzero') read.setFillType(FillType.WINDING);
    else if (fillRule === 'evenodd') read.setFillType(FillType.EVENODD);
    return read;
  } catch (error) {
    console.error('The path could not be read:', error);
    return undefined;
  }
}

/** Combines the later paths into the first one. Nothing for an unknown operation, or when no path can be read. */
export async function combinePaths(
  { op, pathInfos, matrix }: BoolRequest,
  load: () => Promise<PathKit> = loadPathKitOnPage,
): Promise<BoolResult | null> {
  if (!Object.hasOwn(OPERATIONS, op)) return null;
  const kit = await load();
  const given = new Map<LibraryPath, LibraryCommand[]>();
  const paths = pathInfos.map(info => readPath(kit, info, given)).filter(path => path !== undefined);
  if (!paths.length) return null;
  let result: LibraryPath | undefined;
  try {
    const isRisky = op === 'union' && haveNearCopies(paths);
    const folded = foldPathOperation(paths, kit.PathOp[OPERATIONS[op]], path => given.get(path) ?? path.toCmds());
    result = await (isRisky ? folded.catch(() => undefined) : folded);
    const lines = isRisky ? await checkUnion(paths, result) : undefined;
    if (lines) {
      result?.delete();
      result = readPath(kit, [lines, null, 'evenodd']);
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
export async function combineChunk(request: BoolRequest, load?: () => Promise<PathKit>): Promise<BoolResult> {
  return (await combinePaths(request, load)) ?? { dPath: '', fillRule: 'evenodd' };
}
