import { registerResourceLoader } from '../../src/canvas/formats/resource-loaders';
import '../../src/canvas/formats/svg-import/load-svg';
import { createDisplayByType } from '../../src/canvas/model/kinds';
import { SceneNode } from '../../src/canvas/scene';
import { Matrix } from '../../src/geometry/matrix';
import { getPathBounds } from '../../src/geometry/path-bounds';
import { PathData } from '../../src/geometry/path-data';

function outlineOf(shape: Element): PathData {
  const read = (name: string) => Number(shape.getAttribute(name) ?? 0);
  const path = new PathData();
  if (shape.localName === 'path') path.addString(shape.getAttribute('d') ?? '');
  else if (shape.localName === 'rect') path.rect(read('x'), read('y'), read('width'), read('height'));
  else path.ellipse(read('cx'), read('cy'), read('rx') || read('r'), read('ry') || read('r'));
  for (let up: Element | null = shape; up; up = up.parentElement) {
    const [, values] = /matrix\(([^)]*)\)/.exec(up.getAttribute('transform') ?? '') ?? [];
    if (values) path.transform(new Matrix(...(values.split(/[\s,]+/).map(Number) as [])));
  }
  return path;
}

const outlinesOf = (drawing: Element) =>
  [...drawing.querySelectorAll('path, rect, ellipse, circle')].map(shape => ({ shape, path: outlineOf(shape) }));

/** Without a browser nobody measures and reads drawings. These are the application's own, which have only plain shapes. */
export function readOwnDrawings(): void {
  Object.assign(SVGSVGElement.prototype, {
    getBBox(this: SVGElement) {
      return getPathBounds(
        outlinesOf(this)
          .map(({ path }) => path.toString())
          .join(''),
        { isTight: true },
      );
    },
  });
  registerResourceLoader('svg', async resource => {
    const { source, scale = 1 } = resource as unknown as { source: Element; scale?: number };
    const result = new SceneNode();
    for (const { shape, path } of outlinesOf(source)) {
      const dPath = path.transform(new Matrix(scale, 0, 0, scale, 0, 0)).toString();
      const fillRule = shape.getAttribute('fill-rule') ?? undefined;
      const element = createDisplayByType('PATH', { dPath, fillRule });
      if (element) result.addChild(element as SceneNode);
    }
    return { result, lossFonts: new Set<string>() } as never;
  });
}
