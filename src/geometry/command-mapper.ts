import { transformArcValues } from './arc';
import { Matrix, type MatrixLike } from './matrix';
import type { PathCommand } from './path-command';

export interface PathMatrixOptions {
  /** The matrix is taken relative to this one: it is followed by its inverse. */
  relMat?: MatrixLike;
  fractionPrecision?: number;
}

/** Maps and rounds the absolute commands that it is given one after the other, in place. */
export class CommandMapper {
  private x = 0;
  private y = 0;
  private startX = 0;
  private startY = 0;
  private readonly matrix: MatrixLike | undefined;
  private readonly roundingFactor: number;

  constructor(matrix?: MatrixLike | null, options?: PathMatrixOptions) {
    if (matrix) this.matrix = options?.relMat ? Matrix.from(options.relMat).invert().append(matrix) : matrix;
    const precision = options?.fractionPrecision;
    this.roundingFactor = precision && Number.isFinite(precision) && precision > 0 ? 10 ** precision : 0;
  }

  /** The mapped command; horizontal and vertical lines become plain ones. */
  map(command: PathCommand): PathCommand {
    if (this.matrix) command = this.transform(command, this.matrix);
    if (this.roundingFactor) this.round(command);
    return command;
  }

  private transform(command: PathCommand, matrix: MatrixLike): PathCommand {
    if (command.type === 'H') command = { type: 'L', values: [command.values[0], this.y] };
    else if (command.type === 'V') command = { type: 'L', values: [this.x, command.values[0]] };
    const { type, values } = command;
    const count = values?.length ?? 0;
    if (!count) {
      this.x = this.startX;
      this.y = this.startY;
      return command;
    }
    this.x = values[count - 2];
    this.y = values[count - 1];
    if (type === 'M') {
      this.startX = this.x;
      this.startY = this.y;
    }
    if (type === 'A') transformArcValues(values, matrix);
    else
      for (let i = 0; i < count; i += 2) {
        const px = values[i];
        const py = values[i + 1];
        values[i] = matrix.a * px + matrix.c * py + matrix.tx;
        values[i + 1] = matrix.b * px + matrix.d * py + matrix.ty;
      }
    return command;
  }

  private round({ type, values }: PathCommand): void {
    const factor = this.roundingFactor;
    const count = values?.length ?? 0;
    for (let i = 0; i < count; i++) {
      if (type !== 'A' || (i !== 3 && i !== 4)) values[i] = Math.round(values[i] * factor) / factor;
    }
  }
}
