export type ServiceArea = 'cn' | 'eu' | 'us';

/** What the page services set and read on the client of the account service. */
export interface AccountClient {
  platform: string;
  token: string | null | undefined;
  env: 'dev' | 'test' | 'prod' | 'local';
  area: ServiceArea;
  lang: string;
  system: string;
  appVersion: string;
  cookieConfig: { sameSite?: string; secure?: boolean; expires?: number; domain?: string };
  /** The domain that the account's cookies belong to. */
  rootDomain?: string;
}

let shared: AccountClient = {
  platform: 'loomwork',
  token: undefined,
  env: 'prod',
  area: 'us',
  lang: 'en',
  system: '',
  appVersion: '',
  cookieConfig: {},
};

/** The one account client of the page. */
export function getAccountClient(): AccountClient {
  return shared;
}

/** Puts the full client in place of the plain record; what was set so far is carried over. */
export function setAccountClient<Client extends AccountClient>(client: Client): Client {
  const { token, env, area, lang, system, appVersion, cookieConfig } = shared;
  shared = Object.assign(client, { token, env, area, lang, system, appVersion, cookieConfig });
  return client;
}
