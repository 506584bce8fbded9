import type { PointLike } from './point';

/** One command of a path. A close may come without a list of values. */
export interface PathCommand {
  type: string;
  values: number[];
}

/** Control points and end of a command that is no arc. */
export function pointsOf({ values = [] }: Partial<PathCommand>): PointLike[] {
  const points: PointLike[] = [];
  for (let i = 0; i + 1 < values.length; i += 2) points.push({ x: values[i], y: values[i + 1] });
  return points;
}

/** What a walk over a path calls; the walker comes last, so that the start of a segment is at hand. */
export interface PathConsumer {
  moveTo(x: number, y: number, walker: PathPosition): void;
  lineTo(x: number, y: number, walker: PathPosition): void;
  quadraticCurveTo(cpx: number, cpy: number, x: number, y: number, walker: PathPosition): void;
  bezierCurveTo(
    cp1x: number,
    cp1y: number,
    cp2x: number,
    cp2y: number,
    x: number,
    y: number,
    walker: PathPosition,
  ): void;
  closePath(walker: PathPosition): void;
  ellipticalArcTo?(
    rx: number,
    ry: number,
    rotation: number,
    large: number,
    sweep: number,
    x: number,
    y: number,
    walker: PathPosition,
  ): void;
}

export interface PathPosition {
  readonly startX: number;
  readonly startY: number;
  readonly fromX: number;
  readonly fromY: number;
}
