/*
 * Builds the notices about wireless setup and safety training and sends them to the message
 * centre, at once or after the guide. A waiting notice is kept twice: as a task in this tab and as
 * a mark in the start parameters. When the guide starts in a new tab the marks go along as its
 * payload, and setNotifyConfig turns them into tasks again there.
 */
import { getServiceSettings } from '@/platform/services/service-settings';
import { addParamsToUrl } from '@/platform/url';
import { postMessageToMain } from '@/platform/view-messages';
import type { MessageNotice } from '@/protocol/message-record';
import { MachineType } from '@/protocol/processing';
import { safeVideoKeysMap } from '@/protocol/user';
import { ALL_VIEW_EVENT, COMMON_VIEW_EVENT, MESSAGE_VIEW_EVENT } from '@/protocol/view-events';
import { useLocaleStore } from '@/project/stores/locale-store';
import { useProjectStore } from '@/project/stores/project-store';
import type { DeviceExtension, Values } from '@/project/device-extension';
import { translate } from '@/texts';
import { useProjectGuideStore } from './project-guide-store';

type Translate = (key: string) => string;

/**
 * A function and not a constant, so that each notice gets an id of its own.
 */
const device = (): MessageNotice => ({
  uuid: crypto.randomUUID(),
  category: 'device',
  isNotify: true,
  isModal: false,
  notifyStatus: 'not',
});

export const sendNotice = (notice: MessageNotice) => postMessageToMain(MESSAGE_VIEW_EVENT.SendToMessageCenter, notice);

/** The machine that came by cable could work without one. */
const createGuideWifiNotify = ({ t, projectId }: { t: Translate; projectId: string }): MessageNotice => ({
  ...device(),
  title: t('v2_4.wifi_connection_available'),
  content: t('v2_4.configure_wi_fi'),
  viewDetailText: t('v2_4.go_now'),
  viewDetailEvent: { name: ALL_VIEW_EVENT.OpenDeviceWifiConfigPanel, payload: { projectId } },
});

/**
 * Machines of the type PRINT get the printing video, and others, also those without a type, the
 * laser one. The link is left out when the service settings name no site.
 */
export function createGuideSafetyNotify({ t, machineType }: { t: Translate; machineType?: string }): MessageNotice {
  const { videoType } = machineType === MachineType.PRINT ? safeVideoKeysMap.PRINT : safeVideoKeysMap.LASER;
  // Slashes at the end are removed because the path below brings its own: site// becomes site.
  const site = getServiceSettings().site?.studio?.replace(/\/+$/, '');
  return {
    ...device(),
    type: 'learning',
    isPin: false,
    title: t('v2_6.preuse_training'),
    content: t('v2_6.currently_connected_device'),
    ...(site && {
      link: addParamsToUrl(`${site}/profile/training`, { 'video-type': videoType, l: useLocaleStore().langKey }),
    }),
  };
}

/** Lets a notice wait until the guide is over, also when that runs in another tab. */
export function configTaskAfterExtGuide(notice: MessageNotice, snCode: string, key: string): void {
  const guide = useProjectGuideStore();
  // The parameters hold one snCode for all marks, so a later notice for another machine replaces
  // the code of the earlier one.
  guide.setStartGuideParams({ [key]: true, snCode });
  guide.setAfterGuideTask(key, snCode, async () => {
    // The mark goes first, so a guide that starts afterwards doesn't carry a notice that is
    // already being sent.
    guide.dropStartGuideParam(key);
    await sendNotice(notice);
  });
}

/** After the first connection of a machine. */
export function showNetworkSetupHint(ext: DeviceExtension, { afterGuide = false } = {}): void {
  if (ext.disableGuideWifiNotify) return;
  const hint = createGuideWifiNotify({ t: translate, projectId: useProjectStore().projectID });
  // A machine that brings a guide puts the hint off even if the caller didn't ask for it.
  if (afterGuide || ext.config.guideConfig)
    configTaskAfterExtGuide(hint, ext.deviceInfo.snCode ?? '', 'shouldShowWifiConfigNotify');
  else void sendNotice(hint);
}

/** Notices that the tab which has started this one's guide left to it. */
export async function setNotifyConfig(): Promise<void> {
  const projectId = useProjectStore().projectID;
  const tab = await postMessageToMain(COMMON_VIEW_EVENT.GetTabInfo, { id: projectId });
  // A tab that was opened without a payload gives an empty object here, and then nothing is
  // scheduled.
  const { shouldShowWifiConfigNotify, shouldShowSafeConfigNotify, snCode = '' } = (tab?.payload ?? {}) as Values;
  if (shouldShowWifiConfigNotify)
    configTaskAfterExtGuide(createGuideWifiNotify({ t: translate, projectId }), snCode, 'shouldShowWifiConfigNotify');
  if (shouldShowSafeConfigNotify) {
    // The mark carries no machine type, so the laser variant is used here.
    const notice = createGuideSafetyNotify({ t: translate, machineType: MachineType.LASER });
    configTaskAfterExtGuide(notice, snCode, 'shouldShowSafeConfigNotify');
  }
}
