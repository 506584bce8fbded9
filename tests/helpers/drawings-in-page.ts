import { loadPathKitOnPage } from '@/geometry/load-path-kit';
import { DISPLAY_VIEW_TYPE } from '@/canvas/enums';
import { parseSvg } from '@/canvas/formats/svg-import/clean-svg';
import { expandUses } from '@/canvas/formats/svg-import/expand-uses';
import { measureSvg } from '@/canvas/formats/svg-import/load-svg';
import '@/canvas/model/factory';
import { rasterizeSvg } from '@/canvas/model/images';
import { ColorUtil } from '@/canvas/model/svg-import';
import { CanvasRenderer } from '@/canvas/scene/pixi';
import { openCanvas } from '@/canvas/tools/testing/open-canvas';

ColorUtil.convertFillColor = fill => fill;

async function openDrawing(text: string, viewType: DISPLAY_VIEW_TYPE = DISPLAY_VIEW_TYPE.PRINT) {
  const { canvas } = openCanvas({ renderer: await CanvasRenderer.create({ resolution: 1 }) });
  canvas.configManager.displayConfig = { viewType, enableShowFill: true };
  const omitted = new Map<string, number>();
  const source = parseSvg(text, omitted)!;
  const resource = { ...(await measureSvg(source)), omitted };
  const records = await canvas.loadResToViewport('svg', resource);
  return { canvas, records, resource, omitted: Object.fromEntries(omitted) };
}

const pixelsOf = (canvas: HTMLCanvasElement, width: number, height: number) => {
  const context = new OffscreenCanvas(width, height).getContext('2d')!;
  context.fillStyle = 'white';
  context.fillRect(0, 0, width, height);
  context.drawImage(canvas, 0, 0);
  return context.getImageData(0, 0, width, height);
};

/** What share of the pixels differs between the browser's picture of a drawing and the canvas's own. */
async function compareDrawing(text: string, width: number, height: number) {
  const { canvas, records, resource, omitted } = await openDrawing(text);
  const { scale } = resource;
  const wanted = pixelsOf(await rasterizeSvg(text), width, height);
  const region = { x: 0, y: 0, width: width * scale, height: height * scale };
  const shown = canvas.app.extract(canvas.viewport.displayLayer, { region, resolution: 1 / scale });
  const seen = pixelsOf(shown, width, height);
  let different = 0;
  for (let i = 0; i < wanted.data.length; i += 4)
    if ([0, 1, 2].some(k => Math.abs(wanted.data[i + k]! - seen.data[i + k]!) > 64)) different++;
  return { share: different / (width * height), types: records.map(({ type }) => type), omitted };
}

const LASER = DISPLAY_VIEW_TYPE.LASER;
const tools = { LASER, compareDrawing, expandUses, openDrawing, parseSvg, measureSvg, pixelsOf, rasterizeSvg };
export type DrawingTools = typeof tools;

await loadPathKitOnPage();
Object.assign(window, tools, { isReady: true });
