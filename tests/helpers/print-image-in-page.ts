import { DISPLAY_VIEW_TYPE } from '@/canvas/enums';
import type { PrintImageOptions } from '@/canvas/formats/print-image';
import '@/canvas/model/factory';
import { createSurface } from '@/canvas/model/surface';
import { CanvasRenderer } from '@/canvas/scene/pixi';
import { openCanvas } from '@/canvas/tools/testing/open-canvas';
import { loadPathKitOnPage } from '@/geometry/load-path-kit';

interface Shape {
  colour: string;
  x: number;
  y: number;
  width: number;
  height: number;
  /** All shapes are one group. */
  isGroup?: boolean;
  /** Strengths of the ink from the top to the bottom, in equal parts; 0 is all of it. */
  ink?: number[];
  inkAddress?: string;
  /** Width in millimetres of a line around it. */
  line?: number;
}

const PIXELS = 4;

/** A picture of one colour, with its own ink when it has some. */
function toRecord({ colour, x, y, width, height, ink, inkAddress, line }: Shape) {
  const surface = createSurface(width * PIXELS, height * PIXELS);
  const context = surface.getContext('2d')!;
  context.fillStyle = colour;
  context.fillRect(0, 0, surface.width, surface.height);
  const bytes = Uint8Array.from({ length: surface.width * surface.height }, (_, i) =>
    ink ? ink[Math.floor((i / surface.width / surface.height) * ink.length)] : 0,
  );
  const data = inkAddress ?? `data:application/octet-stream;base64,${btoa(String.fromCharCode(...bytes))}`;
  return {
    type: 'BITMAP',
    x,
    y,
    base64: surface.toDataURL(),
    scale: { x: 1 / PIXELS, y: 1 / PIXELS },
    originWidth: surface.width,
    originHeight: surface.height,
    ...(line && {
      stroke: { visible: true, paintType: 'color' as const, color: 0, alpha: 1, width: (line / 25.4) * 72 },
    }),
    ...((ink || inkAddress) && { extraChannels: { id: 'ink', value: [{ name: 'W1', data }] } }),
  };
}

const NAMES: Record<string, string> = {
  '255,0,0,255': 'red',
  '0,0,255,255': 'blue',
  '0,255,0,255': 'lime',
  '0,0,0,255': 'black',
  '255,255,255,255': 'white',
};

function readColumns(canvas: HTMLCanvasElement, scale: number): string[][] {
  const context = canvas.getContext('2d')!;
  const nameAt = (x: number, row: number) => {
    const pixel = [...context.getImageData(x, Math.floor((row + 0.5) * scale), 1, 1).data];
    return pixel[3] ? (NAMES[pixel.join()] ?? pixel.join()) : '-';
  };
  return [1, canvas.width >> 1, canvas.width - 2].map(x =>
    Array.from({ length: Math.round(canvas.height / scale) }, (_, row) => nameAt(x, row)),
  );
}

const renderer = await CanvasRenderer.create({ resolution: 1 });

/** `y`: where all are moved to as soon as their colours are taken. */
async function printImage(shapes: Shape[], options: PrintImageOptions, y?: number) {
  const { canvas } = openCanvas({ renderer });
  canvas.configManager.displayConfig = { viewType: DISPLAY_VIEW_TYPE.PRINT, enableShowFill: true };
  canvas.importDisplayJSON(shapes.map(toRecord), { needRecord: false });
  if (shapes[0].isGroup)
    canvas.createGroup(canvas.getViewportDisplayObjects('all'), { needRecord: false, autoSelect: false });
  const take = canvas.getSpecifiedDisplaysShotById;
  canvas.getSpecifiedDisplaysShotById = async given => {
    const shot = await take.call(canvas, given);
    canvas.getSpecifiedDisplaysShotById = take;
    if (y !== undefined) canvas.updateDisplayObjectsAttributes({ y }, { displayObjectsQuery: 'all' });
    return shot;
  };
  const { canvas: image, binaryCanvas, minContentRect, shotRes, ...rect } = (await canvas.exportPrintImg(options))!;
  const rounded = ({ x, y, width, height }: typeof rect) => [x, y, width, height].map(Math.round);
  return {
    scale: shotRes.scaleNum,
    rect: rounded(rect),
    inner: rounded(minContentRect),
    columns: readColumns(image, shotRes.scaleNum),
    binary: binaryCanvas && readColumns(binaryCanvas, shotRes.scaleNum),
    shown: readColumns(shotRes.canvas, shotRes.scaleNum),
  };
}

await loadPathKitOnPage();
Object.assign(window, { printImage, isReady: true });
