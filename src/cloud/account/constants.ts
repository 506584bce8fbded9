/** What the account service and its pages know things by. */

export const PAGE_MODE = { PAGE: 'page', WIN: 'win', FULL_WIN: 'full-win' } as const;
/**
 * CroSiteClient uses 'prod' and 'test' as keys into the accountSites setting, so those values must
 * match it. For the others it has no sites.
 */
export const CLIENT_ENV = { DEV: 'dev', TEST: 'test', PROD: 'prod', LOCAL: 'local' } as const;
export const MESSAGE_TYPE = {
  LOGIN: 'login',
  LOGOUT: 'logout',
  REGISTER: 'register',
  FINDPWD: 'findpwd',
  SWITCH_HSOT: 'switchHost',
} as const;
/**
 * CroSiteClient compares with the second value, its default; the first gives it an empty list of
 * sites.
 */
export const DOMAIN_SPACE = { TENVIK: 'tenvik', QARRO: 'qarro' } as const;
export const AREA = { EU: 'eu', CN: 'cn', US: 'us' } as const;
export const SYSTEM_TYPE = { PC: 'pc', PAD: 'pad', MOBILE: 'mobile', APP: 'app', OS: 'os' } as const;

/**
 * The types are derived from the objects above, so a value added there is accepted here too.
 */
export type PageMode = (typeof PAGE_MODE)[keyof typeof PAGE_MODE];
export type ClientEnv = (typeof CLIENT_ENV)[keyof typeof CLIENT_ENV];
export type DomainSpace = (typeof DOMAIN_SPACE)[keyof typeof DOMAIN_SPACE];

export const POST_MESSAGE_SOURCE = 'tenvik-passport';
export const MESSAGE_ORIGIN_NAME = 'passport-client';
/**
 * Differs from QUERY.TOKEN, which is 'ut'. CroSiteClient writes this name into its addresses
 * itself, so a change here doesn't reach them.
 */
export const TOKEN_KEY = 'utoken';
export const LANG_KEY = 'IntlLang';

/** The entries of the login pages' addresses. */
export const QUERY = {
  PLATFORM: 'platform',
  REDIRECT: 'redirect',
  MODE: 'md',
  SHOW_SWITCH_HOST: 'switchHost',
  SHOW_SWITCH_LOGIN_REGISTER: 'switchRegister',
  SHOW_SOCIAL_LOGIN: 'social',
  ONLY_PHONE_LOGIN: 'onlyPhone',
  USE_LOCALSTORAGE: 'uls',
  RE_LOGIN: 'rl',
  LOGO: 'logo',
  TEXT_LOGO: 'textLogo',
  SUB_TEXT_LOGO: 'subTextLogo',
  HIDE_LOGO: 'hideLogo',
  COPYRIGHT: 'copyright',
  ORG_CODE: 'orgCode',
  APP_VERSION: 'appVersion',
  SYSTEM: 'system',
  ORIGIN: 'origin',
  CUSTOM_IMAGE: 'customImage',
  COOKIES_SAME_SITE: 'sameSite',
  COOKIES_SECURE: 'secure',
  TOKEN: 'ut',
} as const;
