import { PATH_VERB, type LibraryCommand } from './library-commands';
import { Matrix, type MatrixLike } from './matrix';
import type { PathConsumer } from './path-command';
import { PathData } from './path-data';
import { getPathKit, PATH_FILL_RULE, type LibraryPath } from './path-kit';
import type { PointLike } from './point';
import { offsetCommands, type PathOffsetOptions } from './stroke-commands';

/** A path with its place, as boolean and outline operations pass it on. */
export interface PathInfo {
  data?: PathData;
  /** Row-major: a, c, tx, b, d, ty, 0, 0, 1. */
  matrix?: number[];
  fillRule?: string;
  [customPath: string]: unknown;
}

/** Grows a path by a positive offset and shrinks it by a negative one. */
export function offsetPathString(path: string | PathData, options?: PathOffsetOptions): string {
  const data = typeof path === 'string' ? new PathData().addString(path) : path;
  return PathData.fromCommands(offsetCommands(data.toLibraryCommands(), options)).toString();
}

/** A library path of a path info, or of another one of its paths. The caller has to delete it. */
export function toLibraryPath({
  path,
  customPath,
  unMatrix = false,
}: {
  path: PathInfo;
  customPath?: string;
  unMatrix?: boolean;
}): LibraryPath {
  const { FromCmds, NewPath, FillType } = getPathKit();
  const data = (customPath ? path[customPath] : path.data) as PathData | undefined;
  const commands = data?.toLibraryCommands() ?? [];
  const result = commands.length ? FromCmds(commands) : NewPath();
  if (path.matrix && !customPath && !unMatrix) result.transform(...path.matrix);
  if (path.fillRule === PATH_FILL_RULE.EVENODD) result.setFillType(FillType.EVENODD);
  return result;
}

/** Writes point lists as path text. */
export function pointsToPathString(
  contours: readonly (readonly PointLike[])[],
  scale = 1,
  close = true,
  dx = 0,
  dy = 0,
  precision = 3,
): string {
  const write = (value: number, offset: number) => offset + Number((value / scale).toFixed(precision));
  let text = '';
  for (const contour of contours) {
    contour.forEach(({ x, y }, i) => {
      text += `${i ? 'L' : 'M'}${write(x, dx)}, ${write(y, dy)}`;
    });
    if (close && contour.length) text += 'Z';
  }
  return text || 'M0,0';
}

/** Records a walk over a path as library commands, mapped by a matrix when one is given. */
export class PathCommandRecorder implements PathConsumer {
  readonly commands: LibraryCommand[] = [];
  readonly mat: MatrixLike | undefined;

  constructor(matrix?: MatrixLike | null) {
    this.mat = matrix ? Matrix.from(matrix) : undefined;
  }

  moveTo(x: number, y: number): void {
    this.addPoint([PATH_VERB.moveTo, x, y]);
  }

  lineTo(x: number, y: number): void {
    this.addPoint([PATH_VERB.lineTo, x, y]);
  }

  quadraticCurveTo(cpx: number, cpy: number, x: number, y: number): void {
    this.addPoint([PATH_VERB.quadraticCurveTo, cpx, cpy, x, y]);
  }

  bezierCurveTo(cp1x: number, cp1y: number, cp2x: number, cp2y: number, x: number, y: number): void {
    this.addPoint([PATH_VERB.bezierCurveTo, cp1x, cp1y, cp2x, cp2y, x, y]);
  }

  closePath(): void {
    this.addPoint([PATH_VERB.closePath]);
  }

  addPoint(command: LibraryCommand): void {
    const m = this.mat;
    if (m) {
      for (let i = 1; i + 1 < command.length; i += 2) {
        const x = command[i];
        const y = command[i + 1];
        command[i] = m.a * x + m.c * y + m.tx;
        command[i + 1] = m.b * x + m.d * y + m.ty;
      }
    }
    this.commands.push(command);
  }
}
