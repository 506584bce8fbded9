import type { JobBounds } from '@/protocol/job-manifest';

export interface Size {
  width: number;
  height: number;
}

export interface FitOptions {
  paddingFactor?: number;
  distanceOverride?: number;
}

const FIELD_OF_VIEW = Math.PI / 4;
const NEAREST = 0.1;
/** Something as small as a point is shown as if it were so large, in millimetres. */
const SMALLEST = 1;

/** Of the view, at most, for what is fitted into it: the rest is for the legend and the buttons. */
const SHARE = { width: 0.86, height: 0.72 };

const clamp = (value: number, least: number, most: number) => Math.min(most, Math.max(least, value));

/** Looks straight down on the work area from a height in millimetres. */
export class GCodeCamera {
  x = 0;
  y = 0;
  height = 400;
  /** The greatest height; before anything is shown there is no need for more. */
  maxDistance = 200;
  /** What lies over the view from its top left corner on. */
  covered: Size = { width: 0, height: 0 };

  constructor(public size: Size) {}

  /** Pixels for a millimetre. */
  get scale(): number {
    return this.size.height / (2 * this.height * Math.tan(FIELD_OF_VIEW / 2));
  }

  /** Where the work area's origin lies, in pixels. */
  get origin(): { left: number; top: number } {
    const { size, x, y, scale } = this;
    return { left: size.width / 2 - x * scale, top: size.height / 2 - y * scale };
  }

  /** Fills the view, unless told how much room to leave. */
  fitToCenter(target: JobBounds, { paddingFactor, distanceOverride = 2 }: FitOptions = {}): void {
    const extent = Math.max(target.width, target.height, SMALLEST);
    const roomy = (extent * (paddingFactor ?? 2)) / Math.tan(FIELD_OF_VIEW);
    this.height = paddingFactor === undefined ? Math.min(roomy, this.closest(target)) : roomy;
    this.maxDistance = roomy * distanceOverride;
    this.x = target.x + target.width / 2;
    this.y = target.y + target.height / 2;
    if (paddingFactor === undefined) this.makeWay(target);
  }

  /** Nothing of the target stays below what covers the corner. */
  private makeWay({ x, y, width }: JobBounds): void {
    const { covered, size, origin } = this;
    const isHidden = origin.left + x * this.scale < covered.width && origin.top + y * this.scale < covered.height;
    if (!isHidden) return;
    const room = (size.width * (1 + SHARE.width)) / 2 - covered.width;
    if (room <= 0) return;
    this.height *= Math.max(1, (width * this.scale) / room);
    const overlap = covered.width - (this.origin.left + x * this.scale);
    this.x -= Math.max(0, overlap) / this.scale;
  }

  private closest({ width, height }: JobBounds): number {
    const { size } = this;
    const rows = (Math.max(width, SMALLEST) * size.height) / (size.width || 1) / SHARE.width;
    const visible = Math.max(rows, Math.max(height, SMALLEST) / SHARE.height);
    return visible / (2 * Math.tan(FIELD_OF_VIEW / 2));
  }

  /** Less than 1 goes nearer. The place below the given pixel stays where it is. */
  zoom(factor: number, at = { left: this.size.width / 2, top: this.size.height / 2 }): void {
    const before = this.placeAt(at);
    this.height = clamp(this.height * factor, NEAREST, this.maxDistance);
    const after = this.placeAt(at);
    this.x += before.x - after.x;
    this.y += before.y - after.y;
  }

  /** By pixels, as if the drawing were taken by hand. */
  pan(left: number, top: number): void {
    this.x -= left / this.scale;
    this.y -= top / this.scale;
  }

  private placeAt({ left, top }: { left: number; top: number }): { x: number; y: number } {
    const { origin, scale } = this;
    return { x: (left - origin.left) / scale, y: (top - origin.top) / scale };
  }
}
