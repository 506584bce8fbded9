const COOKIE_SECONDS = 30 * 24 * 60 * 60;

/** Values and cookies of the page under upper-case names with a common prefix. */
export class PrefixedStorage {
  constructor(
    private readonly prefix = '',
    private readonly storage: Storage = localStorage,
  ) {}

  get<Value = any>(name: string, fallback: Value | null = null): Value | null {
    const text = this.storage.getItem(this.keyOf(name));
    if (!text) return fallback;
    try {
      return JSON.parse(text) as Value;
    } catch {
      return fallback;
    }
  }

  set(name: string, value: unknown): void {
    this.storage.setItem(this.keyOf(name), JSON.stringify(value));
  }

  remove(name: string): void {
    this.storage.removeItem(this.keyOf(name));
  }

  /** Empties the whole storage, whatever the prefix. */
  clear(): void {
    this.storage.clear();
  }

  setCookie(name: string, value: string | number, maxAge = COOKIE_SECONDS): void {
    document.cookie = `${this.keyOf(name)}=${value}; Max-Age=${maxAge}`;
  }

  getCookie(name: string): string {
    const start = `${this.keyOf(name)}=`;
    const found = document.cookie.split('; ').find(cookie => cookie.startsWith(start));
    return found?.slice(start.length) ?? '';
  }

  removeCookie(name: string): void {
    this.setCookie(name, 1, -1);
  }

  clearCookie(): void {
    for (const cookie of document.cookie.split('; '))
      document.cookie = `${cookie.split('=')[0]}=; expires=${new Date(0).toUTCString()}`;
  }

  private keyOf(name: string): string {
    return (this.prefix + name).toUpperCase();
  }
}

let shared: PrefixedStorage | undefined;

/** The page's one store of this kind; device extensions get it, too. */
export function Storage(): PrefixedStorage {
  return (shared ??= new PrefixedStorage());
}
