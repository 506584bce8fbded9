/*
 * Keeps messages, decides for whom each is and records who has read them. A new one is stored
 * first and then sent through the broker to those connected; others find it when they fetch their
 * list. An installation registers with a signed request, gets a token and identifies itself by it
 * unless a user is signed in. One `Tokens` object makes these tokens and the broker's passwords.
 * Messages outlast a restart in the data folder, registrations do not.
 */
import { createHash, randomUUID } from 'node:crypto';
import type { Accounts } from './account';
import type { DataFolder } from './data-folder';
import { asText, htmlPage } from './html';
import { MessageBroker, Tokens } from './message-broker';
import { ServiceFailure, type ServiceSimulator, type SimulatedRequest } from './server';

const BASE = '/message/v2/client';
const KEYS = { appKey: 'standInApp01', secureKey: 'standInSecure00001' };
const [BAD_SIGNATURE, UNKNOWN_CLIENT] = [30001, 30002];
/**
 * In seconds, like `createdAt`.
 */
const MONTH = 30 * 24 * 3600;

/** For whom a message is; for everybody when nothing is named. */
export interface Audience {
  uid?: string;
  /** A machine's product id. */
  device?: string;
  /** A machine's serial number. */
  sn?: string;
}

interface StoredMessage extends Audience {
  /**
   * The part that clients see; audience and readers stay outside it.
   */
  record: { uuid: string; createdAt: number; [field: string]: unknown };
  /** Users, or installations without one. */
  readBy: string[];
  /**
   * Holds the same kind of names as `readBy`, for messages already shown as a notice.
   */
  notified: string[];
}

interface ClientRecord {
  devices: string[];
  devicesSn: string[];
}

/**
 * Drops empty parts: "a,,b" gives a and b, and a missing text gives an empty list.
 */
const toList = (text: unknown) =>
  String(text || '')
    .split(',')
    .filter(Boolean);

/** The message centre's service. Whoever develops publishes with `POST /messages`. */
export class Messages {
  readonly broker: MessageBroker;
  /** What the application reported of its users: "click_notify" and the like. */
  readonly actions: { action: string; messageId: string }[] = [];

  readonly #tokens = new Tokens();
  readonly #list: StoredMessage[];
  /**
   * By the name an installation gives itself; it says which machines are connected there.
   */
  readonly #clients = new Map<string, ClientRecord>();

