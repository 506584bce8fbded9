import { arcEndpointToCenter } from './arc';
import { CurveSettings, type CurveSettingsOptions } from './curve-settings';

export function quadraticLength(x0: number, y0: number, cpx: number, cpy: number, x: number, y: number): number {
  const steps = 8;
  let length = 0;
  let lastX = x0;
  let lastY = y0;
  for (let i = 1; i <= steps; i++) {
    const t = i / steps;
    const u = 1 - t;
    const px = u * u * x0 + 2 * u * t * cpx + t * t * x;
    const py = u * u * y0 + 2 * u * t * cpy + t * t * y;
    length += Math.sqrt((px - lastX) * (px - lastX) + (py - lastY) * (py - lastY));
    lastX = px;
    lastY = py;
  }
  return length;
}

export function cubicLength(
  x0: number,
  y0: number,
  cp1x: number,
  cp1y: number,
  cp2x: number,
  cp2y: number,
  x: number,
  y: number,
): number {
  const steps = 10;
  let length = 0;
  let lastX = x0;
  let lastY = y0;
  for (let i = 1; i <= steps; i++) {
    const t = i / steps;
    const u = 1 - t;
    const k0 = u * u * u;
    const k1 = 3 * u * u * t;
    const k2 = 3 * u * t * t;
    const k3 = t * t * t;
    const px = k0 * x0 + k1 * cp1x + k2 * cp2x + k3 * x;
    const py = k0 * y0 + k1 * cp1y + k2 * cp2y + k3 * y;
    length += Math.sqrt((px - lastX) * (px - lastX) + (py - lastY) * (py - lastY));
    lastX = px;
    lastY = py;
  }
  return length;
}

/** Length of an ellipse arc, summed in whole steps. */
export function calculateArcLength(rx: number, ry: number, startAngle: number, sweep: number, step = 0.05): number {
  const sign = Math.sign(sweep);
  const end = Math.abs(sweep);
  let length = 0;
  for (let k = 0; k * step < end; k++) {
    const cos = Math.cos(startAngle + step / 2 + sign * k * step);
    length += step * Math.sqrt(rx * rx + (ry * ry - rx * rx) * cos * cos);
  }
  return length;
}

/** Turns curves into points. The start point of a curve is never among them. */
export class CurvePoints {
  readonly settings: CurveSettings;

  constructor(options?: CurveSettingsOptions | null) {
    this.settings = new CurveSettings(options);
  }

  countQuadraticBezierPoints(x0: number, y0: number, cpx: number, cpy: number, x: number, y: number): number {
    const bound = Math.abs(cpx - x0) + Math.abs(cpy - y0) + Math.abs(x - cpx) + Math.abs(y - cpy);
    return this.countWithin(bound) ?? this.settings._segmentsCount(quadraticLength(x0, y0, cpx, cpy, x, y));
  }

  countCubicBezierPoints(
    x0: number,
    y0: number,
    cp1x: number,
    cp1y: number,
    cp2x: number,
    cp2y: number,
    x: number,
    y: number,
  ): number {
    const bound =
      Math.abs(cp1x - x0) +
      Math.abs(cp1y - y0) +
      Math.abs(cp2x - cp1x) +
      Math.abs(cp2y - cp1y) +
      Math.abs(x - cp2x) +
      Math.abs(y - cp2y);
    return this.countWithin(bound) ?? this.settings._segmentsCount(cubicLength(x0, y0, cp1x, cp1y, cp2x, cp2y, x, y));
  }

  getQuadraticBezierPoints(
    x0: number,
    y0: number,
    cpx: number,
    cpy: number,
    x: number,
    y: number,
    out: number[] = [],
  ): number[] {
    const count = this.countQuadraticBezierPoints(x0, y0, cpx, cpy, x, y);
    for (let j = 1; j <= count; j++) {
      const t = j / count;
      const ax = x0 + (cpx - x0) * t;
      const ay = y0 + (cpy - y0) * t;
      out.push(ax + (cpx + (x - cpx) * t - ax) * t, ay + (cpy + (y - cpy) * t - ay) * t);
    }
    return out;
  }

  getCubicBezierPoints(
    x0: number,
    y0: number,
    cp1x: number,
    cp1y: number,
    cp2x: number,
    cp2y: number,
    x: number,
    y: number,
    out: number[] = [],
  ): number[] {
    const count = this.countCubicBezierPoints(x0, y0, cp1x, cp1y, cp2x, cp2y, x, y);
    for (let j = 1; j <= count; j++) {
      const t = j / count;
      const u = 1 - t;
      const k0 = u * u * u;
      const k1 = 3 * u * u * t;
      const k2 = 3 * u * t * t;
      const k3 = t * t * t;
      out.push(k0 * x0 + k1 * cp1x + k2 * cp2x + k3 * x, k0 * y0 + k1 * cp1y + k2 * cp2y + k3 * y);
    }
    return out;
  }

  countEllipseArcPoints(
    x1: number,
    y1: number,
    rx: number,
    ry: number,
    rotation = 0,
    anticlockwise = false,
    largeArc = false,
    x2 = x1,
    y2 = y1,
    startAngle?: number | null,
    endAngle?: number | null,
  ): number {
    if (startAngle == null || endAngle == null) {
      ({ startAngle, endAngle } = arcEndpointToCenter(x1, y1, x2, y2, rx, ry, rotation, anticlockwise, largeArc));
    }
    if (!this.settings.adaptive) return 20;
    return 4 * this.settings._segmentsCount(calculateArcLength(rx, ry, startAngle, endAngle - startAngle));
  }

  getEllipseArcPoints(
    x1: number,
    y1: number,
    rx: number,
    ry: number,
    rotation = 0,
    anticlockwise = false,
    largeArc = false,
    x2 = x1,
    y2 = y1,
    out: number[] = [],
  ): number[] {
    const arc = arcEndpointToCenter(x1, y1, x2, y2, rx, ry, rotation, anticlockwise, largeArc);
    const { cx, cy, startAngle, endAngle } = arc;
    const count = this.countEllipseArcPoints(
      x1,
      y1,
      arc.rx,
      arc.ry,
      rotation,
      anticlockwise,
      largeArc,
      x2,
      y2,
      startAngle,
      endAngle,
    );
    const step = ((anticlockwise ? -1 : 1) * Math.abs(endAngle - startAngle)) / (count - 1);
    const cos = Math.cos(rotation);
    const sin = Math.sin(rotation);
    for (let k = 1; k < count; k++) {
      const px = arc.rx * Math.cos(startAngle + k * step);
      const py = arc.ry * Math.sin(startAngle + k * step);
      out.push(cx + cos * px - sin * py, cy + sin * px + cos * py);
    }
    return out;
  }

  /** Most curves are short and get the least count: no need to measure them. */
  private countWithin(lengthBound: number): number | undefined {
    const { settings } = this;
    if (!settings.adaptive || lengthBound === 0) return settings.defaultSegments;
    return lengthBound <= settings.maxLength * settings.minSegments ? settings.minSegments : undefined;
  }
}
