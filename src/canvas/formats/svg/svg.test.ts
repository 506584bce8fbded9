/*
 * Checks the SVG export from the smallest parts to whole documents: serializer, frame, element
 * attributes, stroke masks, documents and outline paths. Real elements are built from short
 * records, while the canvas is a bare object that borrows the export methods. Stroke widths are
 * given in points and expected in millimetres, at 25.4 / 72 each. The path library is loaded once
 * before the tests run.
 */
import { beforeAll, describe, expect, it, vi } from 'vitest';
import { loadPathKitForTests } from '../../../../tests/helpers/load-path-kit';
import { GradientType, PaintType } from '../../enums';
import { createDisplayByType, registerElementKind } from '../../model/kinds';
import { PathElement } from '../../model/path-element';
import { CircleElement, PenElement, RectElement } from '../../model/shapes';
import { addTransform, parseSvgTransform } from '../../model/svg-transform';
import type { SvgNode } from '../../model/svg-hooks';
import type { QCanvas } from '../../q-canvas/q-canvas';
import { SceneNode } from '../../scene';
import { CanvasSvgMixin, createSvgFrame, serializeSvg, toPath } from './';

// The last test creates an element by its type name, which needs this registration.
registerElementKind('PATH', record => new PathElement(null, record));
beforeAll(loadPathKitForTests);

const SQUARE = 'M0 0L10 0L10 10L0 10Z';
/**
 * The record is spread last and replaces whole entries: passing a fill drops the blue one, colour
 * and visibility included.
 */
const print = (record = {}) =>
  new PathElement(null, { dPath: SQUARE, viewType: 'print', fill: { visible: true, color: 0xff }, ...record });

function fakeCanvas(...elements: PathElement[] | any[]): QCanvas {
  const viewport = Object.assign(new SceneNode(), { worldWidth: 100, worldHeight: 80 });
  for (const element of elements) viewport.addChild(element);
  const canvas = { viewport, finishCurMode: vi.fn(), getViewportDisplayObjects: () => elements };
  // Swapping the prototype lets the export methods run on an object that holds only what is listed
  // above.
  return Object.setPrototypeOf(canvas, CanvasSvgMixin.prototype);
}

describe('serializer', () => {
  it('leaves out empty values and keeps false and 0', () => {
    const node = {
      tag: 'a',
      attrs: { b: '', c: null, d: 0, e: false, f: '<"&' },
      children: ['x', { tag: 'i', attrs: {} }],
    };
    // Empty text and null vanish, 0 and false stay. The child x is text and is joined to the next
    // child by a line break.
    expect(serializeSvg(node as SvgNode)).toBe('<a d="0" e="false" f="&lt;&quot;&amp;">x\n<i></i></a>');
  });
});

describe('frame', () => {
  const box = { x: 10, y: 20, width: 40, height: 20 };
  // In the third row padding leaves 80 by 80, into which 40 by 20 fits at scale 2. The margin is
  // 10 / 2 = 5 units and 20 units of height are spare, half of them above: y is 20 - 5 - 10 = 5,
  // and x is 10 - 5 = 5.
  it.each([
    [{}, { width: 40, height: 20, viewBox: [10, 20, 40, 20], viewScale: 1 }],
    [{ width: 80 }, { width: 80, height: 40, viewBox: [10, 20, 40, 20], viewScale: 2 }],
    [
      { width: 100, height: 100, padding: 10 },
      { width: 100, height: 100, viewBox: [5, 5, 50, 30], viewScale: 2 },
    ],
    [{ clipBox: { x: 10, width: 10 } }, { width: 10, height: 20, viewBox: [20, 20, 10, 20] }],
  ])('%j', (options, expected) => {
    // Only the named properties are compared, so the last row can leave out the view scale.
    expect(createSvgFrame(box, options)).toMatchObject(expected);
  });
});

