import { Matrix } from '@/geometry/matrix';
import { PathData, type PathDataOptions } from '@/geometry/path-data';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import { GraphicsNode, Verb, VERB_SIZE, type SceneNode, type ShapePath } from '../scene';

/** The circle element draws its shape this much larger and scales itself down. */
export const CIRCLE_SMOOTH_FACTOR = 100;

interface SvgShape {
  getSVGShapeAttrs(): Record<string, any>;
}

const BUILDERS: Record<string, (path: PathData, element: any) => void> = {
  [DISPLAY_TYPE.LINE]: (path, line: SvgShape) => {
    const { x1, y1, x2, y2 } = line.getSVGShapeAttrs();
    path.moveTo(x1, y1);
    path.lineTo(x2, y2);
  },
  [DISPLAY_TYPE.RECT]: (path, rect: SvgShape) => {
    const { x, y, width, height, rx, ry } = rect.getSVGShapeAttrs();
    if (rx && ry) path.roundRect(x, y, width, height, [rx, ry]);
    else path.rect(x, y, width, height);
  },
  [DISPLAY_TYPE.CIRCLE]: (path, circle: SvgShape & SceneNode) => {
    const { r, rx = r, ry = r } = circle.getSVGShapeAttrs();
    // As large as it is shown: the number of its curves, and so of its nodes, follows from that.
    const [scaleX, scaleY] = [Math.abs(circle.scale.x) || 1, Math.abs(circle.scale.y) || 1];
    const [x, y] = [rx * CIRCLE_SMOOTH_FACTOR * scaleX, ry * CIRCLE_SMOOTH_FACTOR * scaleY];
    const shown = new PathData(path.options);
    shown.ellipse(x, y, x, y);
    shown.transform(new Matrix().scale(1 / scaleX, 1 / scaleY)).forEachCommand(command => path.addCommand(command));
  },
  [DISPLAY_TYPE.PEN]: (path, pen: SvgShape & SceneNode) => {
    path.addString(pen.getSVGShapeAttrs().d ?? '');
    // Without a close, a stroke would get two ends there instead of a corner.
    if (pen.isClosePath && path.commandCount) path.closePath();
  },
  [DISPLAY_TYPE.PATH]: (path, element: { pathData?: PathData; dPath?: string }) => {
    if (element.pathData?.commands.length) for (const command of element.pathData.commands) path.addCommand(command);
    else path.addString(element.dPath ?? '');
  },
  [DISPLAY_TYPE.TEXT]: (path, text: SceneNode & { computedSVG?: readonly SceneNode[] }) => {
    for (const glyph of text.computedSVG ?? text.children)
      path.addString((glyph as { dPath?: string }).dPath ?? '', glyph.localTransform);
  },
};

/** The outline of any element, in its own coordinates; empty when it has none. */
export function elementToPathData(
  element: SceneNode,
  options?: Partial<PathDataOptions>,
  path = new PathData(options?.unArc === undefined ? undefined : { unArc: options.unArc }),
): PathData {
  const build = Object.hasOwn(BUILDERS, element.type) ? BUILDERS[element.type] : undefined;
  if (build) build(path, element);
  else if (element instanceof GraphicsNode) for (const shape of shapesOf(element)) addShape(path, shape);
  else if (element.isSprite) {
    const { x, y, width, height } = element.getLocalBounds();
    path.rect(x, y, width, height);
  }
  return path;
}

/** Every shape once, though two entries may draw it. */
export function shapesOf(node: GraphicsNode): Set<ShapePath> {
  return new Set(node.graphicsData.map(data => data.shape));
}

export function addShape(path: PathData, { verbs, coordinates: c }: ShapePath): void {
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
