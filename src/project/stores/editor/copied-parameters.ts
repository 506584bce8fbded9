import { pick } from 'lodash-es';
import { deepCopy } from '@/canvas/model/deep-copy';
import { neighbours } from '../../neighbours';
import type { CopiedParameters } from '../../processing-data-source';

/** Which machine the project is set for; each power of a laser has values of its own. */
export const machineNow = (): string => [neighbours.device.extId, neighbours.device.currentPower].flat().join();

/** How elements of the current canvas are processed now: only what is in force, since thousands may be copied at once. */
export function copyParameters(ids: readonly string[]): CopiedParameters | undefined {
  const { dataSource, isTjDevice } = neighbours.device;
  if (!dataSource || isTjDevice) return undefined;
  const known = dataSource.getProcessingData();
  const displays = ids.flatMap(id => {
    const record = known[id];
    if (!record) return [];
    const { data, processingType, setAside } = record;
    return [[id, deepCopy({ ...record, data: pick(data, processingType, setAside?.processingType ?? []) })] as const];
  });
  const { material, mode } = dataSource.getDeviceFormValues();
  return { machine: machineNow(), material, mode, displays: Object.fromEntries(displays) };
}
