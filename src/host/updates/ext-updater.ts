import { existsSync } from 'node:fs';
import { cp, mkdir, readdir, readFile, rm, stat } from 'node:fs/promises';
import { basename, extname, join } from 'node:path';
import type { ContentQuery, ContentUpdate, PackageFile, PackageInstallation } from '@/protocol/content-updates';
import type { DeviceModel } from '@/protocol/device-models';
import { compareVersion } from '@/protocol/versions';
import { decompress } from '../files/archives';
import { isMissing } from '../files/exists';
import { cancellable } from '../files/transfers';
import { replaceFile } from '../files/replace-file';
import { downloadVerified, WrongDigest } from '../files/verified-download';
import { paths } from '../paths';
import { installFolder, recoverFolders } from './install-folder';
import { queryContentUpdate } from './query-content-update';
import { readRecord, tryUpdate } from './try-update';

/** `ext.json` of the user's folder. */
interface UserExtConfig {
  /** Of the application that wrote it. */
  appVersion: string;
  /** Of the set that came with the application. */
  builtIn?: string;
  version: string;
  list: DeviceModel[];
}

interface PackageRequest extends PackageInstallation {
  /** Leaves a newer version where it is. */
  keepsNewer?: boolean;
}

export interface ExtFolders {
  /** One folder for each package. */
  builtInDir: string;
  builtInConfigFile: string;
  userDir: string;
  userConfigFile: string;
  /** Packages that wait for the next start. */
  dlDir: string;
}

const folders: ExtFolders = {
  builtInDir: paths.builtInExtensions,
  builtInConfigFile: paths.builtInExtensionsConfig,
  userDir: paths.userExtensions,
  userConfigFile: paths.userExtensionsConfig,
  dlDir: paths.extensionDownloads,
};

const DOWNLOAD_LIMIT = 5 * 60 * 1000;
const NO_VERSION = '0.0.0';

const readJson = async <Content>(path: string) => JSON.parse(await readFile(path, 'utf8')) as Content;
const isFile = (path: string) =>
  stat(path).then(
    found => found.isFile(),
    (error: unknown) => {
      if (isMissing(error)) return false;
      throw error;
    },
  );

const versionIn = (folder: string): Promise<string | undefined> =>
  readJson<{ version?: string }>(join(folder, 'package.json')).then(
    ({ version }) => version,
    () => undefined,
  );

/** Names a folder right below the one for all packages, and nothing else. */
const isPlainId = (id: unknown): id is string => typeof id === 'string' && /^[A-Za-z0-9][\w. -]*$/.test(id);

/** The user's copy of the packages that serve machine models. Pages load them from there. */
export class ExtUpdater {
  private userExtConfig: UserExtConfig | undefined;
  /** The end of the chain of installations. */
  private installations: Promise<void> = Promise.resolve();
  /** Running downloads, by address. */
  private readonly downloads = new Map<string, Promise<string>>();

  constructor(
    private readonly appVersion: string,
    private readonly at = folders,
  ) {}

  tryUpdate(): Promise<void> {
    return tryUpdate('ext', () => this.update());
  }

  async update(): Promise<void> {
    await recoverFolders(this.at.userDir);
    await this.prepare();
    await this.doUpdatedDlExtPkgs();
    await rm(this.at.dlDir, { recursive: true, force: true, maxRetries: 3 });
  }

  /** Ids of listed packages that aren't there. */
  get extShouldDownload(): string[] {
    const ids = (this.userExtConfig?.list ?? []).map(({ extId }) => extId);
    return ids.filter(id => !existsSync(join(this.at.userDir, id)));
  }

  async getBuildInVersionById(extId: unknown): Promise<string> {
    return (isPlainId(extId) && (await versionIn(join(this.at.builtInDir, extId)))) || NO_VERSION;
  }

  /** Takes a newer list of models over. Whatever fails leaves the old one. */
  async checkConfigUpdate({ version, ...query }: ContentQuery): Promise<boolean> {
    try {
      const contentVersion = version || this.userExtConfig?.version || (await this.builtInVersion());
      const known = { extraFilter: [], ...query, contentId: 'extList', version: contentVersion };
      const { shouldUpdate, data } = await queryContentUpdate(known);
      const [content] = data.contents ?? [];
      if (!shouldUpdate || !content) return false;
      const path = join(this.at.dlDir, 'list.json');
      await downloadVerified({ url: content.url, md5: content.md5, path }, { timeout: DOWNLOAD_LIMIT });
      const list = await readJson<DeviceModel[]>(path).finally(() => rm(path, { force: true }));
      await this.updateExtConfigFile(list, data.version ?? contentVersion);
      return true;
    } catch (error) {
      console.error('=> checkConfigUpdate error.', error);
      return false;
    }
  }

  checkExtShouldUpdate({ extId, ...query }: ContentQuery & { extId: string }): Promise<ContentUpdate> {
    const contentId = this.userExtConfig?.list.find(entry => entry.extId === extId)?.contentId;
    return queryContentUpdate({ ...query, contentId });
  }

  /** Gives the path of a package that waits to be installed. Views that ask for the same one share its download. */
  downloadExt(request: PackageFile): Promise<string> {
    const { url } = request;
    const running = this.downloads.get(url) ?? this.download(request).finally(() => this.downloads.delete(url));
    this.downloads.set(url, running);
    return running;
  }

