import { loadPathKitOnPage } from '@/geometry/load-path-kit';
import { DISPLAY_VIEW_TYPE } from '@/canvas/enums';
import { parseSvg } from '@/canvas/formats/svg-import/clean-svg';
import { expandUses } from '@/canvas/formats/svg-import/expand-uses';
import { measureSvg } from '@/canvas/formats/svg-import/load-svg';
import '@/canvas/model/factory';
import { rasterizeSvg } from '@/canvas/model/images';
import { ColorUtil } from '@/canvas/model/svg-import';
import { CanvasRenderer } from '@/canvas/scene/pixi';
import { FontService } from '@/fonts/font-service';
import latoRegular from 'lato-font/fonts/lato-normal/lato-normal.woff?url';
import { openCanvas } from '@/canvas/tools/testing/open-canvas';

ColorUtil.convertFillColor = fill => fill;

interface Reading {
  viewType?: DISPLAY_VIEW_TYPE;
  /** Millimetres in a unit, for drawings that don't say it themselves. */
  unitScale?: number;
}

async function openView(viewType: DISPLAY_VIEW_TYPE = DISPLAY_VIEW_TYPE.PRINT) {
  const { canvas } = openCanvas({ renderer: await CanvasRenderer.create({ resolution: 1 }) });
  canvas.configManager.displayConfig = { viewType, enableShowFill: true };
  return canvas;
}

/** With a list of what won't be shown. */
async function readSvg(text: string, unitScale?: number) {
  const omitted = new Map<string, number>();
  return { ...(await measureSvg(parseSvg(text, omitted)!, unitScale)), omitted };
}

async function openDrawing(text: string, { viewType, unitScale }: Reading = {}) {
  if (text.includes('<text')) await (fontRule ??= loadFonts());
  const canvas = await openView(viewType);
  const resource = await readSvg(text, unitScale);
  const records = await canvas.loadResToViewport('svg', resource);
  return { canvas, records, resource, omitted: Object.fromEntries(resource.omitted) };
}

/** Drawn larger and made smaller again, so that edges are as smooth as can be. */
const FINE = 4;
const SIDE = 128;

const pixelsOf = (picture: CanvasImageSource, width: number, height: number) => {
  const context = new OffscreenCanvas(width, height).getContext('2d')!;
  context.fillStyle = 'white';
  context.fillRect(0, 0, width, height);
  context.imageSmoothingQuality = 'high';
  context.drawImage(picture, 0, 0, width, height);
  return context.getImageData(0, 0, width, height);
};

/** Which pixels of one picture differ by more than `limit` from all in the same place of the other, or beside it. */
function findDifferent(one: ImageData, other: ImageData, limit: number): boolean[][] {
  const { width, height } = one;
  const isFound = (x: number, y: number, from: ImageData, to: ImageData) => {
    const i = (y * width + x) * 4;
    for (let v = Math.max(0, y - 1); v <= Math.min(height - 1, y + 1); v++)
      for (let u = Math.max(0, x - 1); u <= Math.min(width - 1, x + 1); u++) {
        const j = (v * width + u) * 4;
        if ([0, 1, 2].every(k => Math.abs(from.data[i + k] - to.data[j + k]) <= limit)) return true;
      }
    return false;
  };
  return Array.from({ length: height }, (_, y) =>
    Array.from({ length: width }, (_, x) => !isFound(x, y, one, other) || !isFound(x, y, other, one)),
  );
}

/** Edges of the same shape may differ by a pixel: only what is wider counts. */
const countSpots = (different: boolean[][]) =>
  different.reduce(
    (sum, row, y) =>
      sum + row.filter((is, x) => is && row[x + 1] && different[y + 1]?.[x] && different[y + 1]?.[x + 1]).length,
    0,
  );

/** A drawing's page without the margins that its own proportions leave, in a size of its own. */
function fitPage(text: string) {
  const root = new DOMParser().parseFromString(text, 'image/svg+xml').documentElement as unknown as SVGSVGElement;
  const { x = 0, y = 0, width = 0, height = 0 } = root.viewBox.baseVal ?? {};
  const box = width
    ? { x, y, width, height }
    : { x, y, width: root.width.baseVal.value, height: root.height.baseVal.value };
  const resolution = SIDE / Math.max(box.width, box.height);
  const size = [box.width, box.height].map(length => Math.max(1, Math.round(length * resolution)));
  root.setAttribute('viewBox', `${box.x} ${box.y} ${box.width} ${box.height}`);
  root.setAttribute('preserveAspectRatio', 'none');
  ['width', 'height'].forEach((name, i) => root.setAttribute(name, String(size[i] * FINE)));
  return { root, box, resolution, size: size as [width: number, height: number] };
}

let fontRule: Promise<string> | undefined;

/** Drawings are set in this font; a picture of the browser has to bring it along. */
async function loadFonts(): Promise<string> {
  const fonts = new FontService({ appVersion: '', platform: 'linux', origin: location.origin });
  await fonts.getGroupedFontList();
  fonts.install();
  const bytes = new Uint8Array(await (await fetch(latoRegular)).arrayBuffer());
  const data = btoa(Array.from(bytes, byte => String.fromCharCode(byte)).join(''));
  return `@font-face { font-family: Lato; src: url(data:font/woff;base64,${data}) }`;
}

let shared: ReturnType<typeof openView> | undefined;

/** How many pixels of a drawing the canvas shows clearly otherwise than the browser, and how many at all. */
async function compareWithBrowser(text: string) {
  const canvas = await (shared ??= openView());
  const { root, box, resolution, size } = fitPage(text);
  if (root.querySelector('text')) {
    const rule = await (fontRule ??= loadFonts());
    const style = root.ownerDocument.createElementNS(root.namespaceURI, 'style');
    style.textContent = rule;
    root.prepend(style);
  }
  canvas.removeElements('all', false);
  const resource = await readSvg(text);
  await canvas.loadResToViewport('svg', resource);
  const { scale, omitted } = resource;
  const region = { x: box.x * scale, y: box.y * scale, width: box.width * scale, height: box.height * scale };
  const shown = canvas.app.extract(canvas.viewport.displayLayer, { region, resolution: (resolution / scale) * FINE });
  const wanted = pixelsOf(await rasterizeSvg(new XMLSerializer().serializeToString(root)), ...size);
  const seen = pixelsOf(shown, ...size);
  return {
    different: countSpots(findDifferent(wanted, seen, 48)),
    isFaintlyDifferent: findDifferent(wanted, seen, 6).flat().includes(true),
    omitted: Object.fromEntries(omitted),
  };
}

const LASER = DISPLAY_VIEW_TYPE.LASER;
const tools = { LASER, compareWithBrowser, expandUses, openDrawing, parseSvg, measureSvg, pixelsOf, rasterizeSvg };
export type DrawingTools = typeof tools;

await loadPathKitOnPage();
Object.assign(window, tools, { isReady: true });
