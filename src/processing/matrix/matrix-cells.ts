import type { Values } from '@/project/device-extension';

/** Test cards are described in a square of this size. */
const CARD = 180;

type Box = [x1: number, y1: number, x2: number, y2: number];

interface ListedCell {
  data?: Values;
  point?: number[];
  row?: number;
  col?: number;
}

export interface MatrixCell extends Values {
  power: number;
  speed: number;
  /** On the screen. */
  pointData: { x: number; y: number; width: number; height: number };
  isRecommended: boolean;
}

/** Equal steps from the least to the greatest; a step that is no whole number burns a little more, never past the end. */
export function stepsOf(count: number, max: number, min: number): number[] {
  const step = (max - min) / Math.max(count - 1, 1);
  return Array.from({ length: count }, (_, index) => {
    // 19.999999 is 20, not 21.
    const value = Number((min + index * step).toFixed(6));
    return Math.min(Math.ceil(value), Math.max(min, max));
  });
}

/** Boxes in any order, as they lie on the card: from top to bottom, then from left to right. */
function sortBoxes(boxes: readonly Box[], columns: number): Box[] {
  const byTop = [...boxes].sort((a, b) => a[1] - b[1]);
  const rows = Array.from({ length: Math.ceil(byTop.length / columns) }, (_, row) =>
    byTop.slice(row * columns, (row + 1) * columns).sort((a, b) => a[0] - b[0]),
  );
  return rows.flat();
}

type ToPixels = (box: Box) => MatrixCell['pointData'];
type IsRecommended = (power: number, speed: number) => boolean;

/** Of a card whose squares are listed one by one. */
function listedCells(list: ListedCell[], toPixels: ToPixels, isRecommended: IsRecommended): MatrixCell[] {
  return list.flatMap(({ data, point, row, col }, index) => {
    if (!data || !point || point.length < 4) return [];
    const { power = 0, speed = 0 } = data;
    return {
      ...data,
      power,
      speed,
      row: row ?? index,
      col: col ?? index,
      pointData: toPixels(point as Box),
      isRecommended: power > 0 && speed > 0 && isRecommended(power, speed),
    };
  });
}

/** Of a card on which power grows from left to right, and speed from below upwards. */
function steppedCells(card: Values, toPixels: ToPixels, isRecommended: IsRecommended): MatrixCell[] {
  const rows = Number(card.row) || 0;
  const columns = Number(card.col) || 0;
  const powers = stepsOf(columns, card.maxPower, card.minPower);
  const speeds = stepsOf(rows, card.maxSpeed, card.minSpeed).reverse();
  const boxes = card.matrixPoint?.length ? sortBoxes(card.matrixPoint, columns) : [];
  const { elementWidth: width = 0, elementHeight: height = 0, rowSpacing = 0, colSpacing = 0 } = card;
  const { xOffset = 0, yOffset = 0 } = card;
  const boxAt = (line: number, column: number): Box => {
    const x = xOffset + column * (width + rowSpacing);
    const y = yOffset + line * (height + colSpacing);
    return boxes[line * columns + column] ?? [x, y, x + width, y + height];
  };
  return speeds.flatMap((speed, line) =>
    powers.map((power, column) => {
      const pointData = toPixels(boxAt(line, column));
      return { power, speed, pointData, isRecommended: isRecommended(power, speed) };
    }),
  );
}

/** The squares of a material's test card, in a picture of the given size. */
export function cellsOf(row: Values | undefined, size: number): MatrixCell[] {
  const { paraMatrix: card, matrixInfo, power: recommendedPower, speed: recommendedSpeed } = row ?? {};
  if (!card) return [];
  const scale = size / CARD;
  const toPixels: ToPixels = ([x1, y1, x2, y2]) => ({
    x: x1 * scale,
    y: y1 * scale,
    width: (x2 - x1) * scale,
    height: (y2 - y1) * scale,
  });
  const isRecommended: IsRecommended = (power, speed) => power === recommendedPower && speed === recommendedSpeed;
  return Array.isArray(matrixInfo?.list)
    ? listedCells(matrixInfo.list, toPixels, isRecommended)
    : steppedCells(card, toPixels, isRecommended);
}
