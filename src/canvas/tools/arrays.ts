/*
 * Lays out copies of element records as a grid or around a centre. The result holds one list of
 * records for each cell; making elements from them is left to the caller, who can hand those over
 * to be held in temp. Both layouts begin by destroying what temp still holds, so a new preview
 * replaces the last one.
 */
import { pick } from 'lodash-es';
import { nanoid } from 'nanoid';
import type { PointLike } from '@/geometry/point';
import { rotatePoint } from '@/geometry/points-and-rects';
import type { RectangleLike } from '@/geometry/rectangle';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import type { ElementRecord, SceneElement } from '../contracts';
import { BATCH_CREATE_TYPE } from '../enums';
import { copyOfRecord } from '../model/record';
import { TextGlyphs } from '../model/text/text-glyphs';
import { placeGridTexts, type GridShape, type GridTexts } from './grid-texts';

export type LinearArrayOptions = GridShape & Partial<GridTexts>;

/** The caller fills in those of the array that it asks for. */
export type ArrayOptions = LinearArrayOptions & RadialArrayOptions;

export interface RadialArrayOptions extends PointLike {
  copies: number;
  /** Degrees. */
  start: number;
  step: number;
  rotateSelf: boolean;
}

/**
 * All four are needed; with one missing, the grid gets no texts at all.
 */
const hasTexts = (options: LinearArrayOptions): options is GridShape & GridTexts =>
  !!(options.title && options.xCoordinate && options.yCoordinate && options.label);

/**
 * The changes are spread last, so they win over what copyOfRecord sets.
 */
const copyOf = (record: ElementRecord, changes: object): ElementRecord =>
  ({ ...copyOfRecord(record), ...changes }) as ElementRecord;

/** Computes the copies of rows and columns, or around a point. The canvas shows them first and then keeps or drops them. */
export class ArrayCreator {
  /** Ids of the first record of every cell, row by row. */
  matrixResult: string[][] = [];
  /** Ids of the label texts. */
  descriptionResult: string[] = [];
  temp: SceneElement[] = [];

  create(type: string, records: ElementRecord[], bounds: RectangleLike, options: ArrayOptions): ElementRecord[][] {
    if (type === BATCH_CREATE_TYPE.LINER) return this.createLinerArrays(records, bounds, options);
    if (type === BATCH_CREATE_TYPE.RADIAL) return this.createRadialArrays(records, bounds, options);
    return [];
  }

  createLinerArrays(records: ElementRecord[], bounds: RectangleLike, options: LinearArrayOptions): ElementRecord[][] {
    this.clearTemp(true);
    this.reset();
    const { colNum, colSpace, rowNum, rowSpace } = options;
    const cells: ElementRecord[][] = [];
    for (let row = 0; row < rowNum; row++) {
      const line: string[] = [];
      for (let column = 0; column < colNum; column++) {
        // The step is the box plus the space: a width of 10 and a space of 5 put the columns at 0,
        // 15 and 30 from the source.
        const dx = column * (bounds.width + colSpace);
        const dy = row * (bounds.height + rowSpace);
        const cell = records.map(record => copyOf(record, { x: record.x! + dx, y: record.y! + dy }));
        cells.push(cell);
        if (cell.length) line.push(cell[0].id!);
      }
      this.matrixResult.push(line);
    }
    // The texts come after the cells, so the first rowNum * colNum lists of the result remain the
    // grid. Several source records get no texts.
    if (records.length === 1 && hasTexts(options))
      cells.push(...this.createDescriptionArrays(records, bounds, options));
    return cells;
  }

  /** The titles and labels of a test grid, on the layer and in the colours of its one element. */
  createDescriptionArrays(
    [source]: ElementRecord[],
    bounds: RectangleLike,
    options: GridShape & GridTexts,
  ): ElementRecord[][] {
    const common = pick(source, 'layerColor', 'layerTag', 'lineColor', 'fillColor', 'originColor', 'visible');
    return placeGridTexts(bounds, options, options).map(({ size, ...text }) => {
      const id = nanoid();
      this.descriptionResult.push(id);
      // The size is kept out of the record itself and goes into the style, converted to points.
      const style = { fontSize: TextGlyphs.mmToPT(size) };
      return [{ ...common, ...text, id, type: DISPLAY_TYPE.TEXT, style } as ElementRecord];
    });
  }

  createRadialArrays(records: ElementRecord[], bounds: RectangleLike, options: RadialArrayOptions): ElementRecord[][] {
    this.clearTemp(true);
    const { copies, start, step, rotateSelf } = options;
    const center = { x: options.x, y: options.y };
    const middle = { x: bounds.x + bounds.width / 2, y: bounds.y + bounds.height / 2 };
    return Array.from({ length: copies }, (_, i) => {
      const degrees = start + step * i;
      const turn = (point: PointLike) => rotatePoint(point, (degrees * Math.PI) / 180, center);
      const moved = turn(middle);
      return records.map(record => {
        const { x = 0, y = 0, angle = 0 } = record;
        // Place and angle turn together. The sum isn't brought back below 360: an angle of 300
        // turned by 90 becomes 390.
        if (rotateSelf) return copyOf(record, { ...turn({ x, y }), angle: angle + degrees });
        // The middle of the common box is turned, and each record takes over its shift. So the
        // records of a copy keep their arrangement and their own angles.
        return copyOf(record, { x: x + moved.x - middle.x, y: y + moved.y - middle.y });
      });
    });
  }

  appendToTemp(elements: SceneElement[]): SceneElement[] {
    this.temp.push(...elements);
    return elements;
  }

  clearTemp(destroy = false): void {
    const { temp } = this;
    // The list is replaced before anything is destroyed, so code that runs during a destroy call
    // finds temp already empty. Without the flag the elements are merely forgotten here, which is
    // how a preview can be kept.
    this.temp = [];
    if (destroy) for (const element of temp) if (!element.destroyed) element.destroy({ children: true });
  }

  reset(): void {
    this.matrixResult = [];
    this.descriptionResult = [];
  }
}
