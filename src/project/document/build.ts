import type { CanvasRecord } from '@/canvas/formats/stored-canvas';
import { withMasks } from '@/canvas/model/record';
import { version } from '@/platform/bridge';
import type { DeviceExtension } from '../device-extension';
import { neighbours } from '../neighbours';
import type { CanvasParameters, ProcessingDataSource } from '../processing-data-source';
import { readCanvas } from './canvas-part';
import { opened } from './opened-document';
import { parametersIn, type DeviceBlock, type ProjectDocument } from './project-document';

export const VERSION = version ?? '0.0.0.0';

interface ListedCanvas {
  id: string;
  title: string;
}

type Scheme = { id?: unknown };
/** What decides which processing parameters a canvas still needs. */
type CanvasContent = Pick<CanvasRecord, 'id'> & { displays: readonly { id?: string }[] };

const NO_MATERIAL_SCHEME = new Set<unknown>(['customize', 'official']);

/** The document of the given canvases and of the machine, as they are now. */
export function toJson(
  canvasId: string,
  canvasList: readonly ListedCanvas[],
  ext: DeviceExtension | null | undefined,
  dataSource: ProcessingDataSource | null | undefined,
  schemes: readonly Scheme[] = [],
  cover?: string,
): ProjectDocument {
  const canvas = canvasList.flatMap(({ id, title }) => readCanvas(id, title) ?? []);
  return {
    canvasId,
    canvas,
    ...getExtension(ext),
    device: getDeviceData(ext, dataSource, canvas, schemes),
    version: VERSION,
    created: opened.created ?? Date.now(),
    modify: Date.now(),
    ua: navigator.userAgent,
    meta: opened.meta ?? [],
    ...(cover !== undefined && { cover }),
    minRequiredVersion: '',
    ...opened.kept?.members,
  };
}

export function getExtension(ext: DeviceExtension | null | undefined): Pick<ProjectDocument, 'extId' | 'extName'> {
  if (!ext) return { extId: opened.kept?.extId ?? '', extName: opened.kept?.extName ?? '' };
  return { extId: ext.id, extName: neighbours.device.extList?.find(({ extId }) => extId === ext.id)?.name };
}

export function getDeviceData(
  ext: DeviceExtension | null | undefined,
  dataSource: ProcessingDataSource | null | undefined,
  canvases: readonly CanvasContent[],
  schemes: readonly Scheme[] = [],
): DeviceBlock {
  if (!ext && opened.kept) return opened.kept.device;
  const data = dataSource?.projectData ?? new Map<string, CanvasParameters>();
  const materials = pruneParameters(data, canvases, schemes);
  return {
    id: ext?.id ?? '',
    power: ext?.deviceInfo?.power || ext?.config?.defaultPower || 0,
    data,
    ...materials,
    ...(ext && { customProjectData: ext.getCustomProjectData?.() }),
  };
}

/** Parameters of what is on the given canvases only, by canvas. */
export function getFormatProcessParams(
  ext: DeviceExtension | null | undefined,
  dataSource: ProcessingDataSource | null | undefined,
  canvases: readonly CanvasContent[],
  schemes: readonly Scheme[] = [],
): Map<string, CanvasParameters> {
  return parametersIn(getDeviceData(ext, dataSource, canvases, schemes));
}

/** Removes from `data` itself what is no longer on a canvas, and lists the materials that the rest uses. */
function pruneParameters(
  data: Map<string, CanvasParameters>,
  canvases: readonly CanvasContent[],
  schemes: readonly Scheme[],
) {
  const materialList: Scheme[] = [];
  const materialTypeList: Scheme[] = [];
  for (const [canvasId, parameters] of data) {
    const canvas = canvases.find(({ id }) => id === canvasId);
    if (!canvas) {
      data.delete(canvasId);
      continue;
    }
    const material = parameters.data?.[parameters.mode ?? '']?.material;
    const local = material ? neighbours.materials.localMaterial?.find(({ id }) => id === material) : undefined;
    if (local && !materialList.some(({ id }) => id === local.id)) materialList.push(local);

    const ids = new Set(withMasks(canvas.displays).map(({ id }) => id));
    const types = new Set<unknown>();
    for (const [id, element] of parameters.displays ?? []) {
      if (!ids.has(id)) parameters.displays!.delete(id);
      else for (const { materialType } of Object.values(element.data ?? {})) types.add(materialType);
    }
    materialTypeList.push(...schemes.filter(({ id }) => types.has(id) && !NO_MATERIAL_SCHEME.has(id)));
  }
  return { materialList, materialTypeList };
}
