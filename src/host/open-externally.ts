import { spawn } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo, Socket } from 'node:net';
import { maskSecrets } from './logging/mask-secrets';
import { opener } from './system-programs';

const allowed = ['http:', 'https:', 'mailto:'];

const open = (target: string) => {
  const [program, ...args] = opener();
  const child = spawn(program, [...args, target], { detached: true, stdio: 'ignore' });
  child.on('error', error => console.warn('=> nothing opens', target, error.message));
  child.unref();
};

/** Opens a folder of ours in the system's file manager. */
export const openExternally = (folder: string): void => open(folder);

const readConnections = () => readFile('/proc/net/tcp', 'utf8');

/** The system's list of connections tells whose program has made one. Root could read the login anyway. */
const isOfUser = async ({ remotePort, localPort }: Socket): Promise<boolean> => {
  const end = (port = 0) => `0100007F:${port.toString(16).toUpperCase().padStart(4, '0')}`;
  const rows = (await readConnections()).split('\n').map(row => row.trim().split(/\s+/));
  const row = rows.find(([, from, to]) => from === end(remotePort) && to === end(localPort));
  return row !== undefined && [0, process.getuid?.()].includes(Number(row[7]));
};

/** For a browser to start and ask, also on a slow computer. */
const LONGEST_START = 300_000;

/** All users of the computer see what a program is started with. The browser fetches a login from here instead. */
const openPrivately = async (address: string): Promise<void> => {
  // Where the system hides them, nobody would get the page, the user neither.
  if ((await readConnections().catch(() => undefined)) === undefined) return open(address);
  const path = `/${randomBytes(24).toString('hex')}`;
  const server = createServer(async ({ url, socket }, response) => {
    const isMeant = url === path && (await isOfUser(socket).catch(() => false));
    if (isMeant) response.writeHead(302, { Location: address, 'Cache-Control': 'no-store' }).end();
    else response.writeHead(403).end();
  });
  server.on('error', error => console.warn('=> no way to open a login', error.message));
  server.listen(0, '127.0.0.1', () => open(`http://127.0.0.1:${(server.address() as AddressInfo).port}${path}`));
  server.unref();
  setTimeout(() => server.close(), LONGEST_START).unref();
};

/** Opens an address in the user's own browser or mail program; any other kind of address is refused. */
export const openLink = (address: string): boolean => {
  const url = URL.canParse(address) ? new URL(address) : undefined;
  if (!url || !allowed.includes(url.protocol)) {
    console.warn('=> address refused', address);
    return false;
  }
  const hasLogin = maskSecrets(url.href) !== url.href;
  if (hasLogin && process.platform === 'linux') void openPrivately(url.href);
  else open(url.href);
  return true;
};
