import { loadPathKitOnPage } from '../../src/geometry/load-path-kit';
import { traceCanvas } from '../../src/canvas/q-canvas/outline-routines';
import { WorkerManager } from '../../src/canvas/q-canvas/worker-manager';
import { BitmapElement } from '@/canvas/model/bitmap';
import '@/canvas/model/factory';
import { newGradientTexture, paintFillGradient } from '@/canvas/model/gradient';
import { loadSvgAsImage } from '@/canvas/model/images';
import { gradientElementToRecord } from '@/canvas/model/svg-import';
import { SceneNode } from '@/canvas/scene';
import { CanvasRenderer } from '@/canvas/scene/pixi';
import { openCanvas } from '@/canvas/tools/testing/open-canvas';
import { PotraceHelper } from '../../src/workers/clients/tracing';
import { createPotraceWorker, createSvgPathCombinedWorker } from '@/workers';

/** A canvas that is drawn, as a laser's or a printer's. */
async function openView(viewType?: 'print') {
  const { canvas } = openCanvas({ renderer: await CanvasRenderer.create({ resolution: 1 }) });
  if (viewType) canvas.updateDisplayConfig({ viewType });
  return canvas;
}

/** A PNG: the left half in the colour, the right half empty. */
function halfPicture(colour: string, width = 40, height = 20): string {
  const canvas = document.createElement('canvas');
  canvas.width = width;
  canvas.height = height;
  const context = canvas.getContext('2d')!;
  context.fillStyle = colour;
  context.fillRect(0, 0, width / 2, height);
  return canvas.toDataURL();
}

/** The colour that is shown at a place of the picture's own coordinates. */
function shownAt(bitmap: BitmapElement, x: number, y: number): number[] {
  const source = bitmap.getTextureImageSource()!;
  const context = new OffscreenCanvas(1, 1).getContext('2d')!;
  context.drawImage(source, -x, -y);
  return [...context.getImageData(0, 0, 1, 1).data];
}

/** How far, on average, a colour of an SVG gradient in a box lies from what the canvas paints of its record. */
async function compareGradient(markup: string, box: { x: number; y: number; width: number; height: number }) {
  const { x, y, width, height } = box;
  const defs = markup.replace('>', ' id="g"><stop stop-color="red"/><stop offset="1" stop-color="blue"/>');
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="200" height="200"><defs>${defs}</defs>
    <rect x="${x}" y="${y}" width="${width}" height="${height}" fill="url(#g)"/></svg>`;
  document.body.innerHTML = svg;
  const gradient = gradientElementToRecord(document.getElementById('g'), box);
  const painted = paintFillGradient({ fill: { gradient } }, box, null, newGradientTexture())!;
  const [{ data: wanted }, { data: seen }] = [await loadSvgAsImage(svg), painted.texture.resource].map((image, i) => {
    const context = new OffscreenCanvas(200, 200).getContext('2d')!;
    const { a, b, c, d, tx, ty } = painted.matrix.clone().invert();
    if (i) context.setTransform(a, b, c, d, tx, ty);
    context.drawImage(image as CanvasImageSource, 0, 0);
    return context.getImageData(x + 2, y + 2, width - 4, height - 4);
  });
  return wanted.reduce((sum, value, i) => sum + Math.abs(value - seen[i]), 0) / wanted.length;
}

const tools = {
  BitmapElement,
  CanvasRenderer,
  SceneNode,
  compareGradient,
  halfPicture,
  openCanvas,
  openView,
  shownAt,
  traceCanvas,
};
export type PictureTools = typeof tools;

WorkerManager.provide({ potrace: () => new PotraceHelper(createPotraceWorker, createSvgPathCombinedWorker) as never });
await loadPathKitOnPage();
Object.assign(window, tools, { isReady: true });
