import { version } from '../bridge';
import { logger } from '../logger';
import { getServiceSettings } from '../services/service-settings';
import { sendHttp } from '../services/http';
import { allowsUsageData } from './consent';

/** The client of the usage-analytics service. */
export interface UsageClient {
  track(event: string, properties?: Record<string, unknown>): void;
  /** Properties that go with every later event of this page. */
  registerPage(properties: Record<string, unknown>): void;
  bind(identity: string, value: string): void;
  loginWithKey(key: string, id: string): void;
  logout(): void;
}

const FLUSH_DELAY = 2000;
const MOST_WAITING = 200;

/** Sends events in small batches to the address that the deployment names. */
class BatchingClient implements UsageClient {
  private readonly page: Record<string, unknown> = { platform_type: 'PC', kvx_version: version ?? 'web' };
  private readonly identities: Record<string, string> = {};
  private waiting: object[] = [];
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly address: string) {}

  track(event: string, properties: Record<string, unknown> = {}): void {
    if (!allowsUsageData()) return;
    const identities = { ...this.identities };
    this.waiting.push({ event, time: Date.now(), identities, properties: { ...this.page, ...properties } });
    if (this.waiting.length > MOST_WAITING) this.waiting.shift();
    this.timer ??= setTimeout(() => void this.flush(), FLUSH_DELAY);
  }

  registerPage(properties: Record<string, unknown>): void {
    Object.assign(this.page, properties);
  }

  bind(identity: string, value: string): void {
    this.identities[identity] = value;
  }

  loginWithKey(key: string, id: string): void {
    this.identities[key] = id;
  }

  logout(): void {
    delete this.identities.$identity_login_id;
  }

  private async flush(): Promise<void> {
    const events = this.waiting;
    this.waiting = [];
    this.timer = undefined;
    try {
      await sendHttp({ url: this.address, method: 'post', data: events, timeout: 6000 });
    } catch (error) {
      logger.debug('usage events were not sent', events.length, error);
    }
  }
}

let client: UsageClient | null | undefined;

/** Nothing while the deployment names no service: then no event leaves the computer. */
function getUsageClient(): UsageClient | null {
  if (client === undefined) {
    const address = getServiceSettings().usageEvents?.address;
    client = address ? new BatchingClient(address) : null;
  }
  return client;
}

/** Never fails to its caller. */
export function withUsageClient(use: (client: UsageClient) => void): void {
  try {
    const current = getUsageClient();
    if (current) use(current);
  } catch (error) {
    logger.debug('usage event failed', error);
  }
}

/** Records one usage event. */
export function sensorsTrack(event: string, properties?: Record<string, unknown>): void {
  withUsageClient(current => current.track(event, properties));
  logger.debug('sensorsTrack', event, properties);
}

/** Records events of one name, with the properties that its caller gives. */
export const usageEvent =
  (name: string) =>
  (properties: Record<string, unknown> = {}): void =>
    sensorsTrack(name, properties);

export function gtmLoginWithKey(id: string): void {
  withUsageClient(current => current.loginWithKey('$identity_login_id', id));
}

export function gtmLogout(): void {
  withUsageClient(current => current.logout());
}
