import { existsSync, lstatSync } from 'node:fs';
import { cp, mkdir, readdir, readFile, rm } from 'node:fs/promises';
import { basename, extname, join } from 'node:path';
import writeFileAtomic from 'write-file-atomic';
import type { DeviceModel } from '@/protocol/device-models';
import { decompress } from '../files/archives';
import { paths } from '../paths';

/** `ext.json` of the user's folder. */
interface InstalledList {
  /** Of the application that wrote it. */
  appVersion: string;
  /** Of the set that came with the application. */
  builtIn?: string;
  version: string;
  list: DeviceModel[];
}

const TRIES = 3;
const pause = (delay: number) => new Promise(done => setTimeout(done, delay));
const readJson = async <Content>(path: string) => JSON.parse(await readFile(path, 'utf8')) as Content;

/** Names a folder right below the one for all packages, and nothing else. */
const isPlainId = (id: unknown): id is string => typeof id === 'string' && /^[A-Za-z0-9][\w. -]*$/.test(id);

export interface ExtensionFolders {
  /** One folder for each package. */
  builtIn: string;
  builtInList: string;
  user: string;
  userList: string;
  /** Packages that wait for the next start. */
  waiting: string;
}

const folders: ExtensionFolders = {
  builtIn: paths.builtInExtensions,
  builtInList: paths.builtInExtensionsConfig,
  user: paths.userExtensions,
  userList: paths.userExtensionsConfig,
  waiting: paths.extensionDownloads,
};

/** The user's copy of the packages that serve machine models. Pages load them from there. */
export class ExtensionPackages {
  private installed: InstalledList | undefined;

  constructor(
    private readonly appVersion: string,
    private readonly at = folders,
  ) {}

  /** Before the first page opens. A start without machines is better than none. */
  async tryUpdate(): Promise<void> {
    for (let attempt = 1; attempt <= TRIES; attempt++) {
      try {
        return await this.update();
      } catch (error) {
        console.error('=> try update ext error.', error, attempt);
        await pause(250);
      }
    }
  }

  async update(): Promise<void> {
    await this.prepare();
    await this.installWaiting();
    await rm(this.at.waiting, { recursive: true, force: true, maxRetries: 3 });
  }

  /** Ids of listed packages that aren't there. */
  get missing(): string[] {
    return (this.installed?.list ?? []).map(({ extId }) => extId).filter(id => !existsSync(join(this.at.user, id)));
  }

  async builtInVersion(extId: unknown): Promise<string> {
    if (!isPlainId(extId)) return '0.0.0';
    const file = join(this.at.builtIn, extId, 'package.json');
    return readJson<{ version: string }>(file).then(
      ({ version }) => version,
      () => '0.0.0',
    );
  }

  /** A package file that waits, or the copy that came with the application. */
  async install({ filePath, extId }: { filePath?: string; extId?: unknown }): Promise<void> {
    const name = filePath ? basename(filePath, extname(filePath)).split('-V')[0] : extId;
    if (!isPlainId(name)) throw new Error(`"${String(name)}" names no device extension.`);
    const target = join(this.at.user, name);
    if (filePath) {
      // Nothing but what was put there to be installed.
      const file = join(this.at.waiting, basename(filePath));
      const folder = join(this.at.waiting, name);
      try {
        await decompress(file, folder);
        if (['package.json', 'index.js'].every(part => existsSync(join(folder, part))))
          await cp(folder, target, { recursive: true });
        else console.warn('=> invalid ext package.', file);
      } finally {
        await rm(file, { force: true });
        await rm(folder, { recursive: true, force: true });
      }
      return;
    }
    const source = join(this.at.builtIn, name);
    if (existsSync(source)) await cp(source, target, { recursive: true });
  }

  /** A new application brings a new set; until then the user's copy stays as it is. */
  private async prepare(): Promise<void> {
    const { version: builtIn } = await readJson<{ version: string }>(join(this.at.builtIn, '../package.json'));
    const isThere = existsSync(this.at.userList) && lstatSync(this.at.userList).isFile();
    this.installed = isThere ? await readJson<InstalledList>(this.at.userList).catch(() => undefined) : undefined;
    if (this.installed?.appVersion === this.appVersion && this.installed.builtIn === builtIn) return;
    // What the user has put there to be installed outlives the old set.
    const old = await readdir(this.at.user).catch(() => []);
    const isWaiting = (name: string) => join(this.at.user, name) === this.at.waiting;
    for (const name of old)
      if (!isWaiting(name)) await rm(join(this.at.user, name), { recursive: true, force: true, maxRetries: 3 });
    await mkdir(this.at.user, { recursive: true });
    await cp(this.at.builtIn, this.at.user, { recursive: true });
    const list = (await readJson<DeviceModel[]>(this.at.builtInList)).filter(({ isDev }) => !isDev);
    this.installed = { appVersion: this.appVersion, builtIn, version: builtIn, list };
    await writeFileAtomic(this.at.userList, JSON.stringify(this.installed));
  }

  /** One that can't be read doesn't keep the others out. */
  private async installWaiting(): Promise<void> {
    const names = await readdir(this.at.waiting).catch(() => []);
    for (const name of names.filter(name => extname(name) === '.ext')) {
      try {
        await this.install({ filePath: name });
      } catch (error) {
        console.error('unpackExt error', name, error);
      }
    }
  }
}
