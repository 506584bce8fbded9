import { cloneDeep, pick } from 'lodash-es';
import { withMasks, type ElementRecord } from '@/canvas/model/record';
import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import { neighbours } from '@/project/neighbours';
import { useDisplayStore } from '@/project/stores/display-store';
import { useEditorStore } from '@/project/stores/editor-store';
import { QCanvasManager } from '@/project/canvases/registry';
import { DATA_SOURCE_EVENTS, PROCESSING_MODE } from '@/protocol/processing';
import type { BatchTemplateData } from '../data/batch-template-data';
import { ECanvasType } from '../names';
import type { Pieces } from './result-canvases';

/** Each copy becomes one group. All of it is one step. */
function importData(canvas: QCanvas, records: readonly ElementRecord[], groups: readonly string[][]): void {
  // Without a step of its own it would belong to what was there before, and undo would leave it.
  canvas.composing++;
  try {
    canvas.importDisplayJSON(records, {
      createNewID: false,
      createNewGroupTag: true,
      needRecord: false,
      autoSelected: false,
    });
    for (const ids of groups) if (ids.length > 1) canvas.createGroup(ids, { needRecord: false, autoSelect: false });
  } finally {
    canvas.composing--;
  }
  canvas.recordOperationLog(canvas.getViewportDisplayObjects(groups.flat()));
}

/** A new canvas processes its copies as the template's canvas does. */
function copySettings(from: string, to: string, records: readonly ElementRecord[]): void {
  const { dataSource } = neighbours.device;
  const source = dataSource?.data?.[from];
  if (!dataSource || !source) return;
  // The copies are pieces already: there is no table that could make more of them.
  const { BATCH_PROCESS_VARIABLES, LASER_PLANE } = PROCESSING_MODE;
  const mode = source.mode === BATCH_PROCESS_VARIABLES ? LASER_PLANE : source.mode;
  dataSource.setCanvasData?.(to, cloneDeep({ ...source, mode, displays: {} }));
  const displayJSONs = withMasks(records).map(({ id, type, isFill, sourceId }) => ({ id, type, isFill, sourceId }));
  dataSource.setDisplays?.({ sourceCanvasId: from, targetCanvasId: to, displayJSONs });
  dataSource.emit?.(DATA_SOURCE_EVENTS.UPDATE_FORM_DATA);
}

/** Layers keep their names, and the order in which they are processed. */
function copyLayers(from: QCanvas, to: QCanvas, records: readonly ElementRecord[]): void {
  const tags = records.flatMap(({ layerTag }) => layerTag ?? []);
  to.updateDisplayConfig({
    originLayerData: cloneDeep(pick(from.getLayerMapData(), tags)),
    updateCanvasDisplay: false,
  });
}

/** Puts the pieces beside the template, or on canvases of their own: all of them, or none. */
export async function saveCanvasData(
  { canvasId, stepTreeData }: BatchTemplateData,
  results: readonly Pieces[],
): Promise<void> {
  if (!results.some(({ records }) => records.length)) throw new Error('There is nothing to write.');
  const template = QCanvasManager.getCanvas(canvasId)!;
  if (stepTreeData.canvasType === ECanvasType.currentCanvas) {
    for (const { records, groups } of results) if (records.length) importData(template, records, groups);
    return;
  }
  const editor = useEditorStore();
  // What is selected stays behind on the template's canvas, and the panels mustn't show it any more.
  editor.resetCurrentState();
  useDisplayStore().resetDisplayPanelAttrs();
  const added: string[] = [];
  try {
    for (const { records, groups } of results) {
      const { id } = await editor.editorAddCanvas();
      added.push(id);
      const canvas = QCanvasManager.getCanvas(id)!;
      const { worldWidth: viewportWidth, worldHeight: viewportHeight } = template.viewport;
      canvas.resizeViewport({ viewportWidth, viewportHeight });
      copySettings(canvasId, id, records);
      copyLayers(template, canvas, records);
      importData(canvas, records, groups);
    }
  } catch (error) {
    for (const id of added.reverse()) await editor.editorRemoveCanvas({ id });
    throw error;
  }
}
