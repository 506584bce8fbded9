/*
 * Finds, writes and removes the setting that names a developer's own pages. Two JSON files are
 * merged into one configuration, in which `kvxPcLocalPath` means an address if it begins with
 * `http` and a folder otherwise. So `fetchDeveloperPage` and `developerPageFolder` never both find
 * something for the same value. Writing and removing touch only `kvx.json` in the desktop folder.
 */
import { existsSync, mkdirSync, readFileSync, rmSync } from 'node:fs';
import { networkInterfaces } from 'node:os';
import { dirname, join, normalize, resolve } from 'node:path';
import { replaceFileSync } from './files/replace-file';
import { paths } from './paths';

/** Where page views load their pages from, if not from the built ones: a folder, or an address of this network. */
interface DeveloperConfiguration {
  kvxPcLocalPath?: string;
  [key: string]: unknown;
}

const desktopFile = () => join(paths.desktop, 'kvx.json');

const read = (file: string): DeveloperConfiguration => {
  const content: unknown = JSON.parse(readFileSync(file, 'utf8'));
  // `typeof null` is 'object', so null needs a check of its own.
  if (typeof content !== 'object' || content === null) throw new Error(`${file} holds no object.`);
  return content as DeveloperConfiguration;
};

/** Read afresh at every use. A file that can't be read counts as absent. */
const developerConfiguration = (): DeveloperConfiguration => {
  let configuration: DeveloperConfiguration = {};
  // The later file wins, field by field: what `.kvx.json` in the working folder names replaces the
  // same field of `kvx.json`. If one can't be read, the other still counts.
  for (const file of [desktopFile(), resolve('.kvx.json')]) {
    if (!existsSync(file)) continue;
    try {
      configuration = { ...configuration, ...read(file) };
    } catch (error) {
      console.error('=> developer configuration', error);
    }
  }
  return configuration;
};

const privateAddress =
  /^(localhost|127\.\d+\.\d+\.\d+|10\.\d+\.\d+\.\d+|192\.168\.\d+\.\d+|172\.(1[6-9]|2\d|3[01])\.\d+\.\d+|\[::1\])$/;

const ownAddresses = () =>
  Object.values(networkInterfaces())
    .flat()
    .map(one => one?.address);

/** The address of a developer's own page server, or nothing when the setting names none or a foreign one. */
const developerPageServer = (): URL | undefined => {
  const { kvxPcLocalPath = '' } = developerConfiguration();
  if (!kvxPcLocalPath.startsWith('http') || !URL.canParse(kvxPcLocalPath)) return undefined;
  const url = new URL(kvxPcLocalPath);
  const allowed =
    url.protocol === 'https:' || privateAddress.test(url.hostname) || ownAddresses().includes(url.hostname);
  if (!allowed) console.warn('=> page server refused', url.origin);
  return allowed ? url : undefined;
};

/** What the developer's own page server has for an address. */
export const fetchDeveloperPage = async (address: string): Promise<{ type: string; body: Buffer } | undefined> => {
  const server = developerPageServer();
  if (!server) return undefined;
  const response = await fetch(server.href.replace(/\/$/, '') + address, { redirect: 'error' }).catch(() => undefined);
  if (!response?.ok) return undefined;
  const type = response.headers.get('content-type') ?? 'application/octet-stream';
  return { type, body: Buffer.from(await response.arrayBuffer()) };
};

export const developerPageFolder = (): string | undefined => {
  const { kvxPcLocalPath = '' } = developerConfiguration();
  return kvxPcLocalPath && !kvxPcLocalPath.startsWith('http') ? kvxPcLocalPath : undefined;
};

const PAGE_SOURCE = { LOCAL_IP: 0, LOCAL_HOST_3000: 1, INPUT: 2 };

const pageSource = (type: number, input: string) => {
  if (type === PAGE_SOURCE.LOCAL_HOST_3000) return 'http://localhost:3000';
  if (type === PAGE_SOURCE.INPUT) return normalize(input);
  // Reached for any type other than the two above: takes the first IPv4 address that other
  // computers may reach, not the loopback one.
  const address = Object.values(networkInterfaces())
    .flat()
    .find(one => one?.family === 'IPv4' && !one.internal)?.address;
  if (!address) throw new Error('无法获取本地 IP 地址');
  return `http://${address}:3000`;
};

export const exportKvxJSON = ({ type, input }: { type: number; input: string }): boolean => {
  try {
    const file = desktopFile();
    const configuration = existsSync(file) ? read(file) : {};
    // Other fields of the file are kept. If the existing file can't be parsed, `read` throws
    // before anything is written, and the answer is false.
    const content = JSON.stringify({ ...configuration, kvxPcLocalPath: pageSource(type, input) }, null, 2);
    mkdirSync(dirname(file), { recursive: true });
    replaceFileSync(file, content);
    return true;
  } catch (error) {
    console.error('exportKvxJSON', error);
    return false;
  }
};

export const kvxPcLocalPathExists = (): boolean => Boolean(developerConfiguration().kvxPcLocalPath);

export const removeKvxJson = (): boolean => {
  try {
    // With `force`, a file that isn't there counts as removed.
    rmSync(desktopFile(), { force: true });
    return true;
  } catch (error) {
    console.error('移除kvx.json失败', error);
    return false;
  }
};
