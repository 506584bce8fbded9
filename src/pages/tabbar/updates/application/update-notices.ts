/*
 * Sends notices about an update that goes on out of sight to the message center, by way of the
 * main process. Both exported functions choose the texts and leave the sending to notifyMsgCenter;
 * they return at once and don't report whether the notice arrived.
 */
import { logger } from '@/platform/logger';
import { postMessageToMain } from '@/platform/view-messages';
import { MESSAGE_VIEW_EVENT } from '@/protocol/view-events';
import { t } from '@/texts';
import { UpdaterStep } from '../../stores/software-update-state';

const KIND = { category: 'system', type: 'update', isPin: false, isModal: false } as const;

interface Notice {
  title: string;
  content: string;
  isHide?: boolean;
  /** What its button hands to who shows the result. */
  payload: string;
}

/**
 * The payload is taken out of the notice because it belongs inside viewDetailEvent, not beside the
 * title. The rest is spread last, so isHide is sent only where the caller has set it. A failed
 * send is logged and goes no further.
 */
function notifyMsgCenter({ payload, ...notice }: Notice): void {
  postMessageToMain(MESSAGE_VIEW_EVENT.SendToMessageCenter, {
    uuid: crypto.randomUUID(),
    ...KIND,
    viewDetailText: t('v2_3.view_details'),
    viewDetailEvent: { name: 'viewSoftwareUpdateResult', payload },
    isNotify: true,
    notifyStatus: 'not',
    ...notice,
  }).catch((error: unknown) => logger.error('=> update notice', error));
}

/** The download goes on while the user works. */
export function tellBackground(): void {
  notifyMsgCenter({
    title: t('setting.software_update'),
    content: t('v2_4.background_download_entered'),
    isHide: true,
    payload: '',
  });
}

/** How a download has ended that the user had sent away. */
export function tellResult(result: UpdaterStep, version: string): void {
  // Only Fail gets the text about the network; whatever else is passed counts as a finished
  // download.
  const text =
    result === UpdaterStep.Fail
      ? { title: t('v2_4.new_version_version_3', { version }), content: t('v2_4.please_check_network') }
      : { title: t('v2_4.new_version_version_2', { version }), content: t('v2_4.new_installation_package') };
  notifyMsgCenter({ ...text, payload: JSON.stringify({ result }) });
}