describe('elements', () => {
  const attributesOf = (element: PathElement, options = {}) =>
    (element.getSVGData({ fractionPrecision: 6, ...options }) as SvgNode).attrs;

  it('wear their layer colour in the laser view', () => {
    const element = new PathElement(null, { dPath: SQUARE, layerColor: '#fe0002', isFill: true });
    // The element is marked as filled, yet without an export mode it gets an outline only.
    expect(attributesOf(element)).toMatchObject({ stroke: '#fe0002', fill: 'none', 'data-view-type': 'laser' });
    expect(attributesOf(element, { fillStrokeExportMode: 'as-is' })).toMatchObject({ fill: '#fe0002', stroke: 'none' });
  });

  it('wear their style in the print view, defaults left out', () => {
    const attributes = attributesOf(print());
    // The record names no stroke, so colour and width come from defaults: 1 point is about 0.353
    // mm.
    expect(attributes).toMatchObject({ fill: '#0000ff', stroke: '#000000', 'stroke-width': 25.4 / 72 });
    for (const name of ['fill-opacity', 'stroke-linecap', 'stroke-miterlimit', 'data-stroke-width', 'mask'])
      expect(attributes).not.toHaveProperty(name);
  });

  // The last number counts the mask's children: the path alone inside, a rectangle and the path
  // outside.
  it.each([
    [0, 'inside', 1],
    [1, 'outside', 2],
  ])('get a mask for a stroke aligned %d', (alignment, side, children) => {
    const defsChildren: SvgNode[] = [];
    // With the fill hidden the export is a single path, so the stroke's attributes can be read
    // from the node itself.
    const element = print({ stroke: { alignment }, fill: { visible: false } });
    const node = element.exportAsSVGPath({ tryMergeFillAndStroke: true, defsChildren });
    expect(defsChildren).toHaveLength(1);
    expect(defsChildren[0].attrs.id).toBe(`obj-${element.id}-stroke-mask-${side}`);
    expect(defsChildren[0].children).toHaveLength(children);
    // The stroke is twice its nominal width, because the mask hides half of it.
    expect(node.attrs).toMatchObject({ 'data-stroke-alignment': alignment, 'stroke-width': (2 * 25.4) / 72 });
  });

  it.each([0, 1])('draw the stroke of a line on it, aligned %d too', alignment => {
    const defsChildren: SvgNode[] = [];
    const element = print({ dPath: 'M0 0L10 5', stroke: { alignment }, fill: { visible: false } });
    const { attrs } = element.exportAsSVGPath({ tryMergeFillAndStroke: true, defsChildren });
    // An open line encloses nothing, so the width stays single and neither a mask nor a definition
    // is made.
    expect([attrs['stroke-width'], attrs.mask, defsChildren.length]).toEqual([25.4 / 72, undefined, 0]);
  });

  it('keep the stroke of a closed pen in one piece, as it is drawn', () => {
    // Gives the triangle (0, 0), (20, 10), (10, 20).
    const points = [0, 20, 10].map((x, i) => ({ x, y: i * 10 }));
    const pen = new PenElement({
      points,
      isClosePath: true,
      viewType: 'print',
      stroke: { width: 9 },
      scale: { x: 2, y: 1 },
    });
    pen.getStrokeBounds();
    const { children } = pen.exportAsSVGPath({}) as { children?: SvgNode[] } & SvgNode;
    // In a group the stroke is the last child; otherwise the exported node carries it.
    const { d, transform } = (children?.at(-1) ?? pen.exportAsSVGPath({})).attrs as Record<string, string>;
    expect(d).toMatch(/Z$/);
    // The pen's scale of 2 must not show up in the transform, where it would stretch the stroke as
    // well.
    expect(parseSvgTransform(transform)).toMatchObject({ a: 1, d: 1 });
  });

  it('become one path, or two with a gradient', () => {
    const options = { tryMergeFillAndStroke: true, defsChildren: [] as SvgNode[] };
    expect(print().exportAsSVGPath(options)).toMatchObject({
      tag: 'path',
      attrs: { fill: '#0000ff', stroke: '#000000' },
    });
    // The stops are listed backwards on purpose: the output below has to start with offset 0.
    const gradient = {
      type: GradientType.LINEAR,
      angle: 90,
      stops: [
        { color: 0xff, alpha: 0.5, offset: 1 },
        { color: 0, alpha: 1, offset: 0 },
      ],
    };
    // A gradient spans the box of what it paints, and here fill and stroke are written as separate
    // paths.
    const shaded = print({ fill: { paintType: PaintType.GRADIENT, visible: true, gradient } });
    const group = shaded.exportAsSVGPath(options);
    expect(group).toMatchObject({
      tag: 'g',
      children: [{ attrs: { class: 'fill-path' } }, { attrs: { class: 'stroke-path', fill: 'none' } }],
    });
    // The turn is made about the middle of the box, and the opaque stop is written without an
    // opacity.
    expect(serializeSvg(options.defsChildren)).toContain(
      'gradientTransform="translate(0.5,0.5) rotate(90) translate(-0.5,-0.5)"><stop offset="0" stop-color="#000000">',
    );
  });

  it('keep their fill out of the mask of an outer stroke', () => {
    const node = print({ stroke: { alignment: 1 } }).exportAsSVGPath({ tryMergeFillAndStroke: true });
    // The outer mask blacks out the inside of the shape, so on a shared path it would hide the
    // fill too.
    const [fill, stroke] = node.children as SvgNode[];
    expect(fill.attrs).not.toHaveProperty('mask');
    expect(stroke.attrs).toHaveProperty('mask');
  });

  it('draw strokes wider than themselves along straight lines', () => {
    // The curve rises only 1 mm, half the height of its control point, while 10 points of stroke
    // are about 3.5 mm wide.
    const curved = print({ dPath: 'M0 0Q10 2 20 0', stroke: { width: 10 } });
    const options = { tryMergeFillAndStroke: true };
    expect(curved.exportAsSVGPath(options).attrs.d).not.toContain('Q');
    expect(curved.exportAsSVGPath({ ...options, convertStrokeOversizePath: false }).attrs.d).toContain('Q');
  });
});

