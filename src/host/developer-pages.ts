import { mkdir, readFile, rm } from 'node:fs/promises';
import { networkInterfaces } from 'node:os';
import { dirname, join, normalize, resolve } from 'node:path';
import { replaceFile } from './files/replace-file';
import type { JsonStore } from './json-store';
import { paths } from './paths';

/** Where page views load their pages from, if not from the built ones: a folder, or an address of this network. */
interface DeveloperConfiguration {
  kvxPcLocalPath?: unknown;
  [key: string]: unknown;
}

/** A desktop that doesn't answer by then, in milliseconds, holds no page up. */
const PATIENCE = 300;
const AGREED = 'developerPages';

const read = async (file: string): Promise<DeveloperConfiguration> => {
  try {
    const content: unknown = JSON.parse(await readFile(file, 'utf8'));
    if (typeof content !== 'object' || content === null) throw new Error(`${file} holds no object.`);
    return content as DeveloperConfiguration;
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') console.error('=> developer configuration', error);
    return {};
  }
};

const isAddress = (place: string) => place.startsWith('http');

const privateAddress =
  /^(localhost|127\.\d+\.\d+\.\d+|10\.\d+\.\d+\.\d+|192\.168\.\d+\.\d+|172\.(1[6-9]|2\d|3[01])\.\d+\.\d+|\[::1\])$/;

const ownAddresses = () =>
  Object.values(networkInterfaces())
    .flat()
    .map(one => one?.address);

const isAllowed = (place: string) => {
  if (!isAddress(place)) return true;
  const url = URL.canParse(place) ? new URL(place) : undefined;
  return (
    url?.protocol === 'https:' ||
    (url?.protocol === 'http:' && (privateAddress.test(url.hostname) || ownAddresses().includes(url.hostname)))
  );
};

const PAGE_SOURCE = { LOCAL_IP: 0, LOCAL_HOST_3000: 1, INPUT: 2 };

const pageSource = (type: number, input: string) => {
  if (type === PAGE_SOURCE.LOCAL_HOST_3000) return 'http://localhost:3000';
  if (type === PAGE_SOURCE.INPUT) return normalize(input);
  const address = Object.values(networkInterfaces())
    .flat()
    .find(one => one?.family === 'IPv4' && !one.internal)?.address;
  if (!address) throw new Error('无法获取本地 IP 地址');
  return `http://${address}:3000`;
};

/**
 * Lets the developers of our pages load their own ones. The files that name them lie where downloads, and what came with
 * a stranger's design, may lie as well, and such pages could do whatever ours can: they count once the user has agreed.
 */
export class DeveloperPages {
  /** Whether they were shown last. */
  areShown = false;
  private known: DeveloperConfiguration = {};
  private looking: Promise<unknown> | undefined;
  private readonly answers = new Map<string, Promise<boolean>>();

  constructor(
    private readonly store: Pick<JsonStore, 'get' | 'set'>,
    private readonly agrees: (place: string) => Promise<boolean>,
    private readonly files = [join(paths.desktop, 'kvx.json'), resolve('.kvx.json')],
  ) {}

  /** Nothing when the built pages are to be shown. */
  async place(): Promise<string | undefined> {
    const place = await this.find();
    this.areShown = place !== undefined;
    return place;
  }

  private async find(): Promise<string | undefined> {
    await this.look();
    const { kvxPcLocalPath: named } = this.known;
    if (typeof named !== 'string' || !named) return undefined;
    const place = isAddress(named) ? named : resolve(named);
    return isAllowed(place) && (await this.mayUse(place)) ? place : undefined;
  }

  async write({ type, input }: { type: number; input: string }): Promise<boolean> {
    const [file] = this.files;
    try {
      const content = { ...(await read(file)), kvxPcLocalPath: pageSource(type, input) };
      await mkdir(dirname(file), { recursive: true });
      await replaceFile(file, JSON.stringify(content, null, 2));
      return true;
    } catch (error) {
      console.error('exportKvxJSON', error);
      return false;
    }
  }

  async remove(): Promise<boolean> {
    try {
      await rm(this.files[0], { force: true });
      return true;
    } catch (error) {
      console.error('移除kvx.json失败', error);
      return false;
    }
  }

  /** One look at a time: while a desktop sleeps, the host needs its few threads for machines. */
  private look(): Promise<unknown> {
    this.looking ??= Promise.race([
      this.readAll().finally(() => (this.looking = undefined)),
      new Promise(settle => setTimeout(settle, PATIENCE).unref()),
    ]);
    return this.looking;
  }

  private async readAll(): Promise<void> {
    let known: DeveloperConfiguration = {};
    for (const file of this.files) known = { ...known, ...(await read(file)) };
    this.known = known;
  }

  private mayUse(place: string): Promise<boolean> {
    if (this.store.get(AGREED) === place) return Promise.resolve(true);
    const answer =
      this.answers.get(place) ??
      this.agrees(place).then(isAgreed => {
        if (isAgreed) this.store.set(AGREED, place);
        return isAgreed;
      });
    this.answers.set(place, answer);
    return answer;
  }
}

/** What the developer's own page server has for an address. */
export const fetchDeveloperPage = async (
  place: string | undefined,
  address: string,
): Promise<{ type: string; body: Buffer } | undefined> => {
  if (!place || !isAddress(place)) return undefined;
  const response = await fetch(new URL(place).href.replace(/\/$/, '') + address, { redirect: 'error' }).catch(
    () => undefined,
  );
  if (!response?.ok) return undefined;
  const type = response.headers.get('content-type') ?? 'application/octet-stream';
  return { type, body: Buffer.from(await response.arrayBuffer()) };
};

export const developerPageFolder = (place: string | undefined): string | undefined =>
  place && !isAddress(place) ? place : undefined;
