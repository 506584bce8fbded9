import type { DomainRecord, ServiceEnvironment } from '@/protocol/services';
import { version } from '../bridge';
import { getAccountClient, type AccountClient } from './account-client';
import { getServiceSettings } from './service-settings';

export interface EnvironmentRecord {
  domain: DomainRecord;
  /** Under which key of page storage the environment's material list lies. */
  LOCAL_MATERIALS: string;
  client: AccountClient;
  isProdEnv: boolean;
}

const TOKEN_KEY = 'uToken';
const COOKIE_MINUTES = 60 * 24 * 365;

const TEST_ENVIRONMENTS = {
  test: { materials: 'localMaterials_testEnv', area: 'cn', env: 'test' },
  test_us: { materials: 'localMaterials_testUSEnv', area: 'us', env: 'test' },
  dev: { materials: 'localMaterials_devEnv', area: 'cn', env: 'dev' },
} as const;
type TestEnvironment = keyof typeof TEST_ENVIRONMENTS;

const readTestEnvironment = (): TestEnvironment | undefined => {
  const value = localStorage.getItem('testEnv') ?? '';
  return Object.hasOwn(TEST_ENVIRONMENTS, value) ? (value as TestEnvironment) : undefined;
};

const getDomainRecord = (environment: ServiceEnvironment): DomainRecord => {
  const { url = '', commonApi = '', ...pages } = getServiceSettings().environments?.[environment] ?? {};
  // Paths are put behind these two.
  return { ...pages, url: url.replace(/\/+$/, ''), commonApi: commonApi.replace(/\/+$/, '') };
};

/** The service environment that page storage selects now. Also sets the shared account client to it. */
export function getDomain(): EnvironmentRecord {
  const client = getAccountClient();
  client.cookieConfig = {
    sameSite: 'None',
    secure: true,
    expires: COOKIE_MINUTES,
    domain: `.${client.rootDomain ?? ''}`,
  };
  client.env = 'prod';
  const test = readTestEnvironment();
  if (test) {
    const { area, env } = TEST_ENVIRONMENTS[test];
    Object.assign(client, { area, env });
  }
  return {
    domain: getDomainRecord(test ?? 'production'),
    LOCAL_MATERIALS: test ? TEST_ENVIRONMENTS[test].materials : 'localMaterials',
    client,
    isProdEnv: client.env === 'prod',
  };
}

/** Base of the object storage for the user's area, or of the selected test environment. */
export function getKVXStorage(): string {
  const { area } = getDomain().client;
  return getServiceSettings().storage?.[readTestEnvironment() ?? area] ?? '';
}

/** Base of the user service. Unlike the others it is chosen once, when the page starts. */
export function getUserServiceBase(): string {
  const hosts = getServiceSettings().userService ?? {};
  const environment = readTestEnvironment();
  return (environment && hosts[environment]) || hosts.production || '';
}

/** The production address of the common services for update channels that are the same everywhere. */
export function getProductionCommonApi(): string {
  return getDomainRecord('production').commonApi;
}

export function getLocalUToken(): string {
  return localStorage.getItem(TOKEN_KEY) ?? '';
}

export function setLocalUToken(token: string): void {
  localStorage.setItem(TOKEN_KEY, token);
  getAccountClient().token = token;
}

export function removeLocalUToken(): void {
  localStorage.removeItem(TOKEN_KEY);
  getAccountClient().token = undefined;
}

export function setClientLang(lang: string): void {
  getAccountClient().lang = lang === 'zh-CN' ? 'zh' : 'en';
}

/** Makes the shared client ready for this page. */
export function setUpAccountClient(): EnvironmentRecord {
  const environment = getDomain();
  Object.assign(environment.client, { token: getLocalUToken(), system: 'pc', appVersion: version ?? '' });
  return environment;
}
