/** Two ends of a contour this close in x and in y are one node. */
export const NODE_TOLERANCE = 1e-6;

/** A drawn contour whose ends are closer than this is stroked without caps. */
export const CLOSED_STROKE_TOLERANCE = 0.0001;

/** A path whose contours all end this close to their starts counts as closed. */
export const CLOSED_PATH_TOLERANCE = 0.05;

/** Whether a flat list x0, y0, x1, y1, … of at least three points returns to its start. */
export function isClosedContour(points: ArrayLike<number>): boolean {
  const { length } = points;
  return (
    length >= 6 &&
    Math.abs(points[0] - points[length - 2]) < CLOSED_STROKE_TOLERANCE &&
    Math.abs(points[1] - points[length - 1]) < CLOSED_STROKE_TOLERANCE
  );
}
