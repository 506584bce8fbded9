import { COMPOUND_PATH_EDIT_PLUGIN_CONFIG, VECTOR_DRAW_PLUGIN_CONFIG } from '@/canvas/tools/settings';
import { gtmCompoundPathEdit } from '@/platform/analytics/editor-events';
import { provideProjectSource } from '@/recovery/project-source';
import * as workers from '@/workers';
import { OutlineHelper } from '@/workers/clients/outline';
import { skPathBoolHelper, SkPathHelper } from '@/workers/clients/path-boolean';
import { ClipperHelper } from '@/workers/clients/shapes';
import { CenterTracingHelper, PathSimplifyHelper, PotraceHelper } from '@/workers/clients/tracing';
import type { DrawingParts } from './canvases/drawing-parts';
import { editedElementOf, followEdits } from './canvases/edited-element';
import { editorCanvasHandlers } from './canvases/event-handlers';
import { QCanvasManager } from './canvases/registry';
import { setUpCanvasEngine } from './canvases/set-up-engine';
import { QClipboard } from './clipboard/q-clipboard';
import { getDeviceData, getExtension, getFormatProcessParams, readCanvas, VERSION } from './document/build';
import { opened } from './document/opened-document';
import { ProjectManager } from './document/project-manager';
import { fontManager } from './fonts';
import { neighbours } from './neighbours';
import { useEditorStore } from './stores/editor-store';
import { useProcessingParamStore } from './stores/processing-param-store';
import { useProjectStore } from './stores/project-store';
import { visibleCanvases } from './document/live-document';
import { useUserStore } from './stores/user-store';
import { tellCopyFailures } from './tell-copy-failure';

/** Lets the project's copy in the database read the project. */
function connectProjectSource(): void {
  /** Without reading whole canvases: this happens once a second while the user works. */
  const deviceParts = () => {
    const { ext, dataSource } = neighbours.device;
    const canvases = visibleCanvases().flatMap(({ id }) => {
      const displays = QCanvasManager.getCanvas(id)?.getInteractiveElements();
      return displays ? { id, displays: [...displays, ...editedElementOf(id)] } : [];
    });
    return [ext, dataSource, canvases, useProcessingParamStore().localParamSchemeList] as const;
  };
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
    readCanvas(canvasId) {
      const entry = useEditorStore().canvasList.find(({ id }) => id === canvasId);
      return entry && readCanvas(entry.id, entry.title);
    },
    readProcessParams: canvasId => getFormatProcessParams(...deviceParts()).get?.(canvasId),
    readDevice() {
      const { data: _data, smbData: _old, ...info } = getDeviceData(...deviceParts());
      const extension = getExtension(neighbours.device.ext);
      return extension.extId || info.id ? { ...info, ...extension } : undefined;
    },
    async readBatchData(canvasId) {
      const data = await neighbours.batchTemplate.getSaveData?.({ canvasId, asFiles: true });
      return data && Object.keys(data).length ? data : undefined;
    },
  });
}

/**
 * Puts the canvas engine together with the project's stores; called once, when the page's Pinia is there and before
 * the first canvas. The page gives what draws.
 */
export function setUpProject({ drawing = {} }: { drawing?: DrawingParts } = {}): void {
  const booleans = () => new skPathBoolHelper(workers.createSkPathBoolWorker);
  setUpCanvasEngine({
    drawing,
    handlers: editorCanvasHandlers,
    workers: {
      bool: booleans as never,
      clipper: () => new ClipperHelper(workers.createClipperWorker),
      outline: () => new OutlineHelper(workers.createOutlineWorker) as never,
      potrace: () => new PotraceHelper(workers.createPotraceWorker, workers.createSvgPathCombinedWorker) as never,
      skPath: () => new SkPathHelper(workers.createSkPathWorker) as never,
      centerTracing: () => new CenterTracingHelper(workers.createCenterTracingWorker) as never,
      simplifyPath: () => new PathSimplifyHelper(workers.createPathSimplifyWorker),
    },
    booleanService: class {
      constructor() {
        return booleans();
      }
    },
  });
  VECTOR_DRAW_PLUGIN_CONFIG.showAuxiliaryGraphic = true;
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
