/*
 * Mirrors the message client in reactive state for the page and turns the user's actions into
 * calls to it. Data flows one way: the client emits, the listeners here replace the arrays, and
 * the page draws them. Actions go back to the client and don't edit the lists themselves. Many
 * also report what was done to the service or to analytics.
 */
import { defineStore } from 'pinia';
import { ref, shallowRef } from 'vue';
import {
  gtmCloseCentralPop,
  gtmCloseNotifyPop,
  gtmListReadClick,
  gtmViewDetailsClick,
} from '@/platform/analytics/application-events';
import { useNetwork } from '@/platform/use-network';
import type { MessageButton, MessageCategory, MessageRecord } from '@/protocol/message-record';
import { getPageClient } from './page-client';
import { btnClickCb } from './tell-others';
import { followSize } from './view-size';

/** Milliseconds. */
const ERROR_TIME = 4500;

const report = ({ category, title: popName }: MessageRecord) => ({ category, popName });

/** What the message centre shows, and what its user does with it. */
export const useMessageCentre = defineStore('messageCentre', () => {
  const client = getPageClient();
  const { isOnline } = useNetwork();
  // Shallow refs notice only a new array, not a change inside it, so each update below must assign
  // a whole one.
  const list = shallowRef<MessageRecord[]>([]);
  const notifyMessages = shallowRef<MessageRecord[]>([]);
  const modalMessages = shallowRef<MessageRecord[]>([]);
  const category = ref<MessageCategory>();
  const onlyUnRead = ref(false);
  // Read once at creation; `closeModal` keeps it in step afterwards.
  const notDisturb = ref(client.notDisturb);
  const networkError = ref(false);
  const listVisible = ref(false);

  // The client changes its records; copies let the page see it.
  const takeList = (messages: MessageRecord[]) => (list.value = messages.map(message => ({ ...message })));
  client.on('messages', takeList);
  const takePopups = () => {
    // Until the listener is open, popups stay with the client and the page shows none. The event
    // "openNotifyListener" runs this again and fetches what has gathered.
    if (!client.openNotifyListener) return;
    notifyMessages.value = [...client.notifyMessages];
    modalMessages.value = [...client.modalMessages];
  };
  client.on('notifyMessages', takePopups);
  client.on('modalMessages', takePopups);
  client.on('openNotifyListener', takePopups);
  // Events tell only of later changes, so what the client already holds is fetched once by hand.
  takeList(client.getMessages());
  takePopups();

  // Passed as a function so that the refs are read at each call and not just once.
  followSize(() => ({
    listVisible: listVisible.value,
    modalLength: modalMessages.value.length,
    notifyLength: notifyMessages.value.length,
  }));

  let errorTimer: ReturnType<typeof setTimeout> | undefined;
  /** What is read offline would be unread again. */
  function isReachable(): boolean {
    if (isOnline.value) return true;
    networkError.value = true;
    // Without this an older timer would hide a newer error too soon. With attempts at 0 and 3000
    // ms, the error now goes at 7500 instead of 4500.
    clearTimeout(errorTimer);
    errorTimer = setTimeout(() => (networkError.value = false), ERROR_TIME);
    return false;
  }

  const tellService = (action: string, messageId: string) => void client.gtmMessageAction({ action, messageId });

  function openList(): void {
    listVisible.value = true;
    // The list appears at once with what is known, and the answer comes in later through the
    // "messages" event.
    void client.getOnlineMessages();
  }

  function updateCategory(chosen?: MessageCategory): void {
    // The client owns the filter and may settle on other values than those asked for, so both are
    // taken from its answer.
    const filter = client.updateCategory(chosen);
    category.value = filter.category;
    onlyUnRead.value = filter.onlyUnRead;
  }

  function updateOnlyUnRead(): void {
    onlyUnRead.value = client.updateOnlyUnRead();
  }

  function read({ uuid, status }: MessageRecord): void {
    // A message already read is neither marked nor reported to the service again.
    if (status === 'read') return;
    if (isReachable()) client.read(uuid);
    // Reported even when the message couldn't be marked as read.
    tellService('click_content', uuid);
  }

  /** The button beside a message in the list. */
  function readByButton(message: MessageRecord): void {
    read(message);
    gtmListReadClick(report(message));
  }

  function readAll(): void {
    if (isReachable()) void client.readAll();
  }

  function openAllMessage(): void {
    listVisible.value = false;
    client.openAllMessage();
  }

  function closeNotify({ uuid }: MessageRecord): void {
    client.closeNotify(uuid);
    tellService('click_notify', uuid);
  }

  /** Does what the message leads to; then it counts as read. */
  function follow(message: MessageRecord, isCard: boolean): void {
    const { uuid, link, linkTarget, isModal, viewDetailEvent } = message;
    // Leaving a card closes it, whereas an entry of the list is marked as read.
    const leave = () => (isCard ? closeNotify(message) : read(message));
    gtmViewDetailsClick(report(message));
    // Runs whether or not there is a link, and does nothing without an action.
    btnClickCb(uuid, viewDetailEvent);
    // What opens now lies behind the list.
    if (link || viewDetailEvent) listVisible.value = false;
    // A link takes precedence over a dialog: a message with both opens the link. One with neither
    // is simply left.
    if (link) {
      client.openLink(link, linkTarget);
      if (isCard) tellService('click_notify', uuid);
      leave();
    } else if (isModal) {
      // `leave` isn't called here; handling the card or the read state is up to the client.
      client.openModal(uuid);
      if (isCard) tellService('click_notify', uuid);
    } else leave();
  }

  function openIconLink(message: MessageRecord): void {
    // Without an icon link the card stays as it is.
    if (!message.iconLink) return;
    client.openLink(message.iconLink, message.linkTarget);
    tellService('click_notify', message.uuid);
    closeNotify(message);
  }

  function gtmNotify({ category: type, content: name }: MessageRecord): void {
    gtmCloseNotifyPop({ type, name });
  }

  function noteDialog({ uuid }: MessageRecord): void {
    tellService('show_modal', uuid);
  }

  function closeModal({ uuid, category: type }: MessageRecord, isQuiet: boolean): void {
    client.closeModal(uuid);
    gtmCloseCentralPop(type);
    // Closing a dialog without touching the choice leaves the stored one alone; only a change is
    // passed on.
    if (isQuiet === notDisturb.value) return;
    client.updateNotDisturb(isQuiet);
    notDisturb.value = isQuiet;
  }

  // A button may have an action, a link, both or neither; the dialog closes in each case.
  function pressButton(message: MessageRecord, button: MessageButton, index: number, isQuiet: boolean): void {
    btnClickCb(message.uuid, button.events);
    if (button.link) client.openLink(button.link, button.linkTarget);
    closeModal(message, isQuiet);
    tellService(`click_modal_button${index}`, message.uuid);
  }

  return {
    list,
    notifyMessages,
    modalMessages,
    category,
    onlyUnRead,
    notDisturb,
    networkError,
    listVisible,
    openList,
    updateCategory,
    updateOnlyUnRead,
    read,
    readByButton,
    readAll,
    follow,
    closeNotify,
    openIconLink,
    gtmNotify,
    noteDialog,
    closeModal,
    pressButton,
    // This is a function because the client's address isn't reactive: it is looked up at each
    // call.
    hasAllMessages: () => client.allMessagesUrl !== '',
    openAllMessage,
    shiftNotify: () => client.shiftNotify(),
  };
});
