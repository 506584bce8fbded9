import { loadPathKitOnPage } from '@/canvas/load-path-kit';
import { traceCanvas } from '@/canvas/manager/outline-routines';
import { WorkerManager } from '@/canvas/manager/worker-manager';
import { BitmapElement } from '@/canvas/model/bitmap';
import '@/canvas/model/factory';
import { SceneNode } from '@/canvas/scene';
import { CanvasRenderer } from '@/canvas/scene/pixi';
import { openCanvas } from '@/canvas/tools/testing/open-canvas';
import { PotraceHelper } from '@/pages/shared/workers/clients/tracing';
import { createPotraceWorker, createSvgPathCombinedWorker } from '@/workers';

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

const tools = { BitmapElement, CanvasRenderer, SceneNode, halfPicture, openCanvas, shownAt, traceCanvas };
export type PictureTools = typeof tools;

WorkerManager.provide({ potrace: () => new PotraceHelper(createPotraceWorker, createSvgPathCombinedWorker) as never });
await loadPathKitOnPage();
Object.assign(window, tools, { isReady: true });
