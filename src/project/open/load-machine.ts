import { isEmpty } from 'lodash-es';
import type { CanvasRecord } from '@/canvas/formats/stored-canvas';
import { logger } from '@/platform/logger';
import type { Material } from '@/protocol/materials';
import { FileType } from '@/protocol/view-events';
import { useProcessParamsStorage } from '@/recovery/process-params-storage';
import { useProjectStorage } from '@/recovery/project-storage';
import { type DeviceBlock, MOST_CANVASES } from '../document/project-document';
import type { DeviceExtension } from '../device-extension';
import { byLastUse } from '../last-used';
import { neighbours, type UsedDevice } from '../neighbours';
import { useProcessingParamStore } from '../stores/processing-param-store';

/** Of several machines of the model, one of the power that the project is for: another would need other settings. */
function lastUsed(extId: string, power?: number | number[]): UsedDevice | undefined {
  const known = Object.entries(neighbours.device.usedDevices ?? {})
    .filter(([key, { snCode }]) => key.split(':')[0] === extId && snCode)
    .map(([, device]) => device);
  known.sort(byLastUse);
  return known.find(device => String(device.power) === String(power)) ?? known[0];
}

interface StoredSettings {
  device: DeviceBlock;
  canvas: Pick<CanvasRecord, 'id' | 'displays'>[];
  type: FileType;
}

/** One for each canvas at most: they join the user's list, and thousands of them would stay there for good. */
const materialsOf = ({ materialList }: DeviceBlock) =>
  (Array.isArray(materialList) ? materialList.slice(0, MOST_CANVASES) : []) as Material[];

/** Brings back the machine that the project is for, with its settings. */
export async function loadMachine(
  request: StoredSettings & { extId: string; power?: number | number[] },
): Promise<void> {
  const { extId, power, device } = request;
  try {
    const known = lastUsed(extId, power);
    const record = known ? { ...known, ...(power && { power }) } : { power };
    const ext = extId ? await neighbours.device.loadExt?.(extId, record) : undefined;
    neighbours.materials.importProjectMaterial?.(materialsOf(device), true);
    // Without its machine, the project keeps what it has of it.
    if (!ext) return;
    await neighbours.device.updateCurrentInstanceId?.(ext, { rebuildData: false });
    await takeSettings(ext, request);
  } catch (error) {
    logger.error('=> load project ext', error);
  }
}

/** The machine that is current gets the settings that the project was saved with. False when there are none. */
export async function takeSettings(ext: DeviceExtension, { device, canvas, type }: StoredSettings): Promise<boolean> {
  ext.setCustomProjectData?.(device.customProjectData ?? {});
  const data = await parametersOf(device, ext);
  const schemes = device.materialTypeList ?? [];
  const materials = materialsOf(device);
  const parameters = useProcessingParamStore();
  await parameters.importParamScheme(schemes);
  if (isEmpty(data)) return false;
  const { dataSource } = neighbours.device;
  dataSource?.setProjectData?.(data, canvas, parameters.paramSchemeList, ext);
  // The recommendations of the new machine's materials, which are still on their way.
  await neighbours.materials.updateLocalMaterial?.();
  // The list in the machine's words is for the mode of one canvas.
  const { localMaterial = [], transformParams } = neighbours.materials;
  dataSource?.batchUpdateOfficialMaterial?.([], [...localMaterial, ...materials], transformParams);
  dataSource?.batchUpdateCustomProcessData?.(schemes);
  neighbours.materials.updateUsingMaterialToCommon?.();
  await useProcessParamsStorage().handleInitProcessParams(canvas.map(({ id }) => id));
  if (type === FileType.LOCAL || type === FileType.OLD_CLOUD)
    await useProjectStorage().handleUpdateProjectMaterial(
      { materialList: materials, materialTypeList: schemes },
      false,
    );
  return true;
}

/** The parameters of all canvases, as the machine reads them. */
async function parametersOf(device: DeviceBlock, ext: DeviceExtension): Promise<unknown> {
  const stored: unknown = device.data ?? {};
  const opened = (await ext.handleProjectOpened?.(stored)) as { projectData?: object } | undefined;
  return [opened?.projectData, stored].find(data => !isEmpty(data)) ?? device.smbData;
}
