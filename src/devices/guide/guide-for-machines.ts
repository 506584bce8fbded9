import { postMessageToAllView } from '@/platform/view-messages';
import { neighbours } from '@/project';
import { MachineType } from '@/protocol/processing';
import type { DeviceGuide } from './guide-types';
import { isGuideUnderWay, useProjectGuideStore } from './project-guide-store';

type Options = Record<string, unknown> | undefined;

/** Someone with several machines knows how they work. */
function hasSeveralMachines(): boolean {
  const used = Object.values(neighbours.device.usedDevices ?? {});
  const isOfType =
    used.some(({ machineType }) => machineType) || neighbours.device.ext?.machineType === MachineType.LASER;
  return used.length > 1 && isOfType;
}

/** Nothing may cover the buttons that stop its job: the guide comes with the next connection. */
const isAtWork = () => neighbours.device.ext?.isInProcessing === true;

async function introduce(options: Options, more: object = {}): Promise<void> {
  void postMessageToAllView({ type: 'reshowGuide', from: 'device', options, ...more });
  const { ext } = neighbours.device;
  if (!ext) return;
  ext.deviceInfo = { shouldShowGuide: false };
  await ext.updateUsedDevice({ shouldShowGuide: false });
}

function showForProject(): boolean {
  const guide = useProjectGuideStore();
  const config = neighbours.device.ext?.config.guideConfig as DeviceGuide | false | undefined;
  if (!config || !guide.shouldShowGuide()) return false;
  guide.prepareGuide(config);
  return true;
}

/** What packages of machine models ask for after a connection. */
export const deviceGuide = {
  async show(options?: Options): Promise<void> {
    if (isGuideUnderWay() || isAtWork()) return;
    const { deviceInfo, machineType } = neighbours.device.ext ?? {};
    if (deviceInfo?.shouldShowGuide && machineType && !hasSeveralMachines()) return introduce(options);
    const guide = useProjectGuideStore();
    if (!showForProject() && !guide.isGuide) await guide.runAfterGuideTasks();
  },

  async showForConnection(options?: Options): Promise<{ guide: boolean }> {
    if (!neighbours.device.ext?.deviceInfo.shouldShowGuide || isAtWork()) return { guide: false };
    const completed = new Promise<void>(resolve => {
      const hear = ({ data, source }: MessageEvent) => {
        if (data?.type !== 'completeGuide' || (source !== null && source !== window)) return;
        removeEventListener('message', hear);
        resolve();
      };
      addEventListener('message', hear);
    });
    await introduce(options, { autoShowProjectGuide: false });
    await completed;
    return { guide: true };
  },

  showForProject: (): void => void showForProject(),
};
