/*
 * Lets a developer look at each step of a print image, and at the finished export, on the canvas
 * that is open. Most methods take a shot through shoot, pass its canvas, rectangle and scale to
 * one step and preview the result. testExportPrintImg instead gives exportPrintImg the whole set
 * of options, in up to four variants. Results are judged by eye in previews and console output;
 * nothing is asserted.
 */
import { merge } from 'lodash-es';
import { previewGraphics, type PreviewOptions } from '@/canvas/debug';
import {
  calcBinaryImg,
  exportPrintImg,
  extendContentShotToWorld,
  flipCanvas,
  genColorBarImage,
  getExtraChannelsCanvas,
  type PrintImageOptions,
} from '@/canvas/formats/print-image';
import type { Shot } from '@/canvas/formats/canvas-shots';
import { qCanvasShotObject } from '@/canvas/formats/print-image/shot-object';
import { QCanvasManager } from '@/project/canvases/registry';

const WORLD = {
  worldSize: { width: 400, height: 300 },
  worldPadding: { left: 10, right: 10, top: 0, bottom: 0 },
};
const trimSpace = { enabled: true, maxSpace: 10 };

type Query = string | string[];
/**
 * Looked up at each call, so a test works on the canvas open at that moment; one must be open.
 */
const current = () => QCanvasManager.canvas!;
/**
 * An undefined query falls back to 'all'. An empty result becomes an error here, so callers can
 * use the shot without a check.
 */
async function shoot(query: Query = 'all', options: Record<string, unknown> = {}): Promise<Shot> {
  const shot = await qCanvasShotObject(current(), query, options);
  if (!shot) throw new Error('There is nothing to take a picture of.');
  return shot;
}
const rectOf = ({ x, y, width, height }: Shot) => ({ x, y, width, height });

interface ExportTest {
  colorBarPosition?: 'left' | 'right' | 'left-right';
  autoOpen?: boolean;
  /** "0" to "3"; all without a list. */
  testIds?: string[];
  options?: PrintImageOptions;
  withBinaryImg?: boolean;
  withAlignTo?: boolean;
  previewOpts?: PreviewOptions;
}

/** The steps of a print image, and the whole. */
export const printImageTest = {
  // The options go on whole, with query still among them.
  testShotObject: (options: { query?: Query; [name: string]: unknown } = {}) => shoot(options.query, options),

  async testGenColorBarImage({ autoOpen = false } = {}): Promise<void> {
    const styles = [{ fillStyle: 'red' }, { fillStyle: 'green', widthBasis: 2 }, { fillStyle: 'blue' }];
    previewGraphics(genColorBarImage({ width: 30, styles }).canvas, { title: 'Color Bar', autoOpen });
  },

  async testExtendContentShot({ autoOpen = false } = {}): Promise<void> {
    const shot = await shoot();
    // One shot serves all three positions, so differences between the previews come from the
    // position alone.
    for (const position of ['left', 'right', 'left-right']) {
      const { canvas, scaleNum } = shot;
      const extended = extendContentShotToWorld({ canvas, contentRect: rectOf(shot), ...WORLD, scaleNum, position });
      console.log('before', rectOf(shot), 'after', extended.rect);
      previewGraphics(extended.canvas, { title: `Extend Content Shot: ${position}`, autoOpen });
    }
  },

  // Without a query the whole canvas is flipped, through the default of shoot.
  async testFlipCanvas({
    flip = 'x',
    autoOpen = false,
    query,
  }: { flip?: string; autoOpen?: boolean; query?: Query } = {}) {
    const { canvas } = await shoot(query);
    previewGraphics(flipCanvas({ canvas, flip }).canvas, { title: 'Flip Canvas', autoOpen });
  },

  async testCalcBinaryImg({
    autoOpen = false,
    bitmapAreaType = 'bounds',
    options = {},
  }: { autoOpen?: boolean; bitmapAreaType?: string; options?: object } = {}) {
    const shot = await shoot();
    // The options are spread last, so a caller can replace even the shot's rectangle or scale.
    const { canvas } = await calcBinaryImg(current(), {
      shotImg: shot.canvas,
      shotImgRect: rectOf(shot),
      shotImgScaleNum: shot.scaleNum,
      bitmapAreaType,
      ...options,
    });
    previewGraphics(canvas, { title: 'Binary Canvas', autoOpen });
  },

  // Works on the selection unless told otherwise and opens a preview per element, so an empty
  // selection shows nothing.
  async testExtraChannelToCanvas({ autoOpen = false, query = 'selected' }: { autoOpen?: boolean; query?: Query } = {}) {
    for (const element of current().getViewportDisplayObjects(query))
      previewGraphics(await getExtraChannelsCanvas(element, ['W1']), { title: 'ExtraChannelCanvas', autoOpen });
  },

  async testExportPrintImg({
    colorBarPosition = 'left-right',
    autoOpen = false,
    testIds,
    options = {},
    withBinaryImg = false,
    withAlignTo = false,
    previewOpts = {},
  }: ExportTest = {}): Promise<void> {
    const barColors = ['black', 'aqua', 'red', 'orange', 'white'];
    const colorBar = { enabled: true, barWidth: 10, barColors, position: colorBarPosition };
    // A flag that is off leaves false as a source, which merge passes over. The caller's options
    // come last and merge deeply, so { alignTo: { anchor: … } } changes the anchor and keeps the
    // target rectangle.
    const base: PrintImageOptions = merge(
      { query: 'all', ...WORLD, objShot: { mode: 'svg' } },
      withBinaryImg && { binaryImg: { enabled: true, bitmapAreaType: 'bounds' } },
      withAlignTo && { alignTo: { targetRect: { x: 10, y: 0, width: 400, height: 300 }, anchor: 'center-top' } },
      options,
    );
    // The place in this list is the id used in testIds: "2" is the colour bar without trimming.
    // These spreads replace trimSpace and colorBar whole, so in those cases they win over the
    // caller's options.
    const cases: [string, PrintImageOptions][] = [
      ['No Trim, No Color Bar', base],
      ['Trim, No Color Bar', { ...base, trimSpace }],
      ['No Trim, Color Bar', { ...base, colorBar }],
      ['Trim, Color Bar', { ...base, trimSpace, colorBar }],
    ];
    // previewOpts can override autoOpen, size and background, but not the title, which is set at
    // each preview.
    const preview = { autoOpen, imgMaxSize: 800, backgroundColor: '#e8e8e8', ...previewOpts };
    // Gives the page a turn of the event loop before the first export starts.
    await new Promise(resolve => setTimeout(resolve));
    for (const [index, [title, given]] of cases.entries()) {
      // Ids are strings, so the index is converted before the comparison. An empty list skips all
      // four cases, unlike a missing one.
      if (Array.isArray(testIds) && !testIds.includes(String(index))) continue;
      console.group(`[ Test ] ${title}`);
      const image = await exportPrintImg(current(), given);
      console.log(given, image);
      // Without an image the case still logs its options and the result.
      if (image) {
        previewGraphics(image.canvas, { ...preview, title: `${title} - Output Canvas` });
        if (image.binaryCanvas) previewGraphics(image.binaryCanvas, { ...preview, title: `${title} - Binary Canvas` });
        const { x, y, width, height } = image;
        console.log('before', rectOf(image.shotRes), 'after', { x, y, width, height });
      }
      console.groupEnd();
    }
  },
};
