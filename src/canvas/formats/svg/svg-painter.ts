/*
 * Paints SVG nodes onto a canvas in the order in which they are given. Bitmaps, and in direct mode
 * plain paths, are drawn at once; other nodes wait and are rendered together as one SVG document.
 * Whatever is drawn at once first flushes the waiting nodes, which keeps the stacking order.
 * Callers must await each draw and call finish at the end, or the last waiting nodes are missing
 * from the picture.
 */
import type { RectangleLike } from '@/geometry/rectangle';
import type { SceneElement } from '../../contracts';
import { loadSvgAsImage } from '../../model/images';
import { addTransform, parseSvgTransform } from '../../model/svg-transform';
import type { SvgNode } from '../../model/svg-hooks';
import type { BitmapShots } from './bitmap-shots';
import { writeSvgDocument } from './document';
import type { SvgExportOptions } from './element-data';
import type { SvgFrame } from './frame';
import { childNodes, serializeSvg } from './serialize';

/** Gradients and masks exist in a document only. */
function usesDefinitions({ attrs: { fill, stroke, mask } }: SvgNode): boolean {
  return [fill, stroke, mask].some(value => String(value ?? '').startsWith('url('));
}

/** Draws the nodes of an SVG document into a picture, one over the other. */
export class SvgPainter {
  readonly picture = document.createElement('canvas');
  readonly #context: CanvasRenderingContext2D;
  /** To be drawn together, by the browser. */
  #waiting: SvgNode[] = [];

  constructor(
    private readonly frame: SvgFrame,
    /** Grows while nodes are made. */
    private readonly defs: SvgNode[],
    private readonly shots: BitmapShots,
    private readonly options: SvgExportOptions & {
      /** Paths are drawn one by one, as far as they can be. */
      isDirect: boolean;
    },
  ) {
    // A canvas without width or height can't be drawn onto another, so each side has at least one
    // pixel.
    this.picture.width = Math.max(1, Math.round(frame.width));
    this.picture.height = Math.max(1, Math.round(frame.height));
    const context = this.picture.getContext('2d');
    if (!context) throw new Error('The picture could not be drawn');
    this.#context = context;
  }

  async draw(node: SvgNode, element: SceneElement): Promise<void> {
    if (node.tag === 'g') {
      const transform = node.attrs.transform as string | undefined;
      for (const child of childNodes(node)) {
        // A group isn't drawn itself: its transform moves to copies of its children, so the nodes
        // passed in keep their attributes. Nested groups collect transforms on the way down.
        const placed = transform ? addTransform({ ...child, attrs: { ...child.attrs } }, transform, true) : child;
        await this.draw(placed, element);
      }
    } else if (node.tag === 'image') {
      await this.finish();
      this.#goTo(node);
      const { x, y, width, height } = node.attrs as unknown as RectangleLike;
      this.#context.drawImage(this.shots.shoot(element, node), x, y, width, height);
    } else if (this.options.isDirect && !usesDefinitions(node)) {
      await this.finish();
      this.#goTo(node);
      this.#drawPath(node, element);
    } else this.#waiting.push(node);
  }

  /** Draws what still waits. */
  async finish(): Promise<void> {
    if (!this.#waiting.length) return;
    // The definitions are read only now, so they include those added since the nodes began to
    // wait.
    const content = serializeSvg([{ tag: 'defs', attrs: {}, children: this.defs }, ...this.#waiting]);
    this.#waiting = [];
    const { width: contentWidth, height: contentHeight, viewBox } = this.frame;
    const { styleChildren, svgProps } = this.options;
    const properties = { content, contentWidth, contentHeight, viewBox, styleChildren, svgProps, unit: 'px' };
    const image = await loadSvgAsImage(writeSvgDocument(properties));
    // An earlier direct drawing may have left its transform, while this image already covers the
    // whole picture.
    this.#context.resetTransform();
    this.#context.drawImage(image, 0, 0, this.picture.width, this.picture.height);
    URL.revokeObjectURL(image.src);
  }

  #goTo({ attrs: { transform } }: SvgNode): void {
    const { viewScale, viewBox } = this.frame;
    // Brings the view box's corner to the picture's: at scale 2 and corner 5 the shift is -10, so
    // 5 lands on 0.
    this.#context.setTransform(viewScale, 0, 0, viewScale, -viewBox[0] * viewScale, -viewBox[1] * viewScale);
    const matrix = parseSvgTransform(transform);
    if (matrix) this.#context.transform(matrix.a, matrix.b, matrix.c, matrix.d, matrix.tx, matrix.ty);
  }

  #drawPath(node: SvgNode, element: SceneElement): void {
    const context = this.#context;
    const { d, fill, stroke, 'fill-rule': fillRule } = node.attrs as Record<string, string | undefined>;
    // Nodes without path data, such as a rectangle, take the outline from their element.
    const outline = new Path2D(d ?? element.toPathString());
    if (fill && fill !== 'none') {
      context.fillStyle = fill;
      context.fill(outline, fillRule === 'evenodd' ? 'evenodd' : 'nonzero');
    }
    if (stroke && stroke !== 'none') {
      const { a, b } = context.getTransform();
      context.strokeStyle = stroke;
      // Cancels the scaling so that the stroke is one pixel wide: a view scale of 2 and an element
      // scale of 3 give 1/6. A transform that flattens the x axis to nothing would divide by zero,
      // hence the fallback.
      context.lineWidth = 1 / (Math.hypot(a, b) || this.frame.viewScale);
      context.stroke(outline);
    }
  }
}
