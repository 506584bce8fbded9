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

function canvasesOf(query: ViewTypeChange['canvasQuery']) {
  if (query === 'all') return [...QCanvasManager.canvasList.values()];
  return query ? query.map(id => QCanvasManager.getCanvas(id)) : [QCanvasManager.canvas];
}

/** Shows canvases as the laser or as the printer sees them. */
export function switchAllObjsViewType({ viewType, json, canvasQuery, withUpdateObj = true }: ViewTypeChange): void {
  for (const canvas of canvasesOf(canvasQuery)) {
    canvas?.updateDisplayConfig({ viewType });
    if (!canvas || !withUpdateObj) continue;
    for (const element of canvas.getViewportDisplayObjects('all')) {
      element.parseJSON({ viewType, ...json });
      for (const child of element.children as SceneElement[])
        if (!(child as { isMask?: boolean }).isMask) child.parseJSON?.({ viewType, ...json });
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
      editor.currentViewType = viewType;
      // A garment is printed finer than anything is engraved.
      setGlobalLoaderConfig({ maxArea: isPrinter ? PRINTED_AREA : undefined });
      switchAllObjsViewType({ viewType, canvasQuery: 'all' });
      editor.setCanvasThumbnailsDirty(QCanvasManager.canvasList.keys());
    },
  );
}

// For developers, in the console.
Object.assign(globalThis, { switchAllObjsViewType });
