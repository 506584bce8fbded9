import { Bounds } from '@/geometry/bounds';
import { CommandMapper } from '@/geometry/command-mapper';
import { Matrix } from '@/geometry/matrix';
import { measureCommands } from '@/geometry/path-bounds';
import type { PathData } from '@/geometry/path-data';
import type { PointLike } from '@/geometry/point';
import { PathStringWriter } from '@/geometry/path-writer';
import { getUnitScaleByDxfUnit } from '@/protocol/units';
import { toRGB } from './dxf-colours';
import { drawEntity, extrusionOf, isFilledEntity } from './dxf-entities';
import { readDxf, type DxfDrawing } from './read-dxf';
import type { DxfEntity } from './dxf-entity';

export interface ConvertedDxf {
  /** In millimetres; an empty text when there is nothing, an empty page when all of it was left out. */
  svg: string;
  /** What was left out, by kind. */
  omitted: Record<string, number>;
}

interface Place {
  matrix: Matrix;
  /** What a block's entities take from where it stands. */
  layer?: string;
  colour?: number;
  lineType?: string;
  open: readonly string[];
}

interface Drawn {
  path: PathData;
  /** To millimetres on the page. */
  matrix: Matrix;
  colour: string;
  isFilled: boolean;
  /** In millimetres. */
  dashes: readonly number[];
}

const NO_DASHES: readonly number[] = [];

/** How a drawing shows its points, by `$PDMODE`; other values are crosses, circles and squares. */
const [DOT, INVISIBLE] = [0, 1];

const BY_BLOCK = 0;
const BY_LAYER = 256;
export const MOST_ENTITIES = 500_000;
/** A few lines can ask for millions of them. */
export const MOST_COPIES = 100_000;

const TEXTS = new Set(['TEXT', 'MTEXT', 'ATTRIB', 'ATTDEF']);

/** Nobody misses an empty text, one that is hidden, or the form of one that is filled in where the block stands. */
export function isUnseenText(entity: DxfEntity, isInBlock: boolean): boolean {
  if (!TEXTS.has(entity.type)) return false;
  const isHidden = entity.type.startsWith('ATT') && (entity.number(70) & 1) !== 0;
  return (
    isHidden || (isInBlock && entity.type === 'ATTDEF') || !`${entity.text(3) ?? ''}${entity.text(1) ?? ''}`.trim()
  );
}

/** Its lines are drawn as one area. */
const isPatternHatch = (entity: DxfEntity) =>
  entity.type === 'HATCH' && entity.has(70) && entity.number(70) === 0 && entity.number(78) > 0;

/** Draws a DXF file as SVG: one path for each entity, blocks resolved. */
export class DxfSvgConverter {
  readonly #omitted: Record<string, number> = {};
  readonly #drawn: Drawn[] = [];
  #drawing!: DxfDrawing;
  #hasDashes = false;
  /** Where single points lie on the page. */
  readonly #dots: PointLike[] = [];
  #copies = 0;

