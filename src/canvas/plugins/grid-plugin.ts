/*
 * Draws a two-level grid beneath the other children of the viewport and fits its density to the
 * zoom and the unit shown. A new stage size, zoom or configuration ends in `updateGridSize`, which
 * gets a step, turns it into a minor and a major cell size, stores both in the graphic's options
 * and redraws. Each line passes through `sharpen`, which changes nothing until `init` ties it to
 * the viewport.
 */
import { merge } from 'lodash-es';
import { chooseGridStep } from '@/geometry/grid-step';
import type { CanvasPlugin } from '../contracts';
import { GRID_DEFAULTS } from '../defaults';
import { GraphicsNode } from '../scene';
import type { CanvasViewport } from '../tools/view/canvas-viewport';
import { BUILT_IN_PLUGIN_TYPE } from './plugin-type';

/**
 * The fields ending in 2 belong to the major lines, their namesakes to the minor ones. A missing
 * `width` or `height` counts as 0 when lines are drawn.
 */
export interface GridOptions {
  width?: number;
  height?: number;
  cellSize: number;
  lineNative: boolean;
  lineWidth: number;
  lineColor: number;
  lineAlpha: number;
  cellSize2: number;
  lineNative2: boolean;
  lineWidth2: number;
  lineColor2: number;
  lineAlpha2: number;
}

/** Minor and major lines over the work area, in its units. */
class GridGraphic extends GraphicsNode {
  options: GridOptions;
  /** Moves a line by less than a pixel to where it is sharp. */
  sharpen = (place: number, _axis: 'x' | 'y'): number => place;

  constructor(options: Partial<GridOptions>) {
    super();
    this.name = 'GRID';
    this.interactive = false;
    this.options = { ...GRID_DEFAULTS, ...options };
  }

  updateOptions(options: Partial<GridOptions>): void {
    // Changes the options in place; a field given as undefined keeps its present value.
    merge(this.options, options);
  }

  redraw(): void {
    this.clear();
    this.draw();
  }

  draw(): void {
    const { options } = this;
    // Minor lines come first, so that a major line covers the minor one at the same place.
    this.drawGridLines(options.cellSize, options.lineWidth, options.lineColor, options.lineAlpha, options.lineNative);
    this.drawGridLines(
      options.cellSize2,
      options.lineWidth2,
      options.lineColor2,
      options.lineAlpha2,
      options.lineNative2,
    );
    this.endFill();
  }

  drawGridLines(cell: number, width: number, color: number, alpha: number, native: boolean): void {
    // A cell of 0 would keep the line loops running forever. Written this way, the test turns away
    // NaN too.
    if (!(cell > 0)) return;
    this.lineStyle({ width, color, alpha, native });
    const { width: gridWidth = 0, height: gridHeight = 0 } = this.options;
    if (gridHeight > cell) this.horizontalLines(gridWidth, gridHeight, cell);
    if (gridWidth > cell) this.verticalLines(gridWidth, gridHeight, cell);
  }

  horizontalLines(width: number, height: number, cell: number): void {
    // Multiplying keeps rounding errors from adding up from line to line. The borders get no line:
    // a height of 100 with cells of 10 gives lines at 10 to 90.
    for (let line = 1; line * cell < height; line++) {
      const y = this.sharpen(line * cell, 'y');
      this.moveTo(0, y).lineTo(width, y);
    }
  }

  verticalLines(width: number, height: number, cell: number): void {
    for (let line = 1; line * cell < width; line++) {
      const x = this.sharpen(line * cell, 'x');
      this.moveTo(x, 0).lineTo(x, height);
    }
  }
}

/** Between two minor lines, in the unit shown, by the step of the rulers; there are ten of them to a major one. */
const MINOR_CELLS: Record<number, number> = { 500: 100, 100: 10, 10: 1, 1: 0.1 };
/** Pixels of a millimetre: below that, tenths of an inch lie too close. */
const TENTHS_SCALE = 20;

export class GridPlugin implements CanvasPlugin {
  readonly name = 'grid';
  readonly type = BUILT_IN_PLUGIN_TYPE;
  readonly grid: GridGraphic;
  currentUnit = 'mm';
  /** Millimetres per unit shown. */
  pixelPerUnit = 1;
  stageWidth = 0;
  stageHeight = 0;
  viewport: CanvasViewport | undefined = undefined;

  constructor(options: Partial<GridOptions>) {
    this.grid = new GridGraphic(options);
    this.grid.draw();
  }

  get gridInstance(): GridGraphic {
    return this.grid;
  }

  init(viewport: CanvasViewport): void {
    this.viewport = viewport;
    viewport.addChildAt(this.grid, 0);
    this.grid.sharpen = (place, axis) => {
      const { position, scale } = viewport;
      // Goes to screen pixels, rounds there and comes back. With the viewport at 10.3 and a scale
      // of 2, place 5 falls on 20.3, is rounded to 20 and returns as 4.85.
      return (Math.round(position[axis] + place * scale[axis]) - position[axis]) / scale[axis];
    };
  }

  resize(width: number, height: number): void {
    this.stageWidth = width;
    this.stageHeight = height;
    this.updateGridSize();
  }

  onViewportScale(viewport: CanvasViewport): void {
    this.updateGridSize(viewport);
  }

  updateConfig(options: Partial<GridOptions> & { unit?: string; pixelPerUnit?: number }): void {
    // The unit fields are the plugin's own and stay out of the graphic's options. Cell sizes given
    // here are replaced by computed ones in `updateGridSize`.
    const { unit, pixelPerUnit, ...own } = options;
    this.currentUnit = unit || this.currentUnit;
    this.pixelPerUnit = pixelPerUnit || this.pixelPerUnit;
    this.grid.updateOptions(own);
    this.updateGridSize();
  }

  calcSparsity(viewport = this.viewport): number {
    // Without a page, or with a window size of 0, the size from the last `resize` is used.
    const page = typeof window === 'undefined' ? undefined : window;
    return chooseGridStep({
      width: page?.innerWidth || this.stageWidth,
      height: page?.innerHeight || this.stageHeight,
      scale: viewport?.scaled ?? 1,
      pixelPerUnit: this.pixelPerUnit,
    });
  }

  getCellSizes(step: number): { cellSize: number; cellSize2: number } {
    // Units other than mm skip the finest cells at low zoom. With 25.4 mm per unit and step 1, a
    // scale of 10 raises the step to 10 and gives cells of 25.4 and 254; at a scale of 20 they are
    // 2.54 and 25.4. A step that is no key of the table gives NaN, for which no lines are drawn.
    const isCoarse = this.currentUnit !== 'mm' && (this.viewport?.scaled ?? 1) < TENTHS_SCALE;
    const cellSize = MINOR_CELLS[isCoarse ? Math.max(step, 10) : step] * this.pixelPerUnit;
    return { cellSize, cellSize2: cellSize * 10 };
  }

  updateGridSize(viewport = this.viewport): void {
    this.grid.updateOptions(this.getCellSizes(this.calcSparsity(viewport)));
    this.grid.redraw();
  }

  destroy(): void {
    this.grid.destroy();
  }
}
