import { existsSync } from 'node:fs';
import { join, normalize } from 'node:path';
import { paths } from './paths';

/** Page names that pages and requests use, where the folder has another name. */
const folders: Record<string, string> = { common: 'tabbar', '': 'project' };

/** Addresses of the pages that the host itself opens. */
export const PAGES = {
  common: '/pages/common/',
  home: '/pages/home/',
  project: '/',
  message: '/pages/message/',
  crash: '/pages/crash-page/',
  agreement: '/pages/agreement/',
  launch: '/pages/launch/',
  processManager: '/pages/process-manager/',
  embedPage: '/pages/embed-page/',
};

/** The built file behind an address, or nothing when there is none. */
export const pageFile = (pathname: string, root = paths.pages): string | undefined => {
  const asked = normalize(decodeURIComponent(pathname)).replaceAll('\\', '/');
  if (asked.includes('..') || asked.includes('\0')) return undefined;
  const page = /^\/(?:pages\/)?(?:([\w-]+)\/)?(?:index\.html)?$/.exec(asked);
  const file = page ? join(folders[page[1] ?? ''] ?? page[1], 'index.html') : asked;
  return [join(root, file), join(paths.drawings, file)].find(path => existsSync(path));
};

/**
 * The address that a view may open. A page of ours is opened as it is; a foreign one only inside the page that frames it,
 * so that it never meets the bridge.
 */
export const ownPage = (url: string): string => {
  const address = new URL(url, 'http://page.loomwork.localhost');
  if (address.hostname.endsWith('.loomwork.localhost')) return address.pathname + address.search + address.hash;
  if (!isSafeAddress(address)) throw new Error(`"${address.origin}" can't be opened.`);
  return `${PAGES.embedPage}?${new URLSearchParams({ u: address.href })}`;
};

const isLoopback = (host: string): boolean => /^(localhost|127\.\d+\.\d+\.\d+|\[::1\])$/.test(host);

/** Nobody between here and there can change what it sends. */
export const isSafeAddress = ({ protocol, hostname }: URL): boolean =>
  protocol === 'https:' || (protocol === 'http:' && isLoopback(hostname));
