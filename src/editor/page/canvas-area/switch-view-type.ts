import type { SceneElement } from '@/canvas/contracts';
import { QCanvasManager } from '@/project/canvases/registry';

export interface ViewTypeChange {
  viewType: string;
  /** Further attributes for every element. */
  json?: Record<string, unknown>;
  /** "all", or some ids; the current canvas when absent. */
  canvasQuery?: 'all' | string[];
  withUpdateObj?: boolean;
}

/** Shows canvases as the laser or as the printer sees them. */
export function switchAllObjsViewType({ viewType, json, canvasQuery, withUpdateObj = true }: ViewTypeChange): void {
  const canvases =
    canvasQuery === 'all'
      ? [...QCanvasManager.canvasList.values()]
      : Array.isArray(canvasQuery)
        ? canvasQuery.map(id => QCanvasManager.getCanvas(id))
        : [QCanvasManager.canvas];
  for (const canvas of canvases) {
    canvas?.updateDisplayConfig({ viewType } as never);
    if (!canvas || !withUpdateObj) continue;
    for (const element of canvas.getViewportDisplayObjects('all') as SceneElement[]) {
      element.parseJSON({ viewType, ...json } as never);
      for (const child of element.children as unknown as SceneElement[])
        if (!(child as { isMask?: boolean }).isMask) child.parseJSON?.({ viewType, ...json } as never);
    }
  }
}
Object.assign(globalThis, { switchAllObjsViewType });
