/*
 * Registers with the message service for a token, trades the token for MQTT credentials, and
 * reports each opening and closing of the connection made with them. Requests are repeated until
 * they succeed or the client is stopped. A timer replaces the connection before its password ends,
 * which leads through the same steps again from the credentials on. The token, the current
 * connection and the timer are shared by these steps.
 */
import { createHash, randomUUID } from 'node:crypto';
import { setTimeout as delay } from 'node:timers/promises';
import { connect, type MqttClient } from 'mqtt';
import { sendServiceRequest } from './service-requests';

const REQUEST_TIMEOUT = 60_000;
const RETRY = 1000;
const TOKEN_LIFE = 24 * 3600 * 1000;
/**
 * `mqtt` takes the first in seconds and the other two in milliseconds.
 */
const [KEEP_ALIVE, RECONNECT, CONNECT_TIMEOUT] = [5, 5000, 30_000];
/** The password is looked at so often, and counts as run out so long before its end. */
const [WATCH, MARGIN] = [2000, 2000];

export interface OnlineStatusSettings {
  /** The message service. */
  api: string;
  appKey: string;
  /** Signs the registration and is never sent. */
  secureKey: string;
}

interface Credentials {
  url: string;
  userName: string;
  password: string;
}

/** Knows whether the computer is online by a connection to the message service, which it keeps open. */
export class OnlineStatusClient {
  readonly #clientId = randomUUID();
  #token = { text: '', time: 0 };
  #mqttClient: MqttClient | undefined;
  #refreshPasswordTimeId: ReturnType<typeof setInterval> | undefined;
  #isStopped = false;

  constructor(
    private readonly settings: OnlineStatusSettings,
    private readonly report: (isOnline: boolean) => void,
  ) {}

  /** Settles when the service has given access; the connection comes after that, and comes back by itself. */
  async start(): Promise<void> {
    await this.#untilDone(() => this.#setAuthToken());
    await this.#connectMqtt();
  }

  /**
   * The flag comes first, so that the closing connection reports nothing. It is not set back: a
   * stopped client stays stopped.
   */
  stop(): void {
    this.#isStopped = true;
    clearInterval(this.#refreshPasswordTimeId);
    this.#mqttClient?.end(true);
  }

  async #setAuthToken(): Promise<void> {
    const { appKey, secureKey } = this.settings;
    const timestamp = Math.floor(Date.now() / 1000);
    // For time 1700000000, key `k` and secure key `s` the signed text is
    // `devices=&devicesSn=,1700000000,k,s`. The header must carry the same timestamp as the text.
    const text = ['devices=&devicesSn=', timestamp, appKey, secureKey].join(',');
    const headers = {
      'x-appkey': appKey,
      'x-timestamp': String(timestamp),
      'x-sign': createHash('md5').update(text).digest('hex'),
    };
    this.#setToken(await this.#ask<{ jwt: string }>('POST', 'reg', headers, { devices: '', devicesSn: '' }));
  }

  #setToken({ jwt }: { jwt: string }): void {
    this.#token = { text: jwt, time: Date.now() };
  }

  async #getOptions(): Promise<Credentials> {
    // The old token pays for the new one. `#setToken` also renews the time, so a retry after a
    // failure further down doesn't refresh again.
    if (Date.now() - this.#token.time > TOKEN_LIFE)
      this.#setToken(await this.#ask<{ jwt: string }>('POST', 'refresh_token', {}, { jwt: this.#token.text }));
    const headers = {
      'x-appkey': this.settings.appKey,
      'x-timestamp': String(Date.now()),
      'x-auth-token': this.#token.text,
    };
    return this.#ask<Credentials>('GET', 'mqtt', headers);
  }

  async #connectMqtt(): Promise<void> {
    const { url, userName, password } = await this.#untilDone(() => this.#getOptions());
    // `stop` may have come while the credentials were on their way; it found no new connection to
    // end, so none may be opened now.
    if (this.#isStopped) return;
    const client = connect(url, {
      username: userName,
      password,
      clean: true,
      keepalive: KEEP_ALIVE,
      reconnectPeriod: RECONNECT,
      connectTimeout: CONNECT_TIMEOUT,
    });
    this.#mqttClient = client;
    client.on('connect', () => this.report(true));
    client.on('close', () => !this.#isStopped && this.report(false));
    // Without a listener, an 'error' event would be thrown as an exception.
    client.on('error', error => console.error('=> online status', error.message));
    this.#refreshPassword(client, readExpiry(password));
  }

  /** A password lasts for some time only; the connection begins anew with the next one. */
  #refreshPassword(client: MqttClient, expiry: number): void {
    clearInterval(this.#refreshPasswordTimeId);
    this.#refreshPasswordTimeId = setInterval(() => {
      // With an expiry 60 s away, the first look after 58 s have passed starts the change. An
      // expiry of `Infinity` never does.
      if (Date.now() < expiry - MARGIN) return;
      clearInterval(this.#refreshPasswordTimeId);
      // The old connection ends before the new credentials are asked for, so a short `false` is
      // reported between the two.
      client.end(true, () => void this.#connectMqtt());
    }, WATCH);
  }

  async #untilDone<Result>(task: () => Promise<Result>): Promise<Result> {
    for (;;)
      try {
        return await task();
      } catch (error) {
        // After `stop` the next failure ends the loop and is thrown to the caller, so a pending
        // `start` rejects.
        if (this.#isStopped) throw error;
        // Only a service out of reach means offline; one that refuses is asked again without a
        // report.
        if ((error as { code?: unknown }).code === 'ERR_NETWORK') this.report(false);
        await delay(RETRY);
      }
  }

  async #ask<Data>(method: string, path: string, more: Record<string, string>, body?: object): Promise<Data> {
    const answer = await sendServiceRequest({
      id: randomUUID(),
      method,
      timeout: REQUEST_TIMEOUT,
      body: body && JSON.stringify(body),
      url: `${this.settings.api}/message/v2/client/${path}`,
      headers: {
        'content-type': 'application/json;charset=UTF-8',
        'x-app-code': 'kvx',
        'x-app-platform': 'pc',
        'x-app-version': '1.0.0',
        'x-message-client': this.#clientId,
        lang: 'en',
        utoken: '',
        ...more,
      },
    });
    // What is thrown here carries a text as its `code`, while a refusal below carries the
    // service's number. `#untilDone` tells them apart by that.
    if ('failure' in answer) throw answer.failure;
    const reply = JSON.parse(new TextDecoder().decode(answer.body)) as { code: number; data: Data };
    if (reply.code !== 0) throw reply;
    return reply.data;
  }
}

/** A password is a signed token that says when it ends. In milliseconds. */
function readExpiry(password: string): number {
  try {
    // The middle part of the token is JSON in base64url, with `exp` in seconds: 1700000000 becomes
    // 1700000000000. Without a readable `exp` the password counts as endless.
    const { exp } = JSON.parse(Buffer.from(password.split('.')[1], 'base64url').toString()) as { exp?: number };
    return exp ? exp * 1000 : Infinity;
  } catch {
    return Infinity;
  }
}
