/** Where a cubic curve turns back in one of its coordinates, as parameters between its ends. */
export function cubicExtremes(p0: number, p1: number, p2: number, p3: number): number[] {
  const a = p3 - p0 + 3 * (p1 - p2);
  const b = 2 * (p0 - 2 * p1 + p2);
  const c = p1 - p0;
  let roots: number[];
  if (Math.abs(a) < 1e-12 * (Math.abs(b) + Math.abs(c))) roots = [-c / b];
  else {
    const root = Math.sqrt(b * b - 4 * a * c);
    roots = [(-b + root) / (2 * a), (-b - root) / (2 * a)];
  }
  return roots.filter(t => t > 0 && t < 1);
}

export function cubicAt(t: number, p0: number, p1: number, p2: number, p3: number): number {
  const u = 1 - t;
  return u * u * u * p0 + 3 * u * u * t * p1 + 3 * u * t * t * p2 + t * t * t * p3;
}

export function quadraticAt(t: number, p0: number, p1: number, p2: number): number {
  const u = 1 - t;
  return u * u * p0 + 2 * u * t * p1 + t * t * p2;
}

/** Control value of the cubic curve that is the same as a quadratic one, beside one of its ends. */
export function cubicControl(end: number, quadraticControl: number): number {
  return end + ((quadraticControl - end) * 2) / 3;
}
