import { sendHttp } from '@/platform/services/http';
import { logger } from '@/platform/logger';
import { getServiceSettings } from '@/platform/services/service-settings';
import { CLIENT_ENV, DOMAIN_SPACE, type ClientEnv, type DomainSpace } from './constants';

const encode = encodeURIComponent;

/** Hands the login to the maker's other sites, which keep it in cookies of their own. */
export class CroSiteClient {
  private readonly env: ClientEnv;
  private readonly domainSpace: DomainSpace;

  constructor({
    env = CLIENT_ENV.PROD,
    domainSpace = DOMAIN_SPACE.QARRO,
  }: {
    env?: ClientEnv;
    domainSpace?: DomainSpace;
  }) {
    this.env = env;
    this.domainSpace = domainSpace;
  }

  get domain(): string[] {
    if (this.domainSpace !== DOMAIN_SPACE.QARRO || (this.env !== 'prod' && this.env !== 'test')) return [];
    return getServiceSettings().accountSites?.[this.env] ?? [];
  }

  /** The host's name without its first label. */
  getSubHost(url: string): string {
    return new URL(url).hostname.split('.').slice(1).join('.');
  }

  /** A picture's request carries the cookie; whether it is one doesn't matter. */
  setCookie(url: string): Promise<true> {
    return new Promise(resolve => {
      const image = new Image();
      image.onload = image.onerror = () => resolve(true);
      image.src = url;
    });
  }

  async setCrosSiteCookie(token: string): Promise<void> {
    const address = (host: string) =>
      `${host}/v1/cookie/set-cookies?utoken=${encode(token)}&domain=${this.getSubHost(host)}`;
    await Promise.all(this.domain.map(host => this.setCookie(address(host))));
  }

  /** The addresses of sites that don't answer. */
  async preFetchThirdPartyCookie(): Promise<string[]> {
    const addresses = this.domain.map(host => `${host}/v1/cookie/add-cookies`);
    const answers = await Promise.allSettled(addresses.map(url => sendHttp({ url, timeout: 10000 })));
    return addresses.filter((_, at) => answers[at].status === 'rejected');
  }

  /** Sends the window through all sites, which set their cookie and pass it on, and to the target in the end. */
  async setThirdPartyCookie(target: string, token?: string): Promise<void> {
    if (!token) return;
    const silent = await this.preFetchThirdPartyCookie();
    logger.info('addCookieBlackLists', silent);
    const own = `.${this.getSubHost(location.origin)}`;
    const links = this.domain
      .filter(host => !new URL(host).hostname.includes(own))
      .map(host => ({ url: `${host}/v1/cookie/add-cookies`, domain: this.getSubHost(host) }))
      .filter(({ url }) => !silent.includes(url));
    const first = links.reduceRight(
      (next, { url, domain }) => `${url}?utoken=${encode(token)}&domain=${domain}&target=${encode(next)}`,
      target,
    );
    location.assign(first);
  }
}
