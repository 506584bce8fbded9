import { delay } from '@/platform/async';
import { postMessageToAllView } from '@/platform/view-messages';
import { neighbours } from '@/project/neighbours';
import { MachineType } from '@/protocol/processing';
import { hasOpenDialog } from '@/ui';
import { ExtIndexDBWrapper } from '../used-devices';
import type { DeviceGuide } from './guide-types';
import { isGuideUnderWay, useProjectGuideStore } from './project-guide-store';

/** Steps that a package brings in place of the window's own. */
type Options = { element?: string }[] | undefined;

const LOOK_AGAIN = 300;

/** Someone with several machines knows how they work. The page itself hears of a new one a moment later. */
async function hasSeveralMachines(): Promise<boolean> {
  const used = await ExtIndexDBWrapper.getInstance().getAllData();
  const isOfType =
    used.some(({ machineType }) => machineType) || neighbours.device.ext?.machineType === MachineType.LASER;
  return used.length > 1 && isOfType;
}

/** Nothing may cover the buttons that stop its job: the guide comes with the next connection. */
const isAtWork = () => neighbours.device.ext?.isInProcessing === true;

/** The window's own steps tell of a laser; and nobody is led to a control that isn't there. */
function findSteps(options: Options): { options: Options } | undefined {
  if (!options) return neighbours.device.ext?.machineType === MachineType.PRINT ? undefined : { options };
  if (!Array.isArray(options)) return { options };
  const there = options.filter(({ element }) => !element || document.querySelector(element));
  return there.length > 0 ? { options: there } : undefined;
}

/** An open dialog holds what the user is doing. */
async function untilNoDialog(): Promise<void> {
  while (hasOpenDialog()) await delay(LOOK_AGAIN);
}

async function introduce(guide: object): Promise<void> {
  void postMessageToAllView({ type: 'reshowGuide', from: 'device', ...guide });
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
    await untilNoDialog();
    // That dialog may have led to another machine.
    const isNewcomer = !(await hasSeveralMachines());
    if (isGuideUnderWay() || isAtWork()) return;
    const { deviceInfo, machineType } = neighbours.device.ext ?? {};
    const steps = findSteps(options);
    if (steps && deviceInfo?.shouldShowGuide && machineType && isNewcomer) return introduce(steps);
    const guide = useProjectGuideStore();
    if (!showForProject() && !guide.isGuide) await guide.runAfterGuideTasks();
  },

  async showForConnection(options?: Options): Promise<{ guide: boolean }> {
    await untilNoDialog();
    const steps = findSteps(options);
    if (!steps || !neighbours.device.ext?.deviceInfo.shouldShowGuide || isAtWork()) return { guide: false };
    const completed = new Promise<void>(resolve => {
      const hear = ({ data, source }: MessageEvent) => {
        if (data?.type !== 'completeGuide' || (source !== null && source !== window)) return;
        removeEventListener('message', hear);
        resolve();
      };
      addEventListener('message', hear);
    });
    await introduce({ ...steps, autoShowProjectGuide: false });
    await completed;
    return { guide: true };
  },

  showForProject: (): void => void showForProject(),
};
