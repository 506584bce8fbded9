import { cloneDeep } from 'lodash-es';
import type { CanvasRecord } from '@/canvas/formats/stored-canvas';
import { logger } from '@/platform/logger';
import { QCanvasManager } from '../canvases/registry';
import { neighbours } from '../neighbours';
import { opened } from './opened-document';

// All that a project has of one canvas. The file, the recovery copy and, through that, My Space take it from here and
// list nothing themselves: what a canvas gets one day is added here alone.

/** The record, but for its table, which is too large to be compared at each change. */
export function readCanvas(id: string, title: string): CanvasRecord | undefined {
  const canvas = QCanvasManager.getCanvas(id);
  if (!canvas) {
    logger.warn('=> project document: canvas is missing', id);
    return undefined;
  }
  const record = canvas.exportCanvasProjectJSON();
  const { extendInfo, ...otherMembers } = opened.kept?.canvases.get(id) ?? {};
  return {
    ...otherMembers,
    ...record,
    title,
    // The canvas goes on changing its own tables.
    layerData: cloneDeep(record.layerData),
    groupData: cloneDeep(record.groupData),
    extendInfo: { ...extendInfo, ...record.extendInfo },
  };
}

/** Pictures and drawings in the table are files. */
export async function withTable(record: CanvasRecord): Promise<CanvasRecord> {
  const batchData = await neighbours.batchTemplate.getSaveData?.({ canvasId: record.id, asFiles: true });
  return batchData && Object.keys(batchData).length ? { ...record, batchData } : record;
}

/** Whose parameters belong to it: without the record, since they change much more often. */
export function contentOf(id: string): { id: string; displays: { id?: string }[] } | undefined {
  const canvas = QCanvasManager.getCanvas(id);
  return canvas && { id, displays: canvas.storedElements() };
}
