import { deepCopy } from '@/canvas/model/deep-copy';
import { withMasks } from '@/canvas/model/record';
import type { ElementParameters } from '@/protocol/element-parameters';
import type { DeviceExtension, Values } from '@/project/device-extension';
import { completeRecord } from './element-records';
import type { MachineOffers } from './machine-offers';
import type { ElementSummary, LiveCanvasParameters, StoredCanvasParameters } from './records';

/** What a file has of a canvas, for the machine of now. Records of elements that aren't there any more stay behind. */
export function readCanvas(
  machine: MachineOffers,
  { mode, data, displays: stored }: StoredCanvasParameters,
  elements: readonly ElementSummary[],
  ext?: Pick<DeviceExtension, 'util'>,
): LiveCanvasParameters {
  const values: Values = deepCopy(data?.[mode] ?? {});
  ext?.util?.handlePathPlanning?.(values, mode);
  const place = { deviceValues: { ...values, mode } };
  const present = new Map(withMasks(elements).map(element => [element.id, element]));
  const displays: Record<string, ElementParameters> = {};
  for (const [id, record] of stored instanceof Map ? stored : Object.entries<ElementParameters>(stored ?? {})) {
    const element = present.get(id);
    if (element) displays[id] = completeRecord(machine, place, element, deepCopy(record));
  }
  return { mode, data: { ...machine.defaultDeviceValues(mode), ...values }, displays };
}
