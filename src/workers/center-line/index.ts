import { fitCubics } from '../fit-cubics';
import { findComponents } from './components';
import { evenLight, type Image } from './even-light';
import { joinLines } from './join-lines';
import { binarise, thinStrokes } from './thin-strokes';
import { type Line, traceLines } from './trace-lines';

/** Shows transparent pixels as paper. */
export function fixTransparentPix(image: Image): Image {
  const { data } = image;
  for (let i = 0; i < data.length; i += 4) if (data[i + 3] === 0) data.fill(255, i, i + 4);
  return image;
}

/** Squared pixels by which a curve may miss the line. */
const FIT_ERROR = 4;

function writeCurves(line: Line): string {
  const points = line.length >= 128 ? line.filter((_, i) => i % 4 < 2) : line;
  // A move keeps the columns of a curve's control points, empty; readers accept runs of blanks.
  return fitCubics(points, FIT_ERROR)
    .map(([x, y, ...curve]) => ` M     ${x} ${y} C ${curve.join(' ')}`)
    .join('');
}

/** The middle lines of a picture's dark strokes as path data. */
export function genCenterTrace(image: Image, threshold = 220): string {
  const { data, width, height } = evenLight(image, threshold);
  const grid = binarise(data, width, height, threshold);
  thinStrokes(grid, width, height);
  const lines = findComponents(grid, width, height).flatMap(component => traceLines(component, width));
  const path = joinLines(lines).map(writeCurves).join('');
  return path && ` ${path}`;
}
