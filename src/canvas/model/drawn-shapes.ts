/*
 * Collects the shapes that a graphics node draws and replays them as commands on a path.
 */
import type { PathData } from '@/geometry/path-data';
import { Verb, VERB_SIZE, type GraphicsNode, type ShapePath } from '../scene';

/** Every shape once, though two entries may draw it. */
export function shapesOf(node: GraphicsNode): Set<ShapePath> {
  return new Set(node.graphicsData.map(data => data.shape));
}

export function addShape(path: PathData, { verbs, coordinates: c }: ShapePath): void {
  // Index of the current verb's first coordinate. It moves on by the size of each verb, so a wrong
  // size would shift all later points.
  let i = 0;
  for (const verb of verbs) {
    if (verb === Verb.Move) path.moveTo(c[i], c[i + 1]);
    else if (verb === Verb.Line) path.lineTo(c[i], c[i + 1]);
    else if (verb === Verb.Quad) path.quadraticCurveTo(c[i], c[i + 1], c[i + 2], c[i + 3]);
    else if (verb === Verb.Cubic) path.bezierCurveTo(c[i], c[i + 1], c[i + 2], c[i + 3], c[i + 4], c[i + 5]);
    else path.closePath();
    i += VERB_SIZE[verb];
  }
}
