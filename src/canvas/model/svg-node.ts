import { arcEndpointToCenter, ellipseToCurves } from '@/geometry/arc';
import { isClosedContour } from '@/geometry/closed';
import { Matrix, type MatrixLike } from '@/geometry/matrix';
import { addRoundRect } from '@/geometry/round-rect';
import type { LineStyle, Picture } from '../scene';
import { PolygonElement } from './shapes/polygon-element';
import { getSvgLength, getSvgPoints } from './shapes/svg-lengths';

/** What an imported drawing shares between its nodes. */
export interface SceneContext {
  /** Don't load the other documents that the drawing refers to. */
  disableHrefSVGLoading?: boolean;
  [member: string]: unknown;
}

/** A gradient or pattern of an imported drawing, painted before the node is drawn. */
export interface PaintServer {
  resolvePaint(): void;
}

export interface LineTextureStyle extends Partial<Omit<LineStyle, 'texture' | 'matrix'>> {
  texture?: Picture | null;
  /** From the node's coordinates to the texture's. */
  matrix?: MatrixLike | null;
}

/** The vector node that imported SVG content is drawn into. */
export class SVGGraphicsNode extends PolygonElement {
  readonly context: SceneContext;
  readonly paintServers: PaintServer[] = [];

  constructor(context?: SceneContext | null) {
    super();
    this.context = context ?? { disableHrefSVGLoading: false };
    this.interactive = false;
  }

  /** The line of the shapes that follow; invisible without width. */
  lineTextureStyle(style: LineTextureStyle = {}): this {
    const { width = 0, alpha = 1, matrix, texture } = style;
    if (!(width > 0 && alpha > 0)) return this.lineStyle(0);
    return this.lineStyle({
      miterLimit: 10,
      color: texture ? 0xffffff : 0,
      ...style,
      width,
      alpha,
      matrix: matrix ? Matrix.from(matrix).invert() : null,
    });
  }

  /** An arc in centre form, angles in radians; it runs the way that `anticlockwise` says. */
  ellipticArc(
    cx: number,
    cy: number,
    rx: number,
    ry: number,
    startAngle: number,
    endAngle: number,
    xAxisRotation = 0,
    anticlockwise = false,
  ): this {
    const sweep = Math.abs(endAngle - startAngle) * (anticlockwise ? -1 : 1);
    const { startX, startY, curves } = ellipseToCurves(cx, cy, rx, ry, startAngle, sweep, xAxisRotation);
    const last = this.lastPoint;
    if (!last) this.moveTo(startX, startY);
    else if (Math.hypot(last.x - startX, last.y - startY) > 1e-9) this.lineTo(startX, startY);
    for (const [c1x, c1y, c2x, c2y, x, y] of curves) this.bezierCurveTo(c1x, c1y, c2x, c2y, x, y);
    return this;
  }

  /** An arc from the last point, as SVG's path command draws it; `anticlockwise` is its sweep flag turned round. */
  ellipticArcTo(
    x: number,
    y: number,
    rx: number,
    ry: number,
    xAxisRotation = 0,
    anticlockwise = false,
    largeArc = false,
  ): this {
    const from = this.lastPoint ?? { x: 0, y: 0 };
    if (!rx || !ry) return this.lineTo(x, y);
    const arc = arcEndpointToCenter(from.x, from.y, x, y, rx, ry, xAxisRotation, anticlockwise, largeArc);
    return this.ellipticArc(arc.cx, arc.cy, arc.rx, arc.ry, arc.startAngle, arc.endAngle, xAxisRotation, anticlockwise);
  }

  // ---- shapes of an imported drawing; lengths in pixels

  embedCircle(circle: Element): void {
    const [cx, cy, r] = ['cx', 'cy', 'r'].map(name => getSvgLength(circle, name));
    this.drawCircle(cx, cy, r);
    this.isClosePath = true;
  }

  embedEllipse(ellipse: Element): void {
    const [cx, cy, rx, ry] = ['cx', 'cy', 'rx', 'ry'].map(name => getSvgLength(ellipse, name));
    this.finishPath();
    this.ellipticArc(cx, cy, rx, ry, 0, Math.PI * 2);
    this.closePath();
    this.isClosePath = true;
  }

  embedLine(line: Element): void {
    const [x1, y1, x2, y2] = ['x1', 'y1', 'x2', 'y2'].map(name => getSvgLength(line, name));
    this.moveTo(x1, y1).lineTo(x2, y2);
    this.isClosePath = false;
  }

  embedRect(rect: Element, _options?: object): void {
    const [x, y, width, height] = ['x', 'y', 'width', 'height'].map(name => getSvgLength(rect, name));
    const own = (name: string) => (rect.hasAttribute(name) ? getSvgLength(rect, name) : undefined);
    const rx = own('rx') ?? own('ry') ?? 0;
    const ry = own('ry') ?? rx;
    if (!rx || !ry) this.drawRect(x, y, width, height);
    else {
      this.finishPath();
      addRoundRect(this, x, y, width, height, rx, ry);
    }
    this.isClosePath = true;
  }

  embedPolygon(polygon: Element): void {
    if (this.#drawPoints(polygon, true)) this.isClosePath = true;
  }

  embedPolyline(polyline: Element): void {
    const points = this.#drawPoints(polyline, false);
    if (!points) return;
    const { length } = points;
    this.isClosePath = length >= 4 && points[0] === points[length - 2] && points[1] === points[length - 1];
  }

  #drawPoints(element: Element, close: boolean): number[] | undefined {
    if (!element.hasAttribute('points')) return undefined;
    const points = getSvgPoints(element);
    this.exportOption = { ...this.exportOption, removeSamePoint: false };
    if (points.length >= 2) this.drawPolygon(points, close && !isClosedContour(points));
    return points;
  }

  override prepareDrawing(): void {
    for (const server of this.paintServers) server.resolvePaint();
    super.prepareDrawing();
  }
}

const documents = new Map<string, Promise<Element>>();

/**
 * The root element of another SVG document of the page's own origin, fetched once for all its fragments. Drawings come
 * from anywhere, so other origins are refused.
 */
export function fetchSvgDocument(url: string): Promise<Element> {
  const { origin, host, pathname, href } = new URL(url, document.baseURI);
  if (origin !== location.origin) return Promise.reject(new Error('Drawings may only refer to their own document'));
  const key = host + pathname;
  let root = documents.get(key);
  if (!root) {
    root = fetch(href)
      .then(async response => {
        if (!response.ok) throw new Error(`The drawing could not be loaded (${response.status})`);
        return new DOMParser().parseFromString(await response.text(), 'image/svg+xml').documentElement;
      })
      .catch(error => {
        documents.delete(key);
        throw error;
      });
    documents.set(key, root);
  }
  return root;
}