describe('documents', () => {
  it('hold the elements in their order, with a frame in millimetres', () => {
    // The rectangle is passed first but has the higher zOrder, so the circle must come before it
    // in the document.
    const rect = new RectElement({ type: 'RECT', width: 30, height: 20, x: 5, y: 5, zOrder: 2 });
    const circle = new CircleElement({ type: 'CIRCLE', width: 10, height: 10, scale: { x: 1, y: 1 }, zOrder: 1 });
    const { data, objTypeCounts } = fakeCanvas(rect, circle).exportSVG();
    expect(objTypeCounts).toEqual({ RECT: 1, CIRCLE: 1 });
    expect(data).toMatch(/^<\?xml version="1.0"\?>\n<!-- Created with Qarro Loomwork \(.*\) -->\n<svg /);
    // The s flag lets the dots run across line breaks between the elements.
    expect(data).toMatch(/width="[\d.]+mm".* viewBox="[^"]+"><style><\/style><circle .*<rect /s);
  });

  it('skip elements that fail, and those outside the work area on request', async () => {
    // Keeps the expected warning out of the test output and records it for the check below.
    const log = vi.spyOn(console, 'warn').mockImplementation(() => {});
    const broken = print();
    // Replaces the method on this one element, so the others still export normally.
    broken.exportAsSVGPath = () => {
      throw new Error('no');
    };
    // The work area is 100 by 80, so x 500 lies well beyond it.
    const outside = print({ x: 500 });
    const canvas = fakeCanvas(broken, outside, print());
    const text = await canvas.exportCanvasThumbnail({ bitmapExtra: { enabled: false } });
    // Of three elements one fails and one lies outside, which leaves a count of 1. Only the
    // failing one is reported by its id.
    expect(text).toMatchObject({ objTypeCounts: { PATH: 1 }, failed: [{ id: broken.id }] });
    expect(log).toHaveBeenCalledWith('ignore error when iterate SVG', expect.any(Error));
    log.mockRestore();
  });
});

describe('outline paths', () => {
  it('give the outline, its box, or its turned box', async () => {
    const element = new PathElement(null, { dPath: 'M0 0L10 0L10 10Z', angle: 90 });
    // Adding returns the child, hence the step back to its parent.
    const relativeObj = new SceneNode().addChild(element).parent!;
    expect((await toPath(element)).toString()).toBe('M0,0L10,0L10,10Z');
    // A quarter turn sends (10, 10) to (-10, 10), so the upright box starts at -10.
    expect((await toPath(element, { relativeObj, pathType: 'bounds' })).getApproximateBounds().bounds.minX).toBeCloseTo(
      -10,
    );
    const turned = await toPath(element, { relativeObj, pathType: 'path-rotated-box' });
    // A box is one move, three lines and a close.
    expect(turned.commands).toHaveLength(5);
    expect(turned.getApproximateBounds().bounds.maxY).toBeCloseTo(10);
  });

  it('add the stroke', async () => {
    // 72 points are 25.4 mm, and half of that lies beyond the edge at 0.
    const path = await toPath(print({ stroke: { width: 72 } }), { withStroke: true, pathType: 'bounds' });
    expect(path.getApproximateBounds().bounds.minX).toBeCloseTo(-12.7, 3);
  });
});

describe('small routines', () => {
  it('write and read parts of documents', () => {
    // The added transform stands behind the existing one and so acts on the points first.
    expect(addTransform({ tag: 'a', attrs: { transform: 'translate(1)' } }, 'scale(2)').attrs.transform).toBe(
      'translate(1) scale(2)',
    );
    // The shift stays 10 and 5 because the scale acts before it; in the opposite order it would be
    // 20 and 10.
    expect(parseSvgTransform('translate(10, 5) scale(2)')).toMatchObject({ a: 2, tx: 10, ty: 5 });
    // The painter relies on undefined here to skip nodes without a usable transform.
    expect(parseSvgTransform('none')).toBeUndefined();
    expect(createDisplayByType('PATH', { dPath: SQUARE })).toBeInstanceOf(PathElement);
  });
});
