import { cloneDeep, pick } from 'lodash-es';
import type { ElementRecord } from '@/canvas/model/record';
import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import { neighbours, useEditorStore } from '@/project';
import { QCanvasManager } from '@/project/canvases/registry';
import { DATA_SOURCE_EVENTS } from '@/protocol/processing';
import { BatchTemplatePreview } from '../canvas/preview-canvases';
import type { BatchTemplateData } from '../data/batch-template-data';
import { ECanvasType, type BatchCanvasItem } from '../names';

/** The copies of one preview, as records. */
function readCopies({ canvasData, currentCanvasDisplaysIds }: BatchCanvasItem): ElementRecord[] {
  const canvas = BatchTemplatePreview.getPreviewCanvas(canvasData.id);
  const ids = new Set(currentCanvasDisplaysIds.flat());
  return canvas?.exportCanvasJSON().filter(({ id }) => ids.has(id!)) ?? [];
}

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
    for (const ids of groups) if (ids.length > 1) canvas.createGroup(ids, false, false);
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
  dataSource.setCanvasData?.(to, { ...cloneDeep({ ...source, displays: {} }) });
  const displayJSONs = records.map(({ id, type, isFill, sourceId }) => ({ id, type, isFill, sourceId }));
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

/** Puts the results beside the template, or on canvases of their own. */
export async function saveCanvasData({ canvasId, stepTreeData }: BatchTemplateData): Promise<void> {
  const { canvasType, stepThreeCanvasList } = stepTreeData;
  // All is read before anything changes.
  const results = stepThreeCanvasList.map(item => ({
    records: readCopies(item),
    groups: item.currentCanvasDisplaysIds,
  }));
  if (canvasType === ECanvasType.currentCanvas) {
    const canvas = QCanvasManager.getCanvas(canvasId);
    for (const { records, groups } of results) if (canvas && records.length) importData(canvas, records, groups);
    return;
  }
  const template = QCanvasManager.getCanvas(canvasId)!;
  for (const { records, groups } of results) {
    const { id } = await useEditorStore().editorAddCanvas();
    const canvas = QCanvasManager.getCanvas(id)!;
    const { worldWidth: viewportWidth, worldHeight: viewportHeight } = template.viewport;
    canvas.resizeViewport({ viewportWidth, viewportHeight });
    copySettings(canvasId, id, records);
    copyLayers(template, canvas, records);
    importData(canvas, records, groups);
  }
}
