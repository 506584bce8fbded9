import { Matrix } from '@/geometry/matrix';
import { PathData } from '@/geometry/path-data';
import { readSvgPaints, type SvgPaint } from '../../model/svg-import';
import { areaOf, combineAreas } from './areas';
import type { ClipReading } from './clip';
import { isHidden, isSilent, outlineOf, ownMatrix, strokeArea } from './outlines';

const WHITE = 0xffffff;

/** What the shapes of a mask leave to be seen, one after another. */
class MaskArea {
  shown = new PathData();
  readonly #isAlpha: boolean;

  constructor(
    mask: Element,
    private readonly reading: ClipReading,
  ) {
    this.#isAlpha = getComputedStyle(mask).getPropertyValue('mask-type') === 'alpha';
  }

  /** False when the element does more than show or hide an area. */
  add(element: Element, around: Matrix): boolean {
    const style = getComputedStyle(element);
    if (style.display === 'none') return true;
    if (Number(style.opacity) !== 1 || style.clipPath !== 'none' || style.filter !== 'none') return false;
    const matrix = around.clone().append(ownMatrix(style));
    if (element.localName === 'g') return [...element.children].every(child => this.add(child, matrix));
    if (isHidden(style) || isSilent(element)) return true;
    const outline = outlineOf(element, style);
    if (!outline || !this.reading.affords(outline)) return false;
    const { fill, stroke } = readSvgPaints(element as SVGGraphicsElement, style);
    const filled = () => areaOf(outline.clone().transform(matrix), style.fillRule);
    const lined = () => areaOf(strokeArea(outline, style).transform(matrix), 'nonzero');
    return this.#paint(fill, style.fillOpacity, filled) && this.#paint(stroke, style.strokeOpacity, lined);
  }

  #paint(paint: SvgPaint, opacity: string, read: () => PathData): boolean {
    if (paint.kind === 'none') return true;
    if (paint.kind !== 'colour' || paint.alpha !== 1 || Number(opacity) !== 1) return false;
    const shows = this.#isAlpha || paint.color === WHITE;
    if (!shows && paint.color !== 0) return false;
    const area = read();
    if (!this.reading.affords(this.shown, area)) return false;
    this.shown = combineAreas(this.shown, area, shows ? 'UNION' : 'DIFFERENCE');
    return true;
  }
}

/** A mask of opaque white and black shapes is a clip by another name; any other one is more than elements can show. */
export const readMask = (source: Element, reading: ClipReading): PathData | undefined =>
  reading.areaOnce(source, () => {
    const mask = new MaskArea(source, reading);
    return [...source.children].every(child => mask.add(child, new Matrix())) ? mask.shown : undefined;
  });
