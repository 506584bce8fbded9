/**
 * Stores strings for the account clients under a key, in cookies or in localStorage, as the shared
 * `strategy` says. Strategy and options apply to every later call, so after a switch, values in
 * the other store are no longer found. Missing and empty values both read as undefined.
 */
export interface CookieConfig {
  sameSite?: string;
  secure?: boolean;
  /** Minutes. */
  expires?: number;
  domain?: string;
}

const readCookie = (key: string): string | undefined => {
  const found = document.cookie.split('; ').find(entry => entry.startsWith(`${key}=`));
  return found && decodeURIComponent(found.slice(key.length + 1));
};

const writeCookie = (key: string, value: string, minutes: number, { sameSite, secure, domain }: CookieConfig): void => {
  document.cookie = [
    `${key}=${encodeURIComponent(value)}`,
    'path=/',
    `max-age=${minutes * 60}`,
    ...(domain ? [`domain=${domain}`] : []),
    ...(sameSite ? [`samesite=${sameSite}`] : []),
    ...(secure ? ['secure'] : []),
  ].join('; ');
};

/** Where all account clients of a page keep the token and the language. */
export const storageLayer = {
  strategy: 'localstorage' as 'localstorage' | 'cookie',
  options: {} as CookieConfig,

  config(options: CookieConfig): void {
    this.options = options;
  },
  get(key: string): string | undefined {
    return (this.strategy === 'cookie' ? readCookie(key) : localStorage.getItem(key)) || undefined;
  },
  set(key: string, value: string): void {
    if (this.strategy === 'cookie') writeCookie(key, value, this.options.expires ?? 60 * 24, this.options);
    else localStorage.setItem(key, value);
  },
  remove(key: string): void {
    // A cookie goes away when it is written again with an age of 0; domain and path must match
    // those it was written with.
    if (this.strategy === 'cookie') writeCookie(key, '', 0, this.options);
    else localStorage.removeItem(key);
  },
};
