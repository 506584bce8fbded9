import { COMPOUND_PATH_EDIT_PLUGIN_CONFIG, VECTOR_DRAW_PLUGIN_CONFIG } from '@/canvas/tools/settings';
import { gtmCompoundPathEdit } from '@/platform/analytics/editor-events';
import { provideProjectSource } from '@/recovery/project-source';
import * as workers from '@/workers';
import { OutlineHelper } from '@/workers/clients/outline';
import { skPathBoolHelper, SkPathHelper } from '@/workers/clients/path-boolean';
import { ClipperHelper } from '@/workers/clients/shapes';
import { CenterTracingHelper, PathSimplifyHelper, PotraceHelper } from '@/workers/clients/tracing';
import type { DrawingParts } from './canvases/drawing-parts';
import { followEdits } from './canvases/edited-element';
import { editorCanvasHandlers } from './canvases/event-handlers';
import { QCanvasManager } from './canvases/registry';
import { setUpCanvasEngine } from './canvases/set-up-engine';
import { QClipboard } from './clipboard/q-clipboard';
import { getExtension, VERSION } from './document/build';
import { readCanvas, withTable } from './document/canvas-part';
import { buildDeviceBlock, visibleCanvases } from './document/live-document';
import { opened } from './document/opened-document';
import { machineIn, parametersIn } from './document/project-document';
import { ProjectManager } from './document/project-manager';
import { fontManager } from './fonts';
import { neighbours } from './neighbours';
import { useEditorStore } from './stores/editor-store';
import { useProjectStore } from './stores/project-store';
import { useUserStore } from './stores/user-store';
import { tellCopyFailures } from './tell-copy-failure';

/** Lets the project's copy in the database read the project. */
function connectProjectSource(): void {
  provideProjectSource({
    get projectId() {
      return useProjectStore().projectID;
    },
    get fileType() {
      return useProjectStore().fileType;
    },
    get isLoading() {
      return useProjectStore().projectLoading;
    },
    get account() {
      const { userInfo, uToken } = useUserStore();
      return { uid: userInfo.uid ?? '', token: uToken };
    },
    get canvasList() {
      return useEditorStore().canvasList;
    },
    get currentCanvasId() {
      return useEditorStore().currentId;
    },
    appVersion: VERSION,
    get meta() {
      return opened.meta ?? [];
    },
    async readCanvas(canvasId) {
      const entry = useEditorStore().canvasList.find(({ id }) => id === canvasId);
      const record = entry && readCanvas(entry.id, entry.title);
      return record && withTable(record);
    },
    readProcessParams: canvasId =>
      parametersIn(buildDeviceBlock(visibleCanvases().filter(({ id }) => id === canvasId))).get(canvasId),
    readDevice() {
      const machine = machineIn({
        device: buildDeviceBlock(visibleCanvases()),
        ...getExtension(neighbours.device.ext),
      });
      return machine.extId || machine.id ? machine : undefined;
    },
  });
}

/**
 * Puts the canvas engine together with the project's stores; called once, when the page's Pinia is there and before
 * the first canvas. The page gives what draws.
 */
export function setUpProject({ drawing = {} }: { drawing?: DrawingParts } = {}): void {
  setUpCanvasEngine({
    drawing,
    handlers: editorCanvasHandlers,
    workers: {
      bool: () => new skPathBoolHelper(workers.createSkPathBoolWorker),
      clipper: () => new ClipperHelper(workers.createClipperWorker),
      outline: () => new OutlineHelper(workers.createOutlineWorker),
      potrace: () => new PotraceHelper(workers.createPotraceWorker, workers.createSvgPathCombinedWorker),
      skPath: () => new SkPathHelper(workers.createSkPathWorker),
      centerTracing: () => new CenterTracingHelper(workers.createCenterTracingWorker),
      simplifyPath: () => new PathSimplifyHelper(workers.createPathSimplifyWorker),
    },
    booleanService: class extends skPathBoolHelper {
      constructor() {
        super(workers.createSkPathBoolWorker);
      }
    },
  });
  Object.assign(VECTOR_DRAW_PLUGIN_CONFIG.rectAnchorConf, { hitAreaW: 10, hitAreaH: 10 });
  COMPOUND_PATH_EDIT_PLUGIN_CONFIG.lifecycle = {
    onStartEdit: edit => {
      if (!edit.isByHistory) gtmCompoundPathEdit(edit);
    },
  };
  connectProjectSource();
  followEdits();
  tellCopyFailures();
  // For developers, in the console.
  Object.assign(globalThis, { QCanvasManager, ProjectManager, QClipboard, fontManager: fontManager() });
}
