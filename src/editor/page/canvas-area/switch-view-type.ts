import { watch } from 'vue';
import type { SceneElement } from '@/canvas/contracts';
import { setGlobalLoaderConfig } from '@/io/import/bitmap-file';
import { QCanvasManager } from '@/project/canvases/registry';
import { neighbours } from '@/project/neighbours';
import { useEditorStore } from '@/project/stores/editor-store';

/** Pixels of the largest picture that a garment printer gets. */
const PRINTED_AREA = 4096 * 4096;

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
      for (const child of element.children as SceneElement[])
        if (!(child as { isMask?: boolean }).isMask) child.parseJSON?.({ viewType, ...json } as never);
    }
  }
}

/** Shows all canvases as the project's machine sees them, whenever it is one of the other kind. */
export function followMachineKind(): void {
  const editor = useEditorStore();
  watch(
    () => neighbours.device.isTjDevice,
    isPrinter => {
      const viewType = isPrinter ? 'print' : 'laser';
      editor.currentViewType = viewType as never;
      // A garment is printed finer than anything is engraved.
      setGlobalLoaderConfig({ maxArea: isPrinter ? PRINTED_AREA : undefined });
      switchAllObjsViewType({ viewType, canvasQuery: 'all' });
      editor.setCanvasThumbnailsDirty(QCanvasManager.canvasList.keys());
    },
  );
}

Object.assign(globalThis, { switchAllObjsViewType });
