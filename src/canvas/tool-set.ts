import type { CanvasToolSet } from './contracts';

let toolSet: CanvasToolSet | undefined;

/** Hands the canvas the tools that it builds for itself; called once, before the first canvas. */
export function provideCanvasTools(tools: CanvasToolSet): void {
  toolSet = tools;
}

export function canvasTools(): CanvasToolSet {
  if (!toolSet) throw new Error('The canvas tools have not been provided yet.');
  return toolSet;
}
