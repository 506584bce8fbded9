import { nanoid } from 'nanoid';
import type { PointLike } from '@/geometry/point';
import type { RectangleLike } from '@/geometry/rectangle';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import type { ElementRecord, SceneElement } from '../contracts';
import { BATCH_CREATE_TYPE } from '../enums';
import { copyOfRecord } from '../model/record';
import { TextGlyphs } from '../model/text/text-glyphs';
import { REFERENCE_EM } from '../model/text/text-metrics';

interface AxisLabels {
  /** 0 before the grid (above, or left), else after it. */
  direction: number;
  title: string;
  label: string[];
}

export interface LinearArrayOptions {
  colNum: number;
  colSpace: number;
  rowNum: number;
  rowSpace: number;
  title?: string;
  xCoordinate?: AxisLabels;
  yCoordinate?: AxisLabels;
  label?: {
    fontSizeScale: number;
    subTitleScale: number;
    coordinateSpace: number;
    coordinateLabelSpace: number;
    minFontSize: number;
    minSubTitleSize: number;
  };
}

/** The caller fills in those of the array that it asks for. */
export type ArrayOptions = LinearArrayOptions & RadialArrayOptions;

export interface RadialArrayOptions extends PointLike {
  copies: number;
  /** Degrees. */
  start: number;
  step: number;
  rotateSelf: boolean;
}

/** The size of one line of text; lengths in world units. Letters are measured in their reference size. */
function measure(text: string, size: number): { width: number; height: number } {
  const { minX, minY, maxX, maxY } = TextGlyphs.measureTextJSON(text, { fontSize: TextGlyphs.mmToPT(size) }).bbox;
  const scale = size / REFERENCE_EM;
  return maxX > minX ? { width: (maxX - minX) * scale, height: (maxY - minY) * scale } : { width: 0, height: 0 };
}

const copyOf = (record: ElementRecord, changes: object): ElementRecord =>
  ({ ...copyOfRecord(record), ...changes }) as ElementRecord;

function turn({ x, y }: PointLike, center: PointLike, degrees: number): PointLike {
  const angle = (degrees * Math.PI) / 180;
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
  const [dx, dy] = [x - center.x, y - center.y];
  return { x: center.x + dx * cos - dy * sin, y: center.y + dy * cos + dx * sin };
}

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
        const dx = column * (bounds.width + colSpace);
        const dy = row * (bounds.height + rowSpace);
        const cell = records.map(record => copyOf(record, { x: record.x! + dx, y: record.y! + dy }));
        cells.push(cell);
        if (cell.length) line.push(cell[0].id!);
      }
      this.matrixResult.push(line);
    }
    const { title, xCoordinate, yCoordinate, label } = options;
    if (title && xCoordinate && yCoordinate && label && records.length === 1)
      cells.push(...this.createDescriptionArrays(records, bounds, options));
    return cells;
  }

  /** The titles and labels of a test grid's two axes. */
  createDescriptionArrays(
    [source]: ElementRecord[],
    bounds: RectangleLike,
    { colNum, colSpace, rowNum, rowSpace, title = '', xCoordinate, yCoordinate, label }: LinearArrayOptions,
  ): ElementRecord[][] {
    if (!xCoordinate || !yCoordinate || !label) return [];
    const { x: left, y: top, width, height } = bounds;
    const { coordinateSpace: space, coordinateLabelSpace } = label;
    const labelSize = Math.max(Math.min(width, height) * label.fontSizeScale, label.minFontSize);
    const titleSize = Math.max(Math.min(width, height) * label.subTitleScale, label.minSubTitleSize);
    const gridWidth = width * colNum + colSpace * (colNum - 1);
    const gridHeight = height * rowNum + rowSpace * (rowNum - 1);
    const labels: ElementRecord[][] = [];
    const add = (text: string, size: number, x: number, y: number, angle = 0) => {
      const { layerColor, layerTag, lineColor, fillColor, originColor, visible } = source as Record<string, unknown>;
      const id = nanoid();
      const style = { fontSize: TextGlyphs.mmToPT(size) };
      const common = { layerColor, layerTag, lineColor, fillColor, originColor, visible };
      labels.push([{ ...common, id, type: DISPLAY_TYPE.TEXT, text, style, x, y, angle } as unknown as ElementRecord]);
      this.descriptionResult.push(id);
    };

    const above = xCoordinate.direction === 0;
    const before = yCoordinate.direction === 0;
    const line = above ? top - labelSize - space : top + gridHeight + space;
    xCoordinate.label.slice(0, colNum).forEach((text, i) => {
      add(text, labelSize, left + width / 2 - measure(text, labelSize).width / 2 + i * (width + colSpace), line);
    });
    const xTitle = measure(xCoordinate.title, titleSize);
    const middle = left + gridWidth / 2;
    const xTitleY = above ? line - space - xTitle.height : line + labelSize + space;
    add(xCoordinate.title, titleSize, middle - xTitle.width / 2, xTitleY);

    let widest = 0;
    yCoordinate.label.slice(0, rowNum).forEach((text, j) => {
      const { width: textWidth } = measure(text, labelSize);
      widest = Math.max(widest, textWidth);
      const x = before ? left - textWidth - space : left + gridWidth + space;
      add(text, labelSize, x, top + height / 2 - labelSize / 2 + j * (height + rowSpace));
    });
    const yTitle = measure(yCoordinate.title, titleSize);
    const yTitleX = before
      ? left - space - yTitle.height - widest - coordinateLabelSpace
      : left + gridWidth + space + widest + coordinateLabelSpace;
    add(yCoordinate.title, titleSize, yTitleX, top + gridHeight / 2 + yTitle.width / 2, 270);

    const main = measure(title, titleSize);
    const mainY = above ? line - xTitle.height - main.height - 2 * space : top - space - main.height;
    add(title, titleSize, middle - main.width / 2, mainY);
    return labels;
  }

  createRadialArrays(records: ElementRecord[], bounds: RectangleLike, options: RadialArrayOptions): ElementRecord[][] {
    this.clearTemp(true);
    const { copies, start, step, rotateSelf } = options;
    const center = { x: options.x, y: options.y };
    const middle = { x: bounds.x + bounds.width / 2, y: bounds.y + bounds.height / 2 };
    return Array.from({ length: copies }, (_, i) => {
      const degrees = start + step * i;
      const moved = turn(middle, center, degrees);
      return records.map(record => {
        const { x = 0, y = 0, angle = 0 } = record;
        if (rotateSelf) return copyOf(record, { ...turn({ x, y }, center, degrees), angle: angle + degrees });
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
    this.temp = [];
    if (destroy) for (const element of temp) if (!element.destroyed) element.destroy({ children: true });
  }

  reset(): void {
    this.matrixResult = [];
    this.descriptionResult = [];
  }
}
