/*
 * Applies the same geometry to each picture it is given, so that several pictures of one shot
 * still cover each other afterwards. `lay` runs up to three steps in a fixed order: mirror,
 * shorten, then widen and draw the bars. Each step passes on a canvas together with the rectangle
 * it shows, still in the canvas's own millimetres. The constructor's values are shared by every
 * call, and the rows among them have to be present when shortening or colour bars are enabled.
 */
import type { PointLike } from '@/geometry/point';
import type { RectangleLike } from '@/geometry/rectangle';
import { imageToSurface } from '../../model/surface';
import type { Shot } from '../canvas-shots';
import type { PrintImageOptions } from './options';
import type { RowBlocks } from './row-blocks';
import {
  drawPrintColorBars,
  extendContentShotToWorld,
  flipCanvas,
  genColorBarImage,
  trimPrintBlankSpace,
} from './surfaces';
import { timed } from './timed';

interface Placed {
  canvas: HTMLCanvasElement;
  /** What it shows, in millimetres. */
  rect: RectangleLike;
}

/** Mirrors, shortens and widens all pictures of a print alike: the colours, and where the white ink goes. */
export class PrintLayout {
  constructor(
    private readonly shot: Shot,
    private readonly contentRect: RectangleLike,
    /** Needed to shorten, and for colour bars. In the order of the mirrored picture. */
    private readonly rows: RowBlocks | undefined,
    /** From where it is on the canvas to where it is printed. */
    private readonly contentOffset: PointLike | undefined,
    private readonly options: PrintImageOptions,
  ) {}

  async lay(canvas: HTMLCanvasElement, withBars = true): Promise<Placed & { minContentRect: RectangleLike }> {
    const { mirrorFlip: flip, trimSpace, colorBar } = this.options;
    // Mirroring has to come first, because the rows are already in the mirrored order. It happens
    // in place, so the rectangle stays the same.
    const mirrored = flip ? (await timed('flip', () => flipCanvas({ canvas, flip }))).canvas : canvas;
    let placed: Placed = { canvas: mirrored, rect: this.contentRect };
    if (trimSpace?.enabled) placed = await timed('trimSpace', () => this.#shorten(placed));
    // Taken after shortening but before widening, so it leaves out the room for the bars.
    const minContentRect = placed.rect;
    if (colorBar?.enabled) {
      placed = await timed('colorBar', () => {
        const wide = this.#widen(placed);
        // Widening does not depend on `withBars`: a picture without bars still gets their room and
        // matches the one that has them.
        return withBars ? this.#drawBars(wide) : wide;
      });
    }
    return { ...placed, minContentRect };
  }

  #shorten({ canvas, rect }: Placed): Placed {
    const { scaleNum } = this.shot;
    const trimmed = trimPrintBlankSpace({ canvas, rect, scaleNum, queryBlockRes: this.rows! });
    // A picture with nothing to shorten comes back as the same canvas.
    return { canvas: trimmed.canvas, rect: trimmed.rect ?? rect };
  }

  #widen({ canvas, rect }: Placed): Placed {
    const { worldSize, worldPadding, colorBar } = this.options;
    // The picture is then left at its width, and the bars are drawn over its own edges.
    if (!worldSize || !worldPadding) {
      console.warn('Without worldSize and worldPadding the colour bars may lie in the wrong place.');
      return { canvas, rect };
    }
    const widened = extendContentShotToWorld({
      canvas,
      contentRect: rect,
      worldSize,
      worldPadding,
      scaleNum: this.shot.scaleNum,
      position: colorBar?.position ?? 'left-right',
      contentOffset: this.contentOffset,
      maxExtension: colorBar?.maxExtension,
    });
    return { canvas: widened.canvas, rect: widened.rect ?? rect };
  }

  #drawBars({ canvas, rect }: Placed): Placed {
    const { position = 'left-right', barWidth = 0, barColors, includeBlank } = this.options.colorBar!;
    const styles = (barColors ?? ['red', 'green', 'blue']).map(fillStyle => ({ fillStyle }));
    // The bar's width is in millimetres: 5 at 4 pixels a millimetre make an image 20 pixels wide.
    const { canvas: barImg } = genColorBarImage({ width: barWidth * this.shot.scaleNum, styles });
    // The shot is part of the result as it was taken.
    const target = canvas === this.shot.canvas ? imageToSurface(canvas) : canvas;
    drawPrintColorBars({ canvas: target, barImg, position, queryBlockRes: this.rows!, includeBlank });
    return { canvas: target, rect };
  }
}
