const KEY = 'MESSAGE-CLIENT-ID';
const YEAR = 365 * 24 * 3600 * 1000;

/** The part of the host's name that all views share. */
export const rootDomain = (host: string): string => host.split('.').slice(-2).join('.');

/** Names this installation towards the message service; empty before its first start. */
export function readClientId(): string {
  const cookies = document.cookie.split(';').map(entry => entry.trim().split('='));
  const cookie = cookies.find(([name]) => name === KEY)?.[1];
  return (cookie && decodeURIComponent(cookie)) || localStorage.getItem(KEY) || '';
}

export function storeClientId(id: string): void {
  localStorage.setItem(KEY, id);
  const expires = new Date(Date.now() + YEAR).toUTCString();
  const domain = `.${rootDomain(location.hostname)}`;
  document.cookie = `${KEY}=${encodeURIComponent(id)};domain=${domain};expires=${expires};path=/`;
}
