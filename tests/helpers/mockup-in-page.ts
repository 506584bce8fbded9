import '@/canvas/model/factory';
import { createSurface } from '@/canvas/model/surface';
import { CanvasRenderer } from '@/canvas/scene/pixi';
import { openCanvas } from '@/canvas/tools/testing/open-canvas';
import { loadPathKitOnPage } from '@/geometry/load-path-kit';
import { MockupService } from '@/library/mockup/preview';

const { canvas, drag } = openCanvas({ renderer: await CanvasRenderer.create({ resolution: 1 }) });
const service = new MockupService();
service.register(canvas);

/** One colour, or a disc of it. */
function paint(colour: string, width: number, height: number, isDisc = false): HTMLCanvasElement {
  const surface = createSurface(width, height);
  const context = surface.getContext('2d')!;
  context.fillStyle = colour;
  if (isDisc) context.arc(width / 2, height / 2, Math.min(width, height) / 2, 0, 7);
  else context.rect(0, 0, width, height);
  context.fill();
  return surface;
}

const colourAt = (surface: HTMLCanvasElement, x: number, y: number) =>
  [...surface.getContext('2d')!.getImageData(x, y, 1, 1).data].join();

/** The share of pixels in which the canvas shows something else than the exported picture. */
function compareWithExport(resolution: number): number {
  const { worldWidth: width, worldHeight: height } = canvas.viewport;
  const frame = canvas.transformer.renderable;
  canvas.transformer.renderable = false;
  const shown = canvas.app.extract(canvas.viewport, { region: { x: 0, y: 0, width, height }, resolution });
  canvas.transformer.renderable = frame;
  const { canvas: exported } = service.exportMockupPreview({ size: { width: width * resolution } })!;
  const [one, other] = [shown, exported].map(
    surface => surface.getContext('2d')!.getImageData(0, 0, surface.width, surface.height).data,
  );
  let different = 0;
  for (let i = 0; i < one.length; i++) if (Math.abs(one[i] - other[i]) > 8) different++;
  return one.length === other.length ? different / one.length : 1;
}

const tools = { canvas, drag, service, paint, colourAt, compareWithExport };
export type MockupTools = typeof tools;

await loadPathKitOnPage();
Object.assign(window, tools, { isReady: true });
