/*
 * Shows messages and device errors to the user on behalf of a package. Messages go through
 * showMessage, which filters by machine, reports usage and pushes an entry whose key later serves
 * to close it. Errors live in a store of their own, whose dialog is closed together with its last
 * entry.
 */
import { sensorsTrack } from '@/platform/analytics/usage-client';
import { useMessageStore, type MessageEntry, type MessageLink, type MessageType } from '@/platform/message-store';
import { useDeviceErrorStore, type DeviceError } from '@/project/stores/device-error-store';
import { useModalStore } from '@/project/stores/modal-store';
import type { TextKey } from '@/texts';
import { project } from './project';

type Message = Pick<MessageEntry, 'key' | 'options'> & {
  /** With a way on. */
  render?: { textI18nKey: string; link: MessageLink };
  args?: Record<string, string>;
  contentI18nKey?: string;
  type?: MessageType;
  /** Names the message in usage events. */
  gtmId?: string;
  /** The machine that it is about; of others nothing is shown. */
  instanceId?: string;
};

function destroyMessage(key: string, immediateClose?: boolean): void {
  useMessageStore().destroyMessage({ key, immediateClose });
}

/** Gives the function that closes it: at once, unless given false. */
function showMessage(message: Message): ((isImmediate?: boolean) => void) | undefined {
  const { args, contentI18nKey = '', type = 'info', options = {}, render, gtmId, instanceId } = message;
  // This comes before the usage event, so a message for another machine is neither shown nor
  // counted.
  if (instanceId && instanceId !== project.instanceId) return undefined;
  // Anything but success is reported as fail, which includes the default type info.
  if (gtmId) sensorsTrack('toast', { result: type === 'success' ? 'success' : 'fail', source: gtmId });
  // A caller that gives its own key can close the message through destroyMessage as well;
  // otherwise a random one keeps messages apart.
  const key = message.key || `device-${crypto.randomUUID()}`;
  useMessageStore().pushMessage({
    key,
    type,
    contentI18nKey: contentI18nKey as TextKey,
    contentI18nArgs: args,
    options,
    render: render as MessageEntry['render'],
  });
  return (isImmediate = true) => destroyMessage(key, isImmediate);
}

function createMessage() {
  const show = (type: MessageType) => {
    // The function is attached to itself as t, so message.info('key') and message.info.t('key') do
    // the same.
    const say = (contentI18nKey: string) => showMessage({ contentI18nKey, type });
    return Object.assign(say, { t: say });
  };
  return { info: show('info'), success: show('success'), warning: show('warning'), error: show('error') };
}

/** What the user is told. */
export const messages = {
  showMessage,
  destroyMessage,
  createMessage,
  message: createMessage(),

  receiveError: (error: DeviceError) => useDeviceErrorStore().pushDeviceError(error),
  delDeviceError: (code: string | number) => useDeviceErrorStore().delDeviceError(code),
  closeDeviceError(code: string | number): void {
    const errors = useDeviceErrorStore();
    // An unknown code returns early and leaves the dialog as it is.
    if (!errors.errorModalList.some(error => error.code === code)) return;
    errors.delDeviceError(code);
    // With the codes 3 and 7 listed, closing 3 keeps the dialog open and closing 7 then hides it.
    if (errors.errorModalList.length === 0) errors.setModalVisible(false);
  },
  get deviceErrorVisible(): boolean {
    return useDeviceErrorStore().visible;
  },
  set deviceErrorVisible(visible: boolean) {
    useDeviceErrorStore().setModalVisible(visible);
  },
  // The name is used directly as the property of the modal store, so it has to match one there.
  onUpdateModalVisible: (name: string, visible: boolean) => void Object.assign(useModalStore(), { [name]: visible }),
};
