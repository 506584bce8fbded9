/*
 * Signs the user in and out through the account service's web pages and keeps the token and
 * language in the shared storage layer. Opening a login builds an address from the client's
 * fields, shows it in the modal and listens for window messages; a login message from the account
 * page's origin stores the token, closes the modal and ends the listening. Setting the token or
 * language emits an event when the value changed. The addresses come from the service settings by
 * `env` and `area`. The constructor sets up the storage before it first touches the token.
 */
import EventEmitter from 'eventemitter3';
import { pageGlobals } from '@/platform/get-bridge';
import { logger } from '@/platform/logger';
import type { AccountClient, ServiceArea } from '@/platform/services/account-client';
import { getServiceSettings } from '@/platform/services/service-settings';
import type { AccountAddresses } from '@/protocol/services';
import { askProfile, type ProfileAnswer } from './ask-profile';
import {
  CLIENT_ENV,
  DOMAIN_SPACE,
  LANG_KEY,
  MESSAGE_ORIGIN_NAME,
  MESSAGE_TYPE,
  PAGE_MODE,
  POST_MESSAGE_SOURCE,
  QUERY,
  TOKEN_KEY,
  type ClientEnv,
  type DomainSpace,
  type PageMode,
} from './constants';
import { CroSiteClient } from './cross-site-client';
import { closeLoginModal, openLoginModal, type ModalOptions } from './login-modal';
import { offerLogin } from './offer-login';
import { loadBeforehand, openConnections } from './prefetch';
import { accountRequest } from './q-request';
import { storageLayer, type CookieConfig } from './storage-layer';

export interface LoginPayload {
  type?: string;
  token?: string;
}

/**
 * `domainSpace`, `platform`, `mode` and `redirect` are handled by name in the constructor; the
 * others are copied onto the client's members of the same name.
 */
export interface PassportOptions extends ModalOptions {
  domainSpace: DomainSpace;
  platform: string;
  mode: PageMode;
  area?: ServiceArea;
  lang?: string;
  redirect?: string;
  preFetch?: boolean;
  /** Never sends the window away after a login. */
  disableSafari?: boolean;
  system?: string;
  appVersion?: string;
  origin?: string;
  customImage?: string;
}

const COOKIE_MINUTES = 60 * 24 * 365;

/**
 * A GET call takes the base address and options; a POST call has the body between them.
 */
const calls = accountRequest.apis({ basic: '/user/basic GET', logout: '/user/logout POST' });
/**
 * The host without its first label: common.loomwork.localhost gives loomwork.localhost.
 */
const hostTail = (address: string) => new URL(address).hostname.split('.').slice(1).join('.');

const systemLang = (): string => (navigator.language || navigator.languages?.[0]) ?? '';

