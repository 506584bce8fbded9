/*
 * Maps the events of the host and other views to calls on the message client. Login and logout set
 * its token, and machine events extend what it follows. Most handlers merely translate the event's
 * shape.
 */
import { gtmLoginWithKey, gtmLogout } from '@/platform/analytics/usage-client';
import type { MessageHandlers } from '@/platform/event-manager';
import { logger } from '@/platform/logger';
import type { MessageNotice } from '@/protocol/message-record';
import type { MessageClient } from './client/message-client';
import { followMachines } from './follow-machines';

/** What the message centre answers, by name. */
export function createMessageTable(client: MessageClient, openList: () => void): MessageHandlers {
  // A notice counts as waiting only if it asks for this check and has both an instance and a type,
  // and an open dialog matches in both. With either missing it is sent, even if a similar one is
  // open.
  const isWaiting = ({ needRemoveRepeat, usedInstanceId, messageType }: MessageNotice) =>
    Boolean(needRemoveRepeat && usedInstanceId && messageType) &&
    client.modalMessages.some((waiting: Partial<MessageNotice>) => {
      return waiting.usedInstanceId === usedInstanceId && waiting.messageType === messageType;
    });

  return {
    openMessageCenter: openList,
    SendToMessageCenter({ data }) {
      // One that is there already isn't added; its sender needn't know.
      if (!isWaiting(data)) client.send(data).catch((error: unknown) => logger.info('=> message not added', error));
    },
    SetJobRuns: ({ data }) => client.setJobRuns(data),
    LanguageChange({ value }) {
      client.lang = value;
    },
    LoginResult({ data }) {
      // A result without a token leaves the empty string, the same state as after logging out.
      client.token = data?.ut ?? '';
      if (data?.userInfo?.uid) gtmLoginWithKey(data.userInfo.uid);
    },
    LogoutResult() {
      client.token = '';
      gtmLogout();
    },
    messageCenterTopicDevice({ payload: { productID, snCode } }) {
      // The event names one machine, the client takes lists. A missing part becomes an empty list,
      // so a machine without a serial number gives its product id alone.
      client.setDeviceTopic({ devices: productID ? [productID] : [], deviceSnCode: snCode ? [snCode] : [] });
    },
    UpdateUsedDevice: () => followMachines(client),
    OpenNotifyListenerEvent: () => client.openNotifyListenerEvent(),
  };
}