  private async download({ url, md5, name }: PackageFile): Promise<string> {
    if (typeof name !== 'string' || extname(name) !== '.ext' || !isPlainId(name)) throw new Error('文件格式错误');
    try {
      return await cancellable('downloadExt', signal =>
        downloadVerified({ url, md5, path: join(this.at.dlDir, name) }, { timeout: DOWNLOAD_LIMIT, signal }),
      );
    } catch (error) {
      throw error instanceof WrongDigest ? new Error('downloadExtMd5Error', { cause: error }) : error;
    }
  }

  /** Installs a package that waits, or the copy that came with the application. Views may ask for the same at once. */
  doUpdatedDlExtPkg(request: PackageRequest): Promise<void> {
    const installation = this.installations.then(() => this.installPackage(request));
    this.installations = installation.catch(() => {});
    return installation;
  }

  private async installPackage({ filePath, extId, keepsNewer }: PackageRequest): Promise<void> {
    const id = filePath ? basename(filePath, extname(filePath)).split('-V')[0] : extId;
    if (!isPlainId(id)) throw new Error(`"${String(id)}" names no device extension.`);
    if (filePath) {
      // Nothing but what was put there to be installed.
      const file = join(this.at.dlDir, basename(filePath));
      if (!existsSync(file)) return console.warn('=> ext package is gone, or installed already', file);
      const unpack = async (folder: string) => {
        await decompress(file, folder);
        const [there, waiting] = await Promise.all([join(this.at.userDir, id), folder].map(versionIn));
        if (keepsNewer && compareVersion(there, waiting) > 0)
          throw new Error(`${id} ${waiting} has waited for too long: ${there} is there.`);
      };
      return this.install(id, unpack).finally(() => rm(file, { force: true }));
    }
    const source = join(this.at.builtInDir, id);
    if (!existsSync(source)) throw new Error(`"${id}" did not come with the application.`);
    await this.install(id, folder => cp(source, folder, { recursive: true }));
  }

  private install(id: string, unpack: (folder: string) => Promise<unknown>): Promise<void> {
    const target = join(this.at.userDir, id);
    return installFolder(target, async folder => {
      await unpack(folder);
      if (!['package.json', 'index.js'].every(part => existsSync(join(folder, part))))
        throw new Error(`=> ${id} is invalid ext package.`);
      // What a package doesn't hold stays.
      if (existsSync(target)) await cp(target, folder, { recursive: true, force: false });
    });
  }

  private async builtInVersion(): Promise<string> {
    return (await versionIn(join(this.at.builtInDir, '..'))) ?? NO_VERSION;
  }

  /** A new application, or another built-in set, brings its own packages; until then the user's copy stays as it is. */
  private async prepare(): Promise<void> {
    const builtIn = await this.builtInVersion();
    const isThere = await isFile(this.at.userConfigFile);
    this.userExtConfig = isThere ? await readRecord<UserExtConfig>(this.at.userConfigFile) : undefined;
    if (this.userExtConfig?.appVersion === this.appVersion && this.userExtConfig.builtIn === builtIn) return;
    await this.syncAndUpdate(builtIn);
  }

  /** The list comes last: whoever is killed before begins again at the next start. */
  private async syncAndUpdate(builtIn: string): Promise<void> {
    const { builtInDir, userDir, userConfigFile, dlDir } = this.at;
    const list = await readJson<DeviceModel[]>(this.at.builtInConfigFile);
    const ids = await readdir(builtInDir);
    await mkdir(userDir, { recursive: true });
    // One after the other: where one fails, nothing goes on beside the next try.
    for (const id of ids)
      await installFolder(join(userDir, id), folder => cp(join(builtInDir, id), folder, { recursive: true }));
    // What the user has put there to be installed outlives the old set.
    const stays = new Set([...ids, basename(dlDir), ...((await isFile(userConfigFile)) ? ['ext.json'] : [])]);
    for (const name of await readdir(userDir))
      if (!stays.has(name)) await rm(join(userDir, name), { recursive: true, force: true, maxRetries: 3 });
    await this.updateExtConfigFile(list, builtIn.split('+')[0], builtIn);
  }

  private async updateExtConfigFile(all: DeviceModel[], version: string, builtIn = this.userExtConfig?.builtIn) {
    if (!Array.isArray(all)) throw new Error('This is no list of models.');
    const list = all.filter(({ extId, isDev }) => !isDev && isPlainId(extId));
    this.userExtConfig = { appVersion: this.appVersion, builtIn, version, list };
    await replaceFile(this.at.userConfigFile, JSON.stringify(this.userExtConfig));
  }

  /**
   * One that can't be read doesn't keep the others out. A newer application may have brought a newer one than that which
   * has waited for its start.
   */
  private async doUpdatedDlExtPkgs(): Promise<void> {
    const names = await readdir(this.at.dlDir).catch(() => []);
    for (const name of names.filter(name => extname(name) === '.ext')) {
      try {
        await this.doUpdatedDlExtPkg({ filePath: name, keepsNewer: true });
      } catch (error) {
        console.error('unpackExt error', name, error);
      }
    }
  }
}