/** Connects the page with the account service: its login pages, its profile page, its interface. */
export class PassportClient
  extends EventEmitter<'tokenChange' | 'langChange' | 'appVersionChange'>
  implements AccountClient
{
  domainSpace: DomainSpace;
  platform: string;
  mode: PageMode;
  env: ClientEnv = CLIENT_ENV.PROD;
  area: ServiceArea = 'cn';
  redirect = location.href;
  height = 0;
  loading = false;
  adaptWindow = false;
  advertisement?: HTMLElement;
  advertisementPosition?: string;
  preFetch = false;
  disableSafari = false;
  system = '';
  customImage = '';
  showSwitchHost = true;
  showSwitchLoginRegister = true;
  showSocialLogin = true;
  onlyPhoneLogin = false;
  useLocalstorage = false;
  useReLogin = false;
  logo = '';
  textLogo = '';
  subTextLogo = '';
  hideLogo = false;
  copyright = '';
  orgCode = '';
  thirdPartryCookie = false;
  close?: (payload: LoginPayload) => void;
  switchHost?: (data: unknown) => void;
  readonly storage = storageLayer;

  /**
   * Last token set through this client: the fallback when storage has none, and half of the
   * comparison for the change event.
   */
  #token = '';
  #lang = '';
  #appVersion = '';
  #origin = '';
  #cookieConfig: CookieConfig = {};
  #stopListening?: () => void;

  constructor(options: PassportOptions) {
    super();
    const query = new URLSearchParams(location.search || location.hash.replace(/^#/, ''));
    if (!query.has(QUERY.USE_LOCALSTORAGE)) {
      storageLayer.strategy = 'cookie';
      storageLayer.config({
        sameSite: 'None',
        secure: true,
        domain: `.${this.getRootDomain()}`,
        expires: COOKIE_MINUTES,
      });
    }
    // Clearing the token must follow the storage setup: a cookie is removed only with the domain
    // it was written with.
    if (query.get(QUERY.RE_LOGIN) === '1') this.token = '';
    const { domainSpace, platform, mode, redirect, ...rest } = options;
    this.domainSpace = domainSpace;
    this.platform = platform;
    this.mode = mode;
    if (redirect !== undefined) this.redirect = redirect;
    // Undefined and empty values would overwrite the defaults; false and 0 are passed on.
    const given = Object.entries(rest).filter(([, value]) => value !== undefined && value !== '');
    // Assignment runs the setters, so a given `lang` is also written to storage.
    Object.assign(this, Object.fromEntries(given));
    if (this.preFetch && domainSpace === DOMAIN_SPACE.QARRO) this.#warmUp();
    this.listenerThirdPartryCookie();
  }

  /**
   * Storage comes first, so a token that another client of the page has set is seen here too.
   */
  get token(): string {
    return storageLayer.get(TOKEN_KEY) ?? this.#token;
  }
  set token(value: string | null | undefined) {
    // The old value has to be read before storage is written. If storage holds B while this client
    // last set A, setting B still counts as a change, and the event is emitted.
    const [token, known] = [value ?? '', this.token];
    if (token) storageLayer.set(TOKEN_KEY, token);
    else storageLayer.remove(TOKEN_KEY);
    const isSame = this.#token === token && known === token;
    this.#token = token;
    if (isSame) return;
    logger.info('=> token change');
    this.emit('tokenChange', token);
  }

  get lang(): string {
    return storageLayer.get(LANG_KEY) || this.#lang || systemLang() || 'en';
  }
  set lang(value: string) {
    const isSame = this.#lang === value && this.lang === value;
    storageLayer.set(LANG_KEY, value);
    this.#lang = value;
    if (!isSame) this.emit('langChange', value);
  }

  get appVersion(): string {
    return this.#appVersion;
  }
  set appVersion(value: string) {
    if (value === this.#appVersion) return;
    this.#appVersion = value;
    this.emit('appVersionChange', value);
  }

  /**
   * `queryString` uses the private field instead, so this fallback to the platform isn't sent.
   */
  get origin(): string {
    return this.#origin || this.platform;
  }
  set origin(value: string) {
    this.#origin = value;
  }

  get cookieConfig(): CookieConfig {
    return this.#cookieConfig;
  }
  /**
   * Replaces the storage options as a whole. What the constructor configures isn't in this field,
   * so the login address carries cookie settings only after they were set here.
   */
  set cookieConfig(value: CookieConfig) {
    this.#cookieConfig = value;
    storageLayer.config(value);
  }

  /** Of all pages of the application: they share their cookies. */
  get rootDomain(): string {
    return this.getRootDomain();
  }
  get domain(): AccountAddresses {
    const found = this.domainSpace === DOMAIN_SPACE.QARRO && getServiceSettings().account?.[this.env]?.[this.area];
    return found || { page: '', api: '' };
  }
  /**
   * The language is appended directly, so the page address has to end in a slash: /passport/ and
   * en give /passport/en.
   */
  get baseUrl(): string {
    return this.domain.page + this.lang;
  }
  get url(): string {
    return `${this.baseUrl}/login?${this.queryString()}`;
  }
  get stuLoginUrl(): string {
    return `${this.baseUrl}/login/stu?${this.queryString()}`;
  }
  get profile(): string {
    return `${this.baseUrl}/profile?${QUERY.TOKEN}=${encodeURIComponent(this.token)}`;
  }
  /** Our own views lie in a frame, too, but that is the window itself. */
  get isInIframe(): boolean {
    return window.parent !== window && !pageGlobals.HxApi;
  }

  /**
   * Switches appear only when they differ from their default, as false, undefined and empty values
   * are dropped. `secure` becomes text first, so that false is sent and undefined isn't.
   */
  queryString(): string {
    const { sameSite, secure } = this.#cookieConfig;
    const entries: [string, string | false | undefined][] = [
      [QUERY.PLATFORM, this.platform],
      [QUERY.REDIRECT, this.redirect],
      [QUERY.MODE, this.mode !== PAGE_MODE.PAGE && this.mode],
      [QUERY.SHOW_SWITCH_HOST, !this.showSwitchHost && 'false'],
      [QUERY.SHOW_SWITCH_LOGIN_REGISTER, !this.showSwitchLoginRegister && '0'],
      [QUERY.SHOW_SOCIAL_LOGIN, !this.showSocialLogin && '0'],
      [QUERY.ONLY_PHONE_LOGIN, this.onlyPhoneLogin && '1'],
      [QUERY.USE_LOCALSTORAGE, this.useLocalstorage && '1'],
      [QUERY.RE_LOGIN, this.useReLogin && '1'],
      [QUERY.LOGO, this.logo],
      [QUERY.TEXT_LOGO, this.textLogo],
      [QUERY.SUB_TEXT_LOGO, this.subTextLogo],
      [QUERY.HIDE_LOGO, this.hideLogo && '1'],
      [QUERY.COPYRIGHT, this.copyright],
      [QUERY.ORG_CODE, this.orgCode],
      [QUERY.APP_VERSION, this.appVersion],
      [QUERY.SYSTEM, this.system],
      [QUERY.ORIGIN, this.#origin],
      [QUERY.CUSTOM_IMAGE, this.customImage],
      [QUERY.COOKIES_SAME_SITE, sameSite],
      [QUERY.COOKIES_SECURE, secure !== undefined && String(secure)],
    ];
    return new URLSearchParams(entries.filter((entry): entry is [string, string] => Boolean(entry[1]))).toString();
  }

  /** The address of one of the account's pages, as a site that the user is signed in to. */
  getUrl(path: string): string {
    const address = `${this.baseUrl}/${path}?${this.queryString()}`;
    // Chrome's agent string names Safari too, so the Chromium family and Android are ruled out.
    const isSafari = /safari/i.test(navigator.userAgent) && !/chrome|chromium|android/i.test(navigator.userAgent);
    if (!isSafari || !this.isCrosSite(this.baseUrl, location.href)) return address;
    return `${this.baseUrl}/authcb?ut=${encodeURIComponent(this.token)}&r=${encodeURIComponent(address)}`;
  }

  isCrosSite(one: string, other: string): boolean {
    return hostTail(one) !== hostTail(other);
  }

  getRootDomain(host = location.hostname): string {
    return host.split('.').slice(-2).join('.');
  }

  getMessageClientState() {
    const { domainSpace, platform, system, token, lang, area, env } = this;
    return { domainSpace, platform, system, token, lang, area, env };
  }

  onStateListener(callback: (state: { type: 'token' | 'lang'; value: string }) => void): void {
    this.on('tokenChange', value => callback({ type: 'token', value }));
    this.on('langChange', value => callback({ type: 'lang', value }));
  }

  /** Lets the user sign in. A page around this one may take that over. */
  openModal(callback?: (payload: LoginPayload) => void): void {
    if (!this.isInIframe) return this.openLoginModal(callback);
    const { domainSpace, platform } = this;
    // A parent that stays silent counts as a no after five waits of 10 milliseconds, and the modal
    // opens here.
    void offerLogin(`${domainSpace}-login`, platform).then(isTaken => isTaken || this.openLoginModal(callback));
  }

  openLoginModal(callback?: (payload: LoginPayload) => void): void {
    // Closing the modal by its button leaves this listener in place, so it is ended before a new
    // one starts. This must also come before `close` is assigned, because stopping clears it.
    this.#stopListening?.();
    this.#stopListening = this.listenMessage();
    this.close = payload => {
      closeLoginModal();
      callback?.(payload);
    };
    const { advertisement, advertisementPosition, height, loading, adaptWindow } = this;
    openLoginModal(this.url, this.mode, { advertisement, advertisementPosition, height, loading, adaptWindow });
  }

  /** Heeds the login pages until a login has ended. Gives the function that stops it. */
  listenMessage(): () => void {
    const stop = () => {
      window.removeEventListener('message', listen);
      this.close = undefined;
    };
    const listen = ({ origin, data }: MessageEvent) => {
      if (!this.#isAccountPage(origin) || data?.source !== POST_MESSAGE_SOURCE) return;
      const payload = data.payload ?? {};
      // Switching the host isn't the end of a login: the listening goes on.
      if (payload.type === MESSAGE_TYPE.SWITCH_HSOT) return this.switchHost?.(payload.data);
      if (![MESSAGE_TYPE.LOGIN, MESSAGE_TYPE.REGISTER, MESSAGE_TYPE.FINDPWD].includes(payload.type)) return;
      // Stored before `close` runs, so the callback already reads the new token from the client. A
      // login without a token leaves the old one.
      if (payload.token) this.token = String(payload.token);
      // On this path `close` isn't called, so the callback given to `openLoginModal` doesn't run.
      if (this.thirdPartryCookie && this.domainSpace === DOMAIN_SPACE.QARRO && !this.disableSafari) {
        void this.setThirdPartyCookie(location.href, payload.token);
        closeLoginModal();
        return stop();
      }
      if (!this.close) return;
      this.close(payload);
      stop();
    };
    window.addEventListener('message', listen);
    return stop;
  }

  listenerThirdPartryCookie(): void {
    window.addEventListener('message', ({ origin, data }) => {
      if (data?.type === 'check-third-party-cookie' && this.#isAccountPage(origin))
        this.thirdPartryCookie = Boolean(data.content);
    });
  }

  /** Asks the account service whose the token is. Never rejects. */
  checkAuthByProfile(): Promise<ProfileAnswer> {
    // Sent in the address and expected back with the answer; without a token the time takes its
    // place.
    const key = this.token || String(Date.now());
    const query = `${QUERY.TOKEN}=${encodeURIComponent(key)}&${this.queryString()}`;
    return askProfile(`${this.baseUrl}/profile/settings?${query}`, key, origin => this.#isAccountPage(origin));
  }

  /**
   * Tells the surrounding page first, even without a token. The token is copied, then cleared
   * before the request: the user is signed out here even if the service fails, and the request
   * still carries the old token.
   */
  async logout(): Promise<unknown> {
    const { token, platform } = this;
    if (this.isInIframe)
      window.parent.postMessage({ action: `${this.domainSpace}-logout`, from: MESSAGE_ORIGIN_NAME, platform }, '*');
    if (!token) throw new Error('utoken is empty.');
    this.token = '';
    return calls.logout(this.domain.api, {}, { headers: { utoken: token } });
  }

  /** Of whoever the token belongs to, whether it is in use or not. */
  async userInfo(token = this.token): Promise<Record<string, unknown>> {
    if (!token) throw new Error('utoken is empty.');
    return calls.basic(this.domain.api, { headers: { utoken: token } });
  }

  setCrosSiteCookie(token: string): Promise<void> {
    return new CroSiteClient(this).setCrosSiteCookie(token);
  }
  setThirdPartyCookie(target: string, token?: string): Promise<void> {
    return new CroSiteClient(this).setThirdPartyCookie(target, token);
  }

  /** Opens connections that the login pages will need. */
  preFetchSource(): Promise<void> {
    return openConnections(this.domain.api);
  }

  /**
   * Does nothing without a page address. On the same site it opens connections; across sites it
   * loads the prefetch page in a hidden frame, if one is set.
   */
  #warmUp(): void {
    const { page, prefetch } = this.domain;
    if (!page) return;
    if (!this.isCrosSite(this.baseUrl, location.href)) void this.preFetchSource();
    else if (prefetch) loadBeforehand(prefetch);
  }

  /**
   * An empty page address can't be parsed, so without an account service no message is accepted.
   * The address is read for each message and follows a change of `env` or `area`.
   */
  #isAccountPage(origin: string): boolean {
    return URL.canParse(this.domain.page) && new URL(this.domain.page).origin === origin;
  }
}
