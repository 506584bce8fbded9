import type { ExtractOptions } from '../../src/canvas/contracts';
import { getMatrixWithin } from '../../src/canvas/model/element-transform';
import { GraphicsNode, SceneNode, SpriteNode } from '../../src/canvas/scene';
import { Bounds } from '../../src/geometry/bounds';
import { Matrix } from '../../src/geometry/matrix';
import type { PointLike } from '../../src/geometry/point';
import { type IsShown, lay, pixelsOf } from './canvas-context';
import type { Pixels } from './png';

const isFilledAt = (mask: SceneNode, place: PointLike): boolean =>
  mask.containsPoint(mask.worldTransform.applyInverse(place)) || mask.children.some(child => isFilledAt(child, place));

/** What a printer fills. */
function fill(target: Pixels, node: GraphicsNode, place: Matrix, isShown: IsShown): void {
  const shapes = node.graphicsData.filter(({ fillStyle }) => fillStyle.visible);
  if (!shapes.length || !node.fillTintAlpha) return;
  const box = new Bounds();
  for (const { shape } of shapes) shape.addToBounds(box, place);
  const back = place.clone().invert();
  const colour = [node.fillTint >> 16, (node.fillTint >> 8) & 255, node.fillTint & 255, 255];
  for (let y = Math.max(0, Math.floor(box.minY)); y < Math.min(target.height, box.maxY); y++)
    for (let x = Math.max(0, Math.floor(box.minX)); x < Math.min(target.width, box.maxX); x++) {
      const from = back.apply({ x: x + 0.5, y: y + 0.5 });
      if (shapes.some(({ shape }) => shape.contains(from.x, from.y)) && isShown(x + 0.5, y + 0.5))
        target.data.set(colour, (y * target.width + x) * 4);
    }
}

/** Each picture below a node, as it would be drawn, and what is filled for a printer. Lines have no pixels here. */
export function drawPictures(node: SceneNode, { region, resolution = 1 }: ExtractOptions = {}): HTMLCanvasElement {
  const { x, y, width, height } = region ?? node.getLocalBounds();
  const [columns, rows] = [width, height].map(side => Math.max(1, Math.round(side * resolution))) as [number, number];
  const canvas = Object.assign(document.createElement('canvas'), { width: columns, height: rows });
  const frame = new Matrix(columns / width, 0, 0, rows / height, (-x * columns) / width, (-y * rows) / height);
  const draw = (one: SceneNode, around: readonly SceneNode[]) => {
    if (!one.visible || one.isMask) return;
    const masks = one.mask ? [...around, one.mask] : around;
    const isShown: IsShown = (x, y) => {
      const place = node.worldTransform.apply(frame.applyInverse({ x, y }));
      return masks.every(mask => isFilledAt(mask, place));
    };
    const source = one instanceof SpriteNode && one.picture?.resource ? pixelsOf(one.picture.resource) : undefined;
    const place = () => frame.clone().append(one === node ? new Matrix() : getMatrixWithin(one, node));
    if (source && one instanceof SpriteNode) {
      const fit = new Matrix(one.contentWidth / source.width, 0, 0, one.contentHeight / source.height, 0, 0);
      lay(pixelsOf(canvas), source, place().append(fit), isShown);
    }
    if (one instanceof GraphicsNode && (one as { isPrintView?: boolean }).isPrintView)
      fill(pixelsOf(canvas), one, place(), isShown);
    for (const child of one.childrenInDrawingOrder()) draw(child, masks);
  };
  draw(node, []);
  return canvas;
}
