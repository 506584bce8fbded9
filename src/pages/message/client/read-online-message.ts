/*
 * Rebuilds a message of unknown shape as a record, field by field, so that nothing unlisted gets
 * through. Small converters each take an unknown value and give either a usable one or undefined,
 * and the readers for actions, buttons and dialogs are put together from them. Only a missing uuid
 * rejects the whole message; other bad fields are left undefined or get a default.
 */
import { isPlainObject } from 'lodash-es';
import {
  MESSAGE_CATEGORIES,
  type MessageAction,
  type MessageButton,
  type MessageDialog,
  type MessageRecord,
} from '@/protocol/message-record';

type Fields = Record<string, unknown>;

/** What a message from outside may set off here. */
const ACTIONS = ['viewSoftwareUpdateResult', 'OpenDeviceWifiConfigPanel'];
const OPEN_TIMES = ['now', 'launch', 'login', 'not'] as const;

/**
 * Numbers and objects aren't turned into text, and an empty string counts as missing.
 */
const toText = (value: unknown) => (typeof value === 'string' && value ? value : undefined);
/**
 * Needs http or https in any case of letters and an address that parses; a relative path gives
 * undefined.
 */
const toLink = (value: unknown) =>
  typeof value === 'string' && /^https?:\/\//i.test(value) && URL.canParse(value) ? value : undefined;
/**
 * Arrays, null and class instances aren't plain objects and give undefined.
 */
const toFields = (value: unknown): Fields | undefined => (isPlainObject(value) ? (value as Fields) : undefined);
/**
 * Gives the entry of the list itself, which carries the narrow type without a cast.
 */
const oneOf = <Value extends string>(values: readonly Value[], value: unknown) => values.find(known => known === value);

const toAction = (value: unknown): MessageAction | undefined => {
  // The empty object lets the destructuring work when the value is no object; the name is then
  // undefined and no action results.
  const { name, payload } = toFields(value) ?? {};
  return typeof name === 'string' && ACTIONS.includes(name) ? { name, payload } : undefined;
};

const toButton = (value: unknown): MessageButton => {
  // Even null yields a button, with its fields undefined, so the other buttons keep their index.
  const { title, link, linkTarget, events } = toFields(value) ?? {};
  return { title: toText(title), link: toLink(link), linkTarget: toText(linkTarget), events: toAction(events) };
};

const toDialog = (value: unknown): MessageDialog | undefined => {
  const fields = toFields(value);
  if (!fields) return undefined;
  const { title, content, hideCloseBtn, buttons } = fields;
  return {
    title: toText(title),
    content: toText(content),
    hideCloseBtn: Boolean(hideCloseBtn),
    buttons: Array.isArray(buttons) ? buttons.map(toButton) : [],
  };
};

/** A message of the service with only what it may hold; nothing for what is none. */
export function readOnlineMessage(value: unknown): MessageRecord | undefined {
  const fields = toFields(value);
  const uuid = toText(fields?.uuid);
  if (!fields || !uuid) return undefined;
  // `Number` gives NaN for what isn't numeric, and `||` replaces it: the id becomes undefined and
  // the time 0, which sorts last among the newest first. A status other than "read" counts as
  // unread, and an unknown opening time becomes "now".
  return {
    uuid,
    id: Number(fields.id) || undefined,
    category: oneOf(MESSAGE_CATEGORIES, fields.category),
    type: toText(fields.type),
    title: toText(fields.title),
    content: toText(fields.content),
    icon: toLink(fields.icon),
    iconLink: toLink(fields.iconLink),
    link: toLink(fields.link),
    linkTarget: toText(fields.linkTarget),
    viewDetailText: toText(fields.viewDetailText),
    viewDetailEvent: toAction(fields.viewDetailEvent),
    isPin: Boolean(fields.isPin),
    isNotify: Boolean(fields.isNotify),
    isModal: Boolean(fields.isModal),
    modal: toDialog(fields.modal),
    createdAt: Number(fields.createdAt) || 0,
    status: fields.status === 'read' ? 'read' : 'unread',
    isLocal: false,
    isHide: Boolean(fields.isHide),
    openTime: oneOf(OPEN_TIMES, fields.openTime) ?? 'now',
    notDisturb: Boolean(fields.notDisturb),
    notifyStatus: fields.notifyStatus === 'already' ? 'already' : 'not',
  };
}