  /** Fails when the text is no drawing. */
  parse(text: string): ConvertedDxf {
    this.#drawing = readDxf(text);
    this.#hasDashes = [...this.#drawing.lineTypes.values()].some(({ length }) => length);
    const scale = getUnitScaleByDxfUnit(Number(this.#drawing.header.get('$INSUNITS') ?? 0));
    // Drawings count upwards, pages downwards.
    const matrix = new Matrix(scale, 0, 0, -scale);
    for (const entity of this.#drawing.entities) this.parseEntity(entity, { matrix, open: [] });
    this.#countDots();
    return { svg: this.#write(), omitted: this.#omitted };
  }

  #omit(kind: string): void {
    this.#omitted[kind] = (this.#omitted[kind] ?? 0) + 1;
  }

  parseEntity(entity: DxfEntity, place: Place): void {
    if (place.open.length) this.#copies++;
    const own = (entity.text(8) ?? '0').toUpperCase();
    const layer = own === '0' && place.layer !== undefined ? place.layer : own;
    // Layouts on paper show the drawing itself once more.
    if (entity.number(67) === 1 || entity.number(60) === 1) return;
    const { isHidden, isFrozen } = this.#drawing.layers.get(layer) ?? {};
    if (entity.type === 'INSERT' ? isFrozen : isHidden) return;
    const colour = this.#colourOf(entity, layer, place);
    const lineType = this.#hasDashes ? this.#lineTypeOf(entity, layer, place) : '';
    if (entity.type === 'INSERT') {
      this.#insert(entity, { ...place, layer, colour, lineType });
      return;
    }
    if (entity.type === 'POINT') {
      const [x, y] = entity.points(10)[0] ?? [0, 0];
      this.#dots.push(place.matrix.apply({ x, y }));
      return;
    }
    const path = this.#drawn.length < MOST_ENTITIES ? drawEntity(entity) : undefined;
    if (!path?.commandCount) {
      if (!isUnseenText(entity, place.open.length > 0)) this.#omit(entity.type);
      return;
    }
    if (isPatternHatch(entity)) this.#omit('pattern');
    const { matrix } = place;
    const pattern = lineType ? this.#drawing.lineTypes.get(lineType) : undefined;
    const dashes = pattern?.length ? this.#scaleDashes(pattern, entity, matrix) : NO_DASHES;
    this.#drawn.push({ path, matrix, colour: toRGB(colour), isFilled: isFilledEntity(entity), dashes });
  }

  /** Libraries mark where their lines are joined: nobody sees a dot at the end of a line, or misses it. */
  #countDots(): void {
    const look = Number(this.#drawing.header.get('$PDMODE') ?? 0);
    if (!this.#dots.length || look === INVISIBLE) return;
    const nameOf = ({ x, y }: PointLike) => [x, y].map(value => Math.round(value * 1000)).join();
    const ends = new Set<string>();
    if (look === DOT)
      for (const { path, matrix } of this.#drawn)
        path.forEachCommand(({ values }) => {
          const [x, y] = values.slice(-2);
          if (y !== undefined) ends.add(nameOf(matrix.apply({ x: x, y })));
        });
    for (const dot of this.#dots) if (!ends.has(nameOf(dot))) this.#omit('POINT');
  }

  #scaleDashes(pattern: readonly number[], entity: DxfEntity, matrix: Matrix): number[] {
    const ofDrawing = Number(this.#drawing.header.get('$LTSCALE')) || 1;
    const scale = Math.sqrt(Math.abs(matrix.determinant)) * ofDrawing * (entity.number(48, 1) || 1);
    return pattern.map(length => length * scale);
  }

  #lineTypeOf(entity: DxfEntity, layer: string, place: Place): string {
    const own = entity.text(6)?.toUpperCase() ?? 'BYLAYER';
    if (own === 'BYBLOCK') return place.lineType ?? 'CONTINUOUS';
    return own === 'BYLAYER' ? (this.#drawing.layers.get(layer)?.lineType ?? 'CONTINUOUS') : own;
  }

  #colourOf(entity: DxfEntity, layer: string, place: Place): number {
    if (entity.has(420)) return -1 - entity.number(420);
    const index = entity.number(62, BY_LAYER);
    if (index === BY_BLOCK && place.colour !== undefined) return place.colour;
    return index === BY_BLOCK || index === BY_LAYER ? (this.#drawing.layers.get(layer)?.color ?? 7) : Math.abs(index);
  }

  /** A block, once or in rows and columns. One that is missing or holds itself is left out. */
  #insert(entity: DxfEntity, place: Place): void {
    const name = (entity.text(2) ?? '').toUpperCase();
    const block = this.#drawing.blocks.get(name);
    if (!block || place.open.includes(name)) {
      this.#omit('BLOCK');
      return;
    }
    for (const part of entity.parts) this.parseEntity(part, place);
    // Nothing, in however many rows.
    if (!block.entities.length) return;
    if (this.#drawing.clipped.has(entity.text(5) ?? '')) this.#omit('clip');
    const [x, y] = entity.points(10)[0] ?? [0, 0];
    const scaleX = entity.number(41, 1) || 1;
    const turn = (entity.number(50) * Math.PI) / 180;
    const base = new Matrix().translate(-block.base[0], -block.base[1]).scale(scaleX, entity.number(42, 1) || 1);
    const columns = Math.max(1, entity.number(70, 1));
    const rows = Math.max(1, entity.number(71, 1));
    for (let row = 0; row < rows; row++)
      for (let column = 0; column < columns; column++) {
        if (this.#copies >= MOST_COPIES) return this.#omit('BLOCK');
        const local = base
          .clone()
          .translate(column * entity.number(44), row * entity.number(45))
          .rotate(turn)
          .translate(x, y)
          .prepend(extrusionOf(entity))
          .prepend(place.matrix);
        const inside = { ...place, matrix: local, open: [...place.open, name] };
        for (const part of block.entities) this.parseEntity(part, inside);
      }
  }

  #write(): string {
    const bounds = new Bounds();
    for (const { path, matrix } of this.#drawn) {
      bounds.addBounds(measureCommands(visit => path.forEachCommand(visit), { matrix, isTight: true }));
    }
    const isEmpty = bounds.isEmpty();
    if (isEmpty && !Object.keys(this.#omitted).length) return '';
    const { minX, minY, maxX, maxY } = isEmpty ? { minX: 0, minY: 0, maxX: 0, maxY: 0 } : bounds;
    const toPage = new Matrix().translate(-minX, -minY);
    // A level line has no height, which a page must have.
    const [width, height] = [maxX - minX || 1, maxY - minY || 1].map(size => Number(size.toFixed(5)));
    const paths = this.#drawn.map(({ path, matrix, colour, isFilled, dashes }) => {
      const pattern = dashes.length
        ? `;stroke-dasharray:${dashes.map(length => Number(length.toFixed(5))).join()}`
        : '';
      const style = isFilled
        ? `fill:${colour};fill-rule:evenodd;stroke:none`
        : `fill:none;stroke:${colour};stroke-width:0.5${pattern}`;
      return `<path style="${style}" d="${write(path, toPage.clone().append(matrix))}"/>`;
    });
    return [
      '<?xml version="1.0" encoding="UTF-8" standalone="no"?>',
      `<svg xmlns="http://www.w3.org/2000/svg" version="1.1" width="${width}mm" height="${height}mm" viewBox="0 0 ${width} ${height}">`,
      ...paths,
      '</svg>',
    ].join('\n');
  }
}

/** The path as text, with the matrix applied in place: copies of thousands of short paths would take longer than all the rest. */
function write(path: PathData, matrix: Matrix): string {
  const writer = new PathStringWriter();
  const mapper = new CommandMapper(matrix, { fractionPrecision: 5 });
  path.forEachCommand(command => writer.append(mapper.map(command)));
  return writer.toString();
}
