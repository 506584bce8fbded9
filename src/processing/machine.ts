import { PROCESSING_EVENT } from '@/protocol/processing';
import { neighbours } from '@/project/neighbours';
import type { DeviceExtension, DeviceInfo } from '@/project/device-extension';

const DISCONNECTED = 'disConnect';

/** The machine as this area sees it: the current one unless an instance is named. */
export const machine = {
  get ext(): DeviceExtension | undefined {
    return neighbours.device.ext;
  },
  get instanceId(): string {
    return neighbours.device.currentInstanceId ?? machine.ext?.instanceId ?? '';
  },
  find(instanceId: string): DeviceExtension | undefined {
    if (machine.ext?.instanceId === instanceId) return machine.ext;
    return neighbours.device.getExtById?.(instanceId);
  },
  get info(): Partial<DeviceInfo> {
    return neighbours.device.deviceInfo ?? machine.ext?.deviceInfo ?? {};
  },
  get power(): number | number[] {
    return neighbours.device.currentPower ?? machine.info.power ?? machine.ext?.config.defaultPower ?? 0;
  },
};

/** The machine's state in the application's words; nothing for one that the extension doesn't translate. */
export function processStatusOf(ext?: DeviceExtension, status?: unknown): PROCESSING_EVENT | undefined {
  const map = ext?.config.process?.processingStateMap ?? {};
  if (Object.keys(map).length === 0) return status as PROCESSING_EVENT | undefined;
  return typeof status === 'string' && Object.hasOwn(map, status) ? map[status] : undefined;
}

/**
 * Whether this page has sent the job that a machine names: another project or computer may have begun one since. A
 * machine that names none has the one that was sent.
 */
export const isJobOf = ({ taskManager, deviceInfo }: DeviceExtension, taskId?: string): boolean =>
  !taskId || taskId === taskManager.getTask(deviceInfo.snCode).id;
export const hasOwnJob = (ext: DeviceExtension): boolean => isJobOf(ext, ext.deviceInfo.taskId);

/** Settles with the work, or rejects as soon as the machine is gone. */
export async function untilDisconnected<Result>(ext: DeviceExtension, work: Promise<Result>): Promise<Result> {
  let leave: () => void = () => {};
  const lost = new Promise<never>((_, reject) => {
    leave = () => reject(new Error(DISCONNECTED));
    ext.on('disconnect', leave);
  });
  try {
    return await Promise.race([work, lost]);
  } finally {
    ext.off('disconnect', leave);
  }
}
