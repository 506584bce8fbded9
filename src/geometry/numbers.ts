const FULL_TURN = 360;

/** Rounds for output: below 1 to significant digits, so that small values keep their meaning, else to decimals. */
export function roundNumber(value: number, precision?: number): number {
  if (!Number.isFinite(value) || precision === undefined || !Number.isFinite(precision)) return Number(value);
  const digits = Math.min(100, Math.max(0, Math.round(precision)));
  return Number(Math.abs(value) < 1 && digits > 0 ? value.toPrecision(digits) : value.toFixed(digits));
}

/** Rounds to a number of decimals, halves upwards. */
export function roundTo(value: number, precision?: number): number {
  if (precision === undefined || !Number.isFinite(precision) || precision <= 0) return value;
  const factor = 10 ** precision;
  return Math.round(value * factor) / factor;
}

export function nearlyEqual(a: number, b: number, tolerance = 0.000001): boolean {
  return Math.abs(a - b) < tolerance;
}

export function degToRad(degrees: number): number {
  return (degrees * Math.PI) / 180;
}

export function radToDeg(radians: number): number {
  return (radians * 180) / Math.PI;
}

/** Folds an angle in degrees into 0 to 90: how steep it is, whatever its quadrant. */
function foldAngleToQuadrant(angle: number): number {
  const half = (((angle % FULL_TURN) + FULL_TURN) % FULL_TURN) % 180;
  return half > 90 ? 180 - half : half;
}

function scaledAngle(angle: number, ratio: number): number {
  const folded = degToRad(foldAngleToQuadrant(angle));
  return angle + Math.sign(Math.tan(degToRad(angle))) * radToDeg(Math.atan(Math.tan(folded) * ratio) - folded);
}

/** The angle (degrees) that a global angle becomes under a scale whose axes have this ratio. */
export function getObjBoundAngleFromGlobalAngle(angle: number, ratio: number): number {
  return scaledAngle(angle, ratio);
}

export function getGlobalAngleFromObjBoundAngle(angle: number, ratio: number): number {
  return scaledAngle(angle, 1 / ratio);
}
