/*
 * Turns what the message service can be asked into HTTP requests and its answers into records.
 * Nearly everything goes through `ask`, which builds the address for the current area, takes fresh
 * headers from the asker and hands both to the one `MessageRequests` instance. That instance holds
 * the token which `register` obtains, so later requests without a login depend on a registration
 * having gone before.
 */
import type { MessageRecord } from '@/protocol/message-record';
import type { MessageAddresses, MessageServiceSettings } from '@/protocol/services';
import type { MqttOptions } from './live-messages';
import { MessageRequests, signParameters, type HeaderOptions } from './message-requests';
import { readOnlineMessage } from './read-online-message';

interface Asker {
  readonly area: 'cn' | 'eu' | 'us';
  getHeaders(): HeaderOptions;
}

/** What the message service can be asked and told. Needs its addresses to be there. */
export class MessageService {
  private readonly requests = new MessageRequests();
  private registrations = 0;

  constructor(
    private readonly settings: MessageServiceSettings,
    private readonly asker: Asker,
  ) {}

  get addresses(): MessageAddresses | undefined {
    // Looked up on each access, so a changed area counts from the next request on.
    return this.settings.areas[this.asker.area];
  }

  /** Makes the installation and its machines known, and gets the token of those who aren't signed in. */
  async register(devices: string[], devicesSn: string[]): Promise<void> {
    // Two overlapping calls get 1 and 2. When the answer to 1 arrives, the counter stands at 2 and
    // its token is dropped, whichever answer comes first.
    const registration = ++this.registrations;
    // Whole seconds. The same value must go into the signature and the header.
    const timestamp = Math.floor(Date.now() / 1000);
    const sign = signParameters({ devices, devicesSn }, timestamp, this.settings);
    const data = { devices: devices.join(','), devicesSn: devicesSn.join(',') };
    const signed = { appKey: this.settings.appKey, timestamp, sign };
    const { jwt } = await this.ask<{ jwt: string }>('reg', data, signed);
    // An earlier one may have been made for another user.
    if (registration === this.registrations) this.requests.setToken(jwt);
  }

  async list(): Promise<MessageRecord[]> {
    const answer = await this.ask<unknown>('list');
    // An entry that can't be read becomes an empty array, which `flatMap` removes, so one bad
    // entry doesn't cost the others.
    return Array.isArray(answer) ? answer.flatMap(entry => readOnlineMessage(entry) ?? []) : [];
  }

  read(messageId: string): Promise<void> {
    return this.ask('read', { messageId });
  }

  readAll(): Promise<void> {
    // The empty object matters: `ask` picks POST because data is there, and without it this would
    // be a GET.
    return this.ask('read_all', {});
  }

  /** These have come up and needn't do so again. */
  notified(messageIds: string[]): Promise<void> {
    return this.ask('notified', { messageIds });
  }

  action(report: { action: string; messageId: string }): Promise<void> {
    return this.ask('action', report);
  }

  mqttOptions(): Promise<MqttOptions> {
    return this.ask('mqtt');
  }

  async uid(): Promise<string | number> {
    const url = `${this.addresses?.passport}/user/info`;
    // A missing or empty uid comes back as 0.
    return (await this.requests.messageRequest<{ uid?: string | number }>({ url }, this.asker.getHeaders()))?.uid || 0;
  }

  private ask<Result>(path: string, data?: object, signed?: Partial<HeaderOptions>): Promise<Result> {
    const url = `${this.addresses?.api}/message/v2/client/${path}`;
    // The signed fields come last and win over the asker's own.
    const headers = { ...this.asker.getHeaders(), ...signed };
    return this.requests.messageRequest({ url, method: data ? 'POST' : 'GET', data }, headers);
  }
}
