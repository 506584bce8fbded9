/** Messages of the message centre, from the maker's service or from the application's own views. */

export const MESSAGE_CATEGORIES = ['device', 'system', 'app', 'activity'] as const;
export type MessageCategory = (typeof MESSAGE_CATEGORIES)[number];

/** A message that all views hear when the user follows it up. */
export interface MessageAction {
  name: string;
  payload?: unknown;
}

export interface MessageButton {
  title?: string;
  link?: string;
  linkTarget?: string;
  events?: MessageAction;
}

export interface MessageDialog {
  title?: string;
  /** HTML. */
  content?: string;
  hideCloseBtn?: boolean;
  buttons?: MessageButton[];
}

export interface MessageRecord {
  /** The service's number, or the key in the local database. */
  id?: number;
  uuid: string;
  category?: MessageCategory;
  type?: string;
  title?: string;
  content?: string;
  icon?: string;
  iconLink?: string;
  link?: string;
  /** "home", "projects", or else the user's browser. */
  linkTarget?: string;
  viewDetailText?: string;
  viewDetailEvent?: MessageAction;
  isPin?: boolean;
  pinDuration?: unknown;
  /** Comes up as a card. */
  isNotify?: boolean;
  /** Opens as a dialog. */
  isModal?: boolean;
  modal?: MessageDialog;
  /** Unix seconds. */
  createdAt: number;
  status: 'unread' | 'read';
  isLocal?: boolean;
  /** Neither listed nor counted. */
  isHide?: boolean;
  /** When its dialog opens by itself. */
  openTime?: 'now' | 'launch' | 'login' | 'not';
  /** Its dialog waits while the user doesn't want to be disturbed. */
  notDisturb?: boolean;
  /** "already": it no longer comes up by itself. */
  notifyStatus?: 'not' | 'already';
}

/** What a view hands to the message centre. */
export type MessageNotice = Pick<MessageRecord, 'uuid'> &
  Partial<MessageRecord> & {
    /** Not shown again while a dialog of the same kind and machine waits. */
    needRemoveRepeat?: boolean;
    usedInstanceId?: string;
    messageType?: string;
  };
