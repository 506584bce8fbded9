import type { RectangleLike } from '@/geometry/rectangle';
import { TextGlyphs } from '../model/text/text-glyphs';
import { REFERENCE_EM } from '../model/text/text-units';

export interface GridShape {
  colNum: number;
  colSpace: number;
  rowNum: number;
  rowSpace: number;
}

interface AxisTexts {
  /** 0 before the grid (above, or left), else after it. */
  direction: number;
  title: string;
  /** One for each column or row. */
  label: string[];
}

/** What is written beside a test grid. */
export interface GridTexts {
  title: string;
  xCoordinate: AxisTexts;
  yCoordinate: AxisTexts;
  label: {
    /** Of the shorter side of a cell. */
    fontSizeScale: number;
    subTitleScale: number;
    coordinateSpace: number;
    coordinateLabelSpace: number;
    minFontSize: number;
    minSubTitleSize: number;
  };
}

/** Lengths in world units, the angle in degrees. */
export interface PlacedText {
  text: string;
  size: number;
  x: number;
  y: number;
  angle: number;
}

/** The size of one line of text. Letters are measured in their reference size. */
function measure(text: string, size: number): { width: number; height: number } {
  const { minX, minY, maxX, maxY } = TextGlyphs.measureTextJSON(text, { fontSize: TextGlyphs.mmToPT(size) }).bbox;
  const scale = size / REFERENCE_EM;
  return maxX > minX ? { width: (maxX - minX) * scale, height: (maxY - minY) * scale } : { width: 0, height: 0 };
}

/** Places the labels and titles of both axes and the title above all, around a grid that begins with the given cell. */
export function placeGridTexts(cell: RectangleLike, shape: GridShape, texts: GridTexts): PlacedText[] {
  const { xCoordinate: columns, yCoordinate: rows, label } = texts;
  const { coordinateSpace: space } = label;
  const labelSize = Math.max(Math.min(cell.width, cell.height) * label.fontSizeScale, label.minFontSize);
  const titleSize = Math.max(Math.min(cell.width, cell.height) * label.subTitleScale, label.minSubTitleSize);
  const stepX = cell.width + shape.colSpace;
  const stepY = cell.height + shape.rowSpace;
  const left = cell.x;
  const top = cell.y;
  const right = left + stepX * shape.colNum - shape.colSpace;
  const bottom = top + stepY * shape.rowNum - shape.rowSpace;
  const centerX = (left + right) / 2;
  const centerY = (top + bottom) / 2;

  const isAbove = columns.direction === 0;
  const columnLabelY = isAbove ? top - labelSize - space : bottom + space;
  const columnLabels = columns.label.slice(0, shape.colNum).map((text, column) => {
    const { width } = measure(text, labelSize);
    const x = left + column * stepX + (cell.width - width) / 2;
    return { text, size: labelSize, x, y: columnLabelY, angle: 0 };
  });
  const columnTitle = measure(columns.title, titleSize);
  const columnTitleY = isAbove ? columnLabelY - space - columnTitle.height : columnLabelY + labelSize + space;

  const isLeft = rows.direction === 0;
  const rowLabelWidths = rows.label.slice(0, shape.rowNum).map(text => measure(text, labelSize).width);
  const rowLabels = rowLabelWidths.map((width, row) => {
    const x = isLeft ? left - width - space : right + space;
    const y = top + row * stepY + (cell.height - labelSize) / 2;
    return { text: rows.label[row], size: labelSize, x, y, angle: 0 };
  });
  const rowTitle = measure(rows.title, titleSize);
  const rowTitleDistance = space + Math.max(0, ...rowLabelWidths) + label.coordinateLabelSpace;
  const rowTitleX = isLeft ? left - rowTitleDistance - rowTitle.height : right + rowTitleDistance;

  const title = measure(texts.title, titleSize);
  const titleY = isAbove ? columnLabelY - columnTitle.height - title.height - 2 * space : top - space - title.height;
  return [
    ...columnLabels,
    { text: columns.title, size: titleSize, x: centerX - columnTitle.width / 2, y: columnTitleY, angle: 0 },
    ...rowLabels,
    { text: rows.title, size: titleSize, x: rowTitleX, y: centerY + rowTitle.width / 2, angle: 270 },
    { text: texts.title, size: titleSize, x: centerX - title.width / 2, y: titleY, angle: 0 },
  ];
}
