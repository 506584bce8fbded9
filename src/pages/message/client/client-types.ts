import type { MessageCategory, MessageRecord } from '@/protocol/message-record';
import type { CategoryCounts } from './message-list';

export interface MessageClientOptions {
  domainSpace?: string;
  platform: string;
  system?: string;
  appVersion?: string;
  env?: 'dev' | 'test' | 'prod';
  area?: 'cn' | 'eu' | 'us';
  lang?: string;
  token?: string;
  /** Keeps the messages of the application's own views. */
  openLocalMessage?: boolean;
  /** False while nothing may come up by itself. */
  openNotifyListener?: boolean;
  disableOnlineMessage?: boolean;
  /** Called once with what takes changes of the account. */
  passportStateListener?: (listener: (state: { type: string; value?: string }) => void) => void;
}

/** When dialogs open by themselves, beside those that do so at once. */
export type OpenTime = 'launch' | 'login';

export interface ListFilter {
  category?: MessageCategory;
  onlyUnRead: boolean;
}

export interface ClientEvents {
  unreadCount: [count: number];
  messages: [list: MessageRecord[]];
  notifyMessages: [list: MessageRecord[]];
  modalMessages: [list: MessageRecord[]];
  lang: [lang: string];
  openNotifyListener: [isOpen: true];
  openLink: [url: string, target: string];
  mqttMessage: [payload: string];
  mqttConnectStatus: [isConnected: boolean];
  gtmReadAll: [counts: CategoryCounts];
  gtmXMessageModalCount: [counts: { total: number; category: CategoryCounts }];
  logger: [entry: unknown[]];
}
