import { md5 } from 'js-md5';
import { buildUrl, sendHttp } from '@/platform/services/http';

const SERVICE = 'message/v2';
const TIMEOUT = 60_000;
const TOKEN_LIFE = 24 * 3600 * 1000;

/** Who asks, as the service wants to know it with each request. */
export interface HeaderOptions {
  code: string;
  platform: string;
  appVersion: string;
  clientID: string;
  /** The login; empty when nobody is signed in. */
  utoken: string;
  lang: string;
  /** The registration alone has these three. */
  appKey?: string;
  timestamp?: number;
  sign?: string;
  authToken?: string;
}

interface RequestDescription {
  url: string;
  method?: 'GET' | 'POST';
  data?: unknown;
}

const toHeaders = (options: HeaderOptions): Record<string, string> => {
  const { code, platform, appVersion, clientID, utoken, lang, appKey, timestamp, sign, authToken } = options;
  return {
    'content-type': 'application/json;charset=UTF-8',
    'x-app-code': code,
    'x-app-platform': platform,
    'x-app-version': appVersion,
    ...(authToken && { 'x-auth-token': authToken }),
    ...(sign && { 'x-appkey': appKey ?? '', 'x-timestamp': String(timestamp), 'x-sign': sign }),
    utoken,
    lang,
    ...(clientID && { 'x-message-client': clientID }),
  };
};

/** Lets the service see that the lists which the application registers with are the application's own. */
export function signParameters(
  parameters: Record<string, string[]>,
  timestamp: number,
  { appKey, secureKey }: { appKey: string; secureKey: string },
): string {
  const names = Object.keys(parameters)
    .filter(name => name !== 'sign')
    .sort();
  const text = names.map(name => `${name}=${parameters[name].join(',')}`).join('&');
  return md5([text, timestamp, appKey, secureKey].join(','));
}

/** The requests of one page to the message service, with the token that stands for a user who isn't signed in. */
export class MessageRequests {
  private token?: { text: string; time: number };
  private refreshing?: Promise<void>;

  setToken(text: string): void {
    this.token = { text, time: Date.now() };
  }

  /** Gives what the answer carries, and rejects with the whole answer when the service refuses. */
  async messageRequest<Result = unknown>(request: RequestDescription, options: HeaderOptions): Promise<Result> {
    const authToken = await this.getToken(request.url, options);
    return this.send(request, { ...options, authToken });
  }

  private async send<Result>({ url, method = 'GET', data }: RequestDescription, options: HeaderOptions) {
    const headers = toHeaders(options);
    const { data: answer } = await sendHttp<{ code: number; data: Result }>({
      url,
      method,
      data,
      headers,
      timeout: TIMEOUT,
    });
    if (answer?.code !== 0) throw answer;
    return answer.data;
  }

  private async getToken(url: string, options: HeaderOptions): Promise<string | undefined> {
    const isOwnWay = /message\/v2\/client\/(refresh_token|reg)/.test(url);
    if (options.utoken || !url.includes(SERVICE) || isOwnWay) return undefined;
    if (this.token && this.token.time + TOKEN_LIFE < Date.now()) {
      this.refreshing ??= this.refresh(new URL(url).origin, options).finally(() => (this.refreshing = undefined));
      await this.refreshing;
    }
    return this.token?.text;
  }

  /** After a failure the old token goes on its way: the service decides, and the next request tries again. */
  private async refresh(origin: string, options: HeaderOptions): Promise<void> {
    const url = buildUrl({ baseURL: origin, url: `${SERVICE}/client/refresh_token` });
    const data = { jwt: this.token?.text };
    const answer = await this.send<{ jwt?: string }>({ url, method: 'POST', data }, options).catch(() => undefined);
    if (answer?.jwt) this.setToken(answer.jwt);
  }
}
