import { neighbours } from '@/project/neighbours';
import { deviceGuide } from '../../guide/guide-for-machines';
import { useProjectGuideStore } from '../../guide/project-guide-store';

/** What helps a machine and its user to each other. */
export const machine = {
  tryToConnectExt(from: string): void {
    const { ext, tryToConnectExt } = neighbours.device;
    if (ext) void tryToConnectExt?.(ext, from);
  },
  async updateExt(instanceId: string): Promise<void> {
    await neighbours.device.checkExtShouldUpdate?.(instanceId);
    await neighbours.device.downloadExt?.({ instanceId });
  },

  showGuideFromDevice: deviceGuide.show,
  showDeviceConnectGuide: deviceGuide.showForConnection,
  showDeviceProjectGuide: deviceGuide.showForProject,
  runAfterGuideTasks: () => useProjectGuideStore().runAfterGuideTasks(),

  /** Finds out from the full path of a picture what lies in the machine. The guide isn't interrupted for it. */
  identityMaterial(data: unknown): unknown {
    if (useProjectGuideStore().isGuide) return undefined;
    return neighbours.materials.identityMaterial?.(data);
  },
};
