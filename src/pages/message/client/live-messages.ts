import type { MqttClient } from 'mqtt';
import { GrowingPause } from './growing-pause';

export interface MqttOptions {
  url: string;
  userName: string;
  password: string;
}

/** What the connection needs to know of its client. */
export interface LiveOwner {
  readonly env: string;
  readonly area: string;
  readonly domainSpace: string;
  readonly uid: string | number;
  readonly devices: readonly string[];
  readonly deviceSnCode: readonly string[];
  getUserInfo(): Promise<unknown>;
  regClient(): Promise<void>;
  getMqttOption(): Promise<MqttOptions | false>;
  takeLiveMessage(payload: string, isEvent: boolean): void;
  /** Messages may have come while there was no connection. */
  catchUp(): void;
  emit(name: 'logger', entry: unknown[]): unknown;
  emit(name: 'mqttConnectStatus', isConnected: boolean): unknown;
}

const REFUSED = 4;
/** Milliseconds. */
const CLOCK_STEP = 2000;
/** The window never slows its pages' timers, so the connection needs no worker to keep its time. */
const OPTIONS = { reconnectPeriod: 5000, resubscribe: false, timerVariant: 'native' } as const;

/** A broker elsewhere is reached encrypted only. */
export const isSafeBroker = (address: string): boolean => {
  const { protocol, hostname } = URL.canParse(address) ? new URL(address) : { protocol: '', hostname: '' };
  return protocol === 'wss:' || (protocol === 'ws:' && /^(localhost|127\.\d+\.\d+\.\d+|\[::1\])$/.test(hostname));
};

/** When a password ends, in milliseconds. */
const readExpiry = (password: string): number => {
  const payload = password.split('.')[1] ?? '';
  const { exp } = JSON.parse(atob(payload.replaceAll('-', '+').replaceAll('_', '/'))) as { exp?: number };
  if (typeof exp !== 'number') throw new Error('The password names no end.');
  return exp * 1000;
};