  constructor(
    simulator: ServiceSimulator,
    private readonly data: DataFolder,
    private readonly accounts: Accounts,
  ) {
    this.#list = data.read<StoredMessage[]>('messages', []);
    this.broker = new MessageBroker(simulator, this.#tokens);
    simulator
      .family('messages', '/message/')
      .offer(address => {
        const area = { api: address, page: `${address}/messages/`, passport: address };
        const all = { ...KEYS, areas: { cn: area, eu: area, us: area } };
        return { messages: { prod: all, test: all, dev: all } };
      })
      .on('GET', '/user/info', request => ({ uid: accounts.userOf(request).uid }))
      .on('POST', `${BASE}/reg`, request => this.#register(request))
      .on('POST', `${BASE}/refresh_token`, ({ body }) => {
        const client = this.#tokens.read(String(body.jwt))?.client;
        if (!client) throw new ServiceFailure(UNKNOWN_CLIENT, 'unknown client');
        // The new token carries the same client. One that has already ended cannot be renewed, and
        // the installation must register again.
        return { jwt: this.#tokens.create({ client }, 2 * 24 * 3600) };
      })
      .on('GET', `${BASE}/list`, request => this.#listFor(request))
      .on('GET', `${BASE}/mqtt`, request => {
        // Called for its check alone: it throws for an unknown client before a password is handed
        // out.
        this.#readerOf(request);
        return this.broker.options;
      })
      .on('POST', `${BASE}/read`, request => this.#mark(request, 'readBy', [request.body.messageId]))
      .on('POST', `${BASE}/read_all`, request => this.#mark(request, 'readBy'))
      .on('POST', `${BASE}/notified`, request => this.#mark(request, 'notified', request.body.messageIds))
      .on('POST', `${BASE}/action`, ({ body }) => void this.actions.push(body))
      .on('POST', '/messages', ({ body: { to, ...message } }) => this.publish(message, to))
      .on('GET', '/messages/:language/message', () => htmlPage(this.#page()));
  }

  /** Adds a message and tells those whom it concerns. */
  async publish(message: Record<string, unknown>, to: Audience = {}): Promise<StoredMessage['record']> {
    const { uid, device, sn } = to;
    // The caller's fields come last and win over these defaults, even over `uuid` and `createdAt`.
    const record = {
      uuid: randomUUID(),
      category: 'system',
      title: 'Message',
      content: '',
      isNotify: true,
      createdAt: Math.floor(Date.now() / 1000),
      ...message,
    };
    // Stored before it is sent, so a client that fetches its list on the live message finds it
    // there.
    this.#list.push({ record, uid, device, sn, readBy: [], notified: [] });
    this.#save();
    // For uid 7 and serial number A1 this gives `uid/7` and `sn/A1`. With nobody named it stays
    // empty, and the message goes to all followed topics of users, but not to those of machines.
    const ends = [uid && `uid/${uid}`, device && `device/${device}`, sn && `sn/${sn}`].filter(Boolean);
    await this.broker.publish(end => (ends.length > 0 ? ends.includes(end) : end.startsWith('uid/')), record);
    return record;
  }

  /** An event for other parts of the application, which is no message. */
  tell(uid: string, event: unknown): Promise<void> {
    // Not stored, so a user who is not connected at that moment misses it.
    return this.broker.publish(end => end === `event/uid/${uid}`, event);
  }

  isReadBy(uuid: string, reader: string): boolean {
    return this.#list.find(({ record }) => record.uuid === uuid)?.readBy.includes(reader) === true;
  }

  #register({ headers, body }: SimulatedRequest) {
    const { devices = '', devicesSn = '' } = body as Record<string, string>;
    const [time, client] = [String(headers['x-timestamp']), String(headers['x-message-client'] ?? '')];
    // The client must join the same parts in this order, with the device lists exactly as sent, to
    // reach the same hash.
    const text = [`devices=${devices}&devicesSn=${devicesSn}`, time, KEYS.appKey, KEYS.secureKey].join(',');
    const sign = createHash('md5').update(text).digest('hex');
    // Holds in both directions: a clock 601 seconds ahead is refused like one 601 behind.
    const isLate = Math.abs(Date.now() / 1000 - Number(time)) > 600;
    if (headers['x-appkey'] !== KEYS.appKey || headers['x-sign'] !== sign || isLate || !client)
      throw new ServiceFailure(BAD_SIGNATURE, 'wrong signature');
    // Registering again replaces the earlier machines, so the lists must be complete each time.
    this.#clients.set(client, { devices: toList(devices), devicesSn: toList(devicesSn) });
    return { jwt: this.#tokens.create({ client }, 2 * 24 * 3600) };
  }

  /** A user, or an installation where nobody is signed in. */
  #readerOf(request: SimulatedRequest): string {
    // A login goes before the installation's token, so what is marked as read then belongs to the
    // user.
    if (request.headers.utoken) return this.accounts.userOf(request).uid;
    const client = this.#tokens.read(String(request.headers['x-auth-token'] ?? ''))?.client;
    if (!client) throw new ServiceFailure(UNKNOWN_CLIENT, 'unknown client');
    return String(client);
  }

  #messagesOf(request: SimulatedRequest): [reader: string, messages: StoredMessage[]] {
    const reader = this.#readerOf(request);
    // Looked up by the installation, not the reader, so a signed-in user also gets messages for
    // the machines reported there.
    const machines = this.#clients.get(String(request.headers['x-message-client']));
    // Older messages are left out of the answer but stay in the store.
    const start = Date.now() / 1000 - MONTH;
    // One match is enough: a message for uid 7 and a device reaches user 7 without that device,
    // and others who have it.
    const isFor = ({ uid, device, sn }: StoredMessage) =>
      (!uid && !device && !sn) ||
      uid === reader ||
      (device !== undefined && machines?.devices.includes(device)) ||
      (sn !== undefined && machines?.devicesSn.includes(sn));
    return [reader, this.#list.filter(message => message.record.createdAt > start && isFor(message))];
  }

  #listFor(request: SimulatedRequest) {
    const [reader, messages] = this.#messagesOf(request);
    return messages.map(({ record, readBy, notified }) => ({
      ...record,
      status: readBy.includes(reader) ? 'read' : 'unread',
      notifyStatus: notified.includes(reader) ? 'already' : 'not',
    }));
  }

  #mark(request: SimulatedRequest, list: 'readBy' | 'notified', only?: string[]): void {
    const [reader, messages] = this.#messagesOf(request);
    // Goes through the reader's own messages, so ids meant for somebody else have no effect.
    // Without `only` it marks them all, and a reader is entered once however often the request
    // comes.
    for (const message of messages)
      if ((!only || only.includes(message.record.uuid)) && !message[list].includes(reader)) message[list].push(reader);
    this.#save();
  }

  #save(): void {
    this.data.write('messages', this.#list);
  }

  #page(): string {
    // Titles and contents come from whoever publishes, so they are escaped. The list grows at its
    // end and is reversed below to show the newest first.
    const items = this.#list.map(
      ({ record: { title, content } }) => `<li><b>${asText(title)}</b> ${asText(content)}</li>`,
    );
    return `<!doctype html><title>Messages</title><style>body{font:16px system-ui;margin:32px}</style>
<h1>All messages of the stand-in</h1><ul>${items.reverse().join('')}</ul>`;
  }
}
