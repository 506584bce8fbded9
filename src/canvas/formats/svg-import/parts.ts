import { Bounds } from '@/geometry/bounds';
import { linesWithin } from '@/geometry/lines-within';
import type { Matrix } from '@/geometry/matrix';
import { PathData } from '@/geometry/path-data';
import { NO_PAINT, readSvgPaints, type SvgPaints } from '../../model/svg-import';
import { areaOf, boxOf, combineAreas } from './areas';
import type { Clip, ClipReading } from './clip';
import { nearOf } from './near';
import { flattenOutline, outlineOf, strokeArea } from './outlines';
import { dashLines, isDashed } from './svg-dashes';

/** A part of a shape that becomes an element of its own, in the shape's units. */
export interface ShapePart {
  dPath: string;
  fillRule?: string;
  paints: SvgPaints;
}

interface Cut {
  paints: SvgPaints;
  clip: Clip | undefined;
  reading: ClipReading;
  /** From the shape's units to those of the drawing. */
  matrix: Matrix;
  /** Millimetres for each unit of the drawing. */
  scale: number;
  /** Lines are seen in a form that no line of the canvas has. */
  linesAsAreas: boolean;
  /** Where the line lies over the area, only the line is seen. */
  isSeeThrough: boolean;
}

const HAIR = 1e-3;

/** Those of which something may be seen. Away from a small clip there may be thousands, which are much work. */
function linesNear(area: PathData, lines: number[][], { strokeWidth, strokeMiterlimit }: CSSStyleDeclaration) {
  const box = boxOf(area).pad((Number.parseFloat(strokeWidth) * Math.max(2, Number.parseFloat(strokeMiterlimit))) / 2);
  return lines.filter(line => {
    const { minX, minY, maxX, maxY } = new Bounds().addPoints(line);
    return maxX >= box.left && minX <= box.right && maxY >= box.top && minY <= box.bottom;
  });
}

const toPath = (lines: readonly number[][]) =>
  new PathData().addString(lines.map(line => `M${line.join(' ')}`).join(''));

/** A shape while it is taken apart. */
class Division {
  readonly parts: ShapePart[] = [];
  /** What clips leave of the shape's surroundings, in its units. */
  readonly #seen: PathData | undefined;
  readonly #isSeeThrough: boolean;
  /** Millimetres for each unit of the shape. */
  readonly #size: number;

  constructor(
    private readonly element: SVGGraphicsElement,
    private readonly style: CSSStyleDeclaration,
    private readonly outline: PathData,
    private readonly cut: Cut,
  ) {
    const { clip, matrix, paints, reading, linesAsAreas, isSeeThrough } = cut;
    this.#size = cut.scale * Math.sqrt(Math.abs(matrix.determinant));
    const reach = clip && linesAsAreas && paints.stroke.kind !== 'none' ? strokeArea(outline, style) : outline;
    const seen = clip && nearOf(clip.path.clone().transform(matrix.clone().invert()), reach);
    const isTooMuch = (seen || isSeeThrough) && !reading.affords(outline, ...(seen ? [seen] : []));
    if (isTooMuch) reading.omit(seen ? 'clip' : 'effect');
    this.#seen = isTooMuch ? undefined : seen;
    this.#isSeeThrough = isSeeThrough && !isTooMuch;
  }

  /** `band` is the area that the line covers. */
  addFill(band?: PathData): void {
    const { outline, style } = this;
    if (this.cut.paints.fill.kind === 'none') return;
    if (band && this.#isSeeThrough) {
      const besides = combineAreas(areaOf(outline, style.fillRule), band, 'DIFFERENCE');
      this.#add(this.#within(besides), 'fill');
    } else if (this.#seen) this.#add(this.#within(areaOf(outline, style.fillRule)), 'fill');
    else this.#add(outline, 'fill', { fillRule: style.fillRule });
  }

  /** The area that the line covers. Its contours may overlap where nothing is to be cut off. */
  lineBand(): PathData {
    const stroke = strokeArea(isDashed(this.style) ? toPath(this.#lines()) : this.outline, this.style);
    return this.#seen || this.#isSeeThrough ? areaOf(stroke, 'nonzero') : stroke;
  }

  addBand(band: PathData): void {
    this.#add(this.#within(band), 'stroke', { as: 'fill' });
  }

  addLines(): void {
    const { reading } = this.cut;
    const lines = this.#lines();
    const spend = (edges: number) => reading.spend(edges);
    const tolerance = HAIR / this.#size;
    const found = this.#seen ? linesWithin(lines, flattenOutline(this.#seen, this.#size), { tolerance, spend }) : lines;
    if (!found) reading.omit('clip');
    this.#add(toPath(found ?? lines), 'stroke');
  }

  /** Those that the line is drawn along, or its dashes. */
  #lines(): number[][] {
    const { element, style, cut } = this;
    const whole = flattenOutline(this.outline, this.#size);
    const lines = isDashed(style) ? dashLines(whole, element, style, cut.reading) : whole;
    return this.#seen ? linesNear(this.#seen, lines, style) : lines;
  }

  #within(area: PathData): PathData {
    return this.#seen ? combineAreas(area, this.#seen, 'INTERSECT') : area;
  }

  #add(
    path: PathData,
    kind: keyof SvgPaints,
    { as = kind, fillRule }: { as?: keyof SvgPaints; fillRule?: string } = {},
  ): void {
    const dPath = path.toString();
    if (!dPath) return;
    const { paints } = this.cut;
    // Gradients are stored by the box of what they paint.
    const own = paints[kind].kind === 'gradient' ? readSvgPaints(this.element, this.style, boxOf(path)) : paints;
    this.parts.push({ dPath, fillRule, paints: { fill: NO_PAINT, stroke: NO_PAINT, [as]: own[kind] } });
  }
}

/**
 * The area and the lines of a shape apart, for one whose lines are dashed or that is seen through clips: no line may run
 * where a clip ends.
 */
export function partsOfShape(element: SVGGraphicsElement, style: CSSStyleDeclaration, cut: Cut): ShapePart[] {
  const outline = outlineOf(element, style);
  if (!outline || !cut.matrix.determinant) return [];
  const division = new Division(element, style, outline, cut);
  const hasLine = cut.paints.stroke.kind !== 'none';
  const band = hasLine && cut.linesAsAreas ? division.lineBand() : undefined;
  division.addFill(band);
  if (band) division.addBand(band);
  else if (hasLine) division.addLines();
  return division.parts;
}