/** Ids that would stand for more than one machine are none. */
const isOneTopic = (id: string) => id !== '' && !/[+#/]/.test(id);

/** The one connection over which the service tells of new messages. A later call to connect puts an earlier one off. */
export class LiveMessages {
  mqttClient?: MqttClient;

  private attempt = 0;
  private isConnected = false;
  private readonly pause = new GrowingPause();
  private refreshPasswordTimeId?: ReturnType<typeof setInterval>;
  private userTopic = '';
  private userEventTopic = '';

  constructor(private readonly owner: LiveOwner) {}

  get baseTopic(): string {
    const { env, area, domainSpace } = this.owner;
    return `${env}/${area}/${domainSpace}/message`;
  }
  get deviceTopic(): string {
    return `${this.baseTopic}/device/`;
  }
  get snTopic(): string {
    return `${this.baseTopic}/sn/`;
  }
  get eventTopic(): string {
    return `${this.baseTopic}/event/uid`;
  }

  async createMqttClient(): Promise<void> {
    const attempt = this.begin();
    this.owner.emit('logger', ['=> createMqttClient']);
    try {
      const options = await this.owner.getMqttOption();
      if (attempt !== this.attempt) return;
      if (!options) return this.tryLater();
      if (!isSafeBroker(options.url)) throw new Error('The broker can’t be reached safely.');
      const expiry = readExpiry(options.password);
      // Most starts need no connection, and none waits for it.
      const { connect } = await import('mqtt');
      if (attempt !== this.attempt) return;
      this.end();
      this.refreshPassword(expiry - CLOCK_STEP);
      const { url, userName: username, password } = options;
      this.follow(connect(url, { username, password, ...OPTIONS }));
    } catch (error) {
      this.owner.emit('logger', ['=> ReCreateMqttClient error', error]);
      if (attempt === this.attempt) this.tryLater();
    }
  }

  /** Introduces the client anew first. With a connection there is nothing to do. */
  async reCreateMqttClient(): Promise<void> {
    if (this.mqttClient) return;
    const attempt = this.begin();
    this.owner.emit('logger', ['=> ReCreateMqttClient']);
    await this.owner.getUserInfo();
    await this.owner.regClient();
    if (attempt === this.attempt) await this.createMqttClient();
  }

  /** A connection from before the network was gone may look alive for long. */
  listenNetWorkChange(): void {
    window.addEventListener('online', () => this.replace());
  }

  subscribeUser(): void {
    this.userTopic = this.swap(this.userTopic, `${this.baseTopic}/uid/${this.owner.uid}`);
  }

  subscribeUserEvent(): void {
    this.userEventTopic = this.swap(this.userEventTopic, `${this.eventTopic}/${this.owner.uid}`);
  }

  subscribeDevice(): void {
    this.subscribe(this.owner.devices.filter(isOneTopic).map(id => this.deviceTopic + id));
  }

  subscribeDeviceSnCode(): void {
    this.subscribe(this.owner.deviceSnCode.filter(isOneTopic).map(id => this.snTopic + id));
  }

  followUser(): void {
    this.subscribeUser();
    this.subscribeUserEvent();
  }

  /** What is still on its way to the last user reaches nobody. */
  leaveUser(): void {
    const topics = [this.userTopic, this.userEventTopic].filter(Boolean);
    if (topics.length > 0) this.mqttClient?.unsubscribe(topics);
    [this.userTopic, this.userEventTopic] = ['', ''];
  }

  /** For good. */
  close(): void {
    this.begin();
    this.end();
  }

  private begin(): number {
    this.pause.cancel();
    return ++this.attempt;
  }

  private replace(): void {
    this.end();
    void this.reCreateMqttClient();
  }

  private end(): void {
    clearInterval(this.refreshPasswordTimeId);
    const last = this.mqttClient;
    this.mqttClient = undefined;
    last?.end(true);
  }

  private tryLater(): void {
    this.pause.then(() => void this.reCreateMqttClient());
  }

  /** Timers stand still while the computer sleeps, so the clock decides. */
  private refreshPassword(deadline: number): void {
    // By a clock that is wrong it may have ended already: then the broker has the last word.
    if (deadline <= Date.now()) return;
    this.refreshPasswordTimeId = setInterval(() => Date.now() >= deadline && this.replace(), CLOCK_STEP);
  }

  private follow(connection: MqttClient): void {
    this.mqttClient = connection;
    const isCurrent = () => this.mqttClient === connection;
    const tellState = (isConnected: boolean) => {
      this.isConnected = isConnected;
      this.owner.emit('mqttConnectStatus', isConnected);
    };
    connection.on('connect', () => {
      if (!isCurrent()) return;
      this.pause.reset();
      tellState(true);
      this.subscribeDevice();
      this.subscribeDeviceSnCode();
      this.followUser();
      this.owner.catchUp();
    });
    connection.on('message', (topic, payload) => {
      if (!isCurrent() || !this.isWanted(topic)) return;
      this.owner.takeLiveMessage(new TextDecoder().decode(payload), topic === this.userEventTopic);
    });
    connection.on('error', error => {
      this.owner.emit('logger', ['=> mqtt error', error]);
      const isRefused =
        (error as { code?: unknown }).code === REFUSED && /bad username or password/i.test(error.message);
      if (!isRefused || !isCurrent()) return;
      this.end();
      this.tryLater();
    });
    connection.on('close', () => {
      if (!isCurrent()) return;
      if (this.isConnected) tellState(false);
      this.owner.emit('logger', ['=> mqtt close', { mqttIsConnected: this.isConnected }]);
    });
  }

  private isWanted(topic: string): boolean {
    const { deviceTopic, snTopic, owner } = this;
    if (topic.startsWith(deviceTopic)) return owner.devices.includes(topic.slice(deviceTopic.length));
    if (topic.startsWith(snTopic)) return owner.deviceSnCode.includes(topic.slice(snTopic.length));
    return true;
  }

  private swap(last: string, next: string): string {
    if (!this.mqttClient) return last;
    if (last && last !== next) this.mqttClient.unsubscribe(last);
    this.subscribe([next]);
    return next;
  }

  private subscribe(topics: string[]): void {
    if (topics.length > 0) this.mqttClient?.subscribe(topics);
  }
}
