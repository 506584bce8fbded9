/*
 * Turns flat lists of x and y into one triangle mesh, either of the area that the contours enclose
 * or of a line along them. For a line, each contour or dash is appended to the same two arrays,
 * which become typed arrays at the end.
 */
import { buildLine } from 'pixi.js';
import { dashPolyline, validDashArray } from '@/geometry/dashes';
import { triangulate, type Triangles } from '@/geometry/triangulate';
import type { LineStyle, ShapePath } from '..';

/** What of a line's style decides about its form. */
export type LineForm = Pick<
  LineStyle,
  'width' | 'cap' | 'join' | 'miterLimit' | 'alignment' | 'dashArray' | 'dashOffset'
>;

export interface TriangleRequest {
  contours: Float64Array[];
  fillRule: ShapePath['fillRule'];
  /** Cuts the line along the contours instead of what they enclose. */
  line?: LineForm;
}

/**
 * At least three points are needed: 0,0, 10,0, 10,10, 0,0 has its last point at index 6 and is
 * closed, while two equal points, with index 2, are not.
 */
export function returnsToStart(points: Float64Array): boolean {
  const last = points.length - 2;
  return last > 2 && points[0] === points[last] && points[1] === points[last + 1];
}

/** PixiJS cuts round corners off, too, where a mitre would be too long. */
export function miterLimitOf({ join, miterLimit }: Pick<LineForm, 'join' | 'miterLimit'>): number {
  return join === 'round' ? Number.MAX_SAFE_INTEGER : miterLimit;
}

export function cutTriangles({ contours, fillRule, line }: TriangleRequest): Triangles {
  if (!line) return triangulate(contours, fillRule);
  const { width, cap, join, dashArray, dashOffset } = line;
  // The alignment is mirrored: 0.25 goes in as 0.75, and 0.5 stays centred.
  const style = { width, cap, join, miterLimit: miterLimitOf(line), alignment: 1 - line.alignment };
  const isDashed = validDashArray(dashArray).length > 0;
  const positions: number[] = [];
  const indices: number[] = [];
  for (const points of contours) {
    const closed = returnsToStart(points);
    // A dash is built as an open line with caps, even on a closed contour; only the dashing itself
    // learns of the closing.
    if (isDashed)
      for (const dash of dashPolyline(points, { dashArray, dashOffset, closed }))
        buildLine(dash, style, false, false, positions, indices);
    else buildLine(Array.from(points), style, false, closed, positions, indices);
  }
  return { positions: new Float32Array(positions), indices: new Uint32Array(indices) };
}
