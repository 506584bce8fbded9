import { Matrix } from './matrix';
import { getPathBounds } from './path-bounds';
import { fitSizeTo } from './sizes';

export interface PathFitOptions {
  dPath: string;
  maxSize: number;
  /** Moves the path to the origin before scaling. */
  withOffset?: boolean;
}

/** The matrix that shrinks a path into a square of `maxSize`; nothing when it fits or has no area. */
export function getPathFitMatrix({ dPath, maxSize, withOffset = true }: PathFitOptions): Matrix | undefined {
  const { x, y, width, height } = getPathBounds(dPath);
  if (width <= maxSize && height <= maxSize) return undefined;
  const fitted = fitSizeTo({ width, height }, { width: maxSize, height: maxSize });
  if (!(width > 1e-8) || !(height > 1e-8)) return undefined;
  const matrix = new Matrix();
  if (withOffset) matrix.translate(-x, -y);
  return matrix.scale(fitted.width / width, fitted.height / height);
}
