import type { PathFillRule } from '@/geometry/path-kit';
import type { QGraphic } from '../../model/graphic';
import type { PathElement } from '../../model/path-element';
import { CircleElement, LineElement, RectElement } from '../../model/shapes';
import { getSvgPoints } from '../../model/shapes/svg-lengths';
import { resolveRectCornerRadii } from '../../model/svg-import';

export interface PathSettings {
  newPath: () => PathElement;
  /** Paths larger than this, in units of the drawing, are stored smaller. */
  maxSize: number;
}

function embedded<Node>(node: Node, embed: (node: Node) => void): Node {
  embed(node);
  return node;
}

/** The canvas element for a basic shape, in the shape's own coordinates. */
export function newShapeNode(
  element: SVGGraphicsElement,
  style: CSSStyleDeclaration,
  { newPath, maxSize }: PathSettings,
): QGraphic | undefined {
  const fillRule = style.fillRule as PathFillRule;
  const path = (embed: (node: PathElement) => void) => {
    const node = embedded(newPath(), embed);
    node.originStrokeLocalBounds.copyFrom(node.getLocalBounds());
    return node;
  };
  switch (element.localName) {
    case 'circle':
      return embedded(new CircleElement(), circle => circle.embedCircle(element));
    case 'ellipse':
      return embedded(new CircleElement(), circle => circle.embedEllipse(element));
    case 'line':
      return embedded(new LineElement(), line => line.embedLine(element));
    case 'polyline':
      return getSvgPoints(element).length === 4
        ? embedded(new LineElement(), line => line.embedPolyline(element))
        : path(node => node.embedPoly(element, fillRule));
    case 'polygon':
      return path(node => node.embedPoly(element, fillRule));
    case 'rect': {
      const { rx, ry } = resolveRectCornerRadii(style);
      return rx === ry
        ? embedded(new RectElement(), rect => rect.embedRect(element, { r: rx }))
        : path(node => node.embedRect(element, { rx, ry, fillRule }));
    }
    case 'path':
      return path(node => node.embedPath(element, fillRule, { maxSize }));
    default:
      return undefined;
  }
}
