import { unionBy } from 'lodash-es';
import type { ElementRecord } from '@/canvas/model/record';
import { DATA_SOURCE_EVENTS, PROCESSING_TYPE } from '@/protocol/processing';
import { FileType } from '@/protocol/view-events';
import { opened } from '@/project/document/opened-document';
import { neighbours } from '@/project/neighbours';
import { takeSettings } from '@/project/open/load-machine';
import type { CanvasParameters } from '@/project/processing-data-source';
import type { DeviceExtension, Values } from '@/project/device-extension';
import { QCanvasManager } from '@/project/canvases/registry';
import { useProcessParamsStorage } from '@/recovery/process-params-storage';
import { ExtManager } from '../extension/ext-manager';
import { isEqualPower } from './instance-id';

interface Entry {
  id: string;
  mode?: string;
  data?: Values;
  displays: Values[];
}

const pick = ({ id, type, isFill, processIgnore = false, processingType, data, setAside }: Values) => ({
  id,
  type,
  isFill,
  processIgnore,
  processingType,
  data,
  setAside,
});

/** What the opened project says of a canvas, as long as its own machine isn't known here. */
const keptOf = (canvasId: string): Map<string, Values> =>
  opened.kept?.device.data?.get?.(canvasId)?.displays ?? new Map<string, Values>();

/** What a project without parameters begins with. What another machine was to cut isn't engraved by this one. */
const fromCanvases = (): Entry[] =>
  [...QCanvasManager.canvasList].map(([id, canvas]) => {
    const records = canvas.exportCanvasJSON() as ElementRecord[];
    const { FILL_VECTOR_ENGRAVING, VECTOR_ENGRAVING } = PROCESSING_TYPE;
    const kept = keptOf(id);
    const displays = records.map(({ id: element, type, isFill }) => {
      const { processingType = isFill ? FILL_VECTOR_ENGRAVING : VECTOR_ENGRAVING, processIgnore } =
        kept.get(element!) ?? {};
      return pick({ id: element, type, isFill, processingType, processIgnore });
    });
    return { id, displays };
  });

const fromParameters = (projectData: Map<string, CanvasParameters>): Entry[] =>
  [...projectData].map(([id, { mode, data = {}, displays = new Map<string, Values>() }]) => ({
    id,
    mode,
    data: data[mode ?? ''] ?? {},
    displays: [...displays].map(([element, record]) => pick({ ...record, id: element })),
  }));

/**
 * The package of the project's machine may have come only after the project was opened, and then finds what the project
 * was saved with. False when there is nothing for this machine.
 */
export async function takeKeptSettings(ext: DeviceExtension): Promise<boolean> {
  const { extId = '', device } = opened.kept ?? {};
  const { alias = [] } = ExtManager.extList.find(model => model.extId === ext.id) ?? {};
  if (!device || ![ext.id, ...alias].includes(extId) || !isEqualPower(device.power, ext.deviceInfo.power)) return false;
  neighbours.materials.importProjectMaterial?.(device.materialList ?? [], true);
  const canvas = [...QCanvasManager.canvasList.values()].map(one => {
    const record = one.exportCanvasProjectJSON();
    // Undo may bring back what the user has deleted since, or something was made of it.
    const former = [...keptOf(one.id)].map(([id, known]) => ({ ...known, id }));
    return { ...record, displays: unionBy(record.displays, former, 'id') };
  });
  const isTaken = await takeSettings(ext, { device, canvas, type: FileType.LOCAL });
  if (isTaken) neighbours.job.DataSourceManage?.dataSource?.emit(DATA_SOURCE_EVENTS.UPDATE_FORM_DATA);
  return isTaken;
}

/** Fits the parameters of all canvases to the machine that is bound now. What was `left` with it comes back. */
export async function setLastDisplayData(
  projectData?: Map<string, CanvasParameters>,
  transformParams?: unknown,
  localMaterials: { id?: unknown }[] = [],
  left?: unknown,
): Promise<void> {
  const { dataSource } = neighbours.job.DataSourceManage ?? {};
  if (!dataSource) return;
  const entries = projectData ? fromParameters(projectData) : fromCanvases();
  const used = new Set(entries.map(({ data }) => data?.material));
  const materials = Object.fromEntries(localMaterials.filter(({ id }) => used.has(id)).map(one => [one.id, one]));
  dataSource.resetData(entries, transformParams, materials, left);
  await useProcessParamsStorage().handleInitProcessParams(entries.map(({ id }) => id));
}
