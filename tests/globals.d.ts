import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import type { QCanvasManager as Canvases } from '@/project/canvases/registry';
import type { useOperationStore } from '@/project/history/operation-store';
import type { useEditorStore } from '@/project/stores/editor-store';
import type { useProjectStore } from '@/project/stores/project-store';

/** What a project's page offers in its console: for functions that a test has it run, as soon as its project is open. */
declare global {
  var QCanvasManager: Omit<typeof Canvases, 'canvas'> & { canvas: QCanvas & { view: HTMLCanvasElement } };
  var kvxStores: {
    editor: ReturnType<typeof useEditorStore>;
    project: ReturnType<typeof useProjectStore>;
    operation: ReturnType<typeof useOperationStore>;
  };
  /** All stores, by their names. */
  var pinia: { _s: { get(name: string): any } };
  /** The current machine's extension. */
  var ext: any;
}
