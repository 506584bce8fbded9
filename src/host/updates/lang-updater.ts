import { existsSync } from 'node:fs';
import { cp, mkdir, readdir, rm } from 'node:fs/promises';
import { basename, dirname, extname, join } from 'node:path';
import { convertVersionToNumber } from '@/protocol/versions';
import { decompress } from '../files/archives';
import { paths } from '../paths';
import { installFolder, recoverFolder } from './install-folder';
import { readRecord, type SetRecord, tryUpdate } from './try-update';

export interface LangFolders {
  /** The texts that came with the application, as far as they don't lie in the pages. */
  builtInDir: string;
  builtInConfigFile: string;
  userDir: string;
  userConfigFile: string;
  /** Packs that wait for the next start. */
  dlDir: string;
}

const folders: LangFolders = {
  builtInDir: paths.builtInLanguages,
  builtInConfigFile: paths.builtInLanguagesConfig,
  userDir: paths.userLanguages,
  userConfigFile: paths.userLanguagesConfig,
  dlDir: paths.languageDownloads,
};

const PACK = '.l10n';
const numberOf = (record?: SetRecord) => (record?.version ? convertVersionToNumber(String(record.version)) : 0);

/** The user's copy of the languages: which there are, and the texts of packs. Pages read them from there. */
export class LangUpdater {
  private builtIn: SetRecord | undefined;

  constructor(private readonly at = folders) {}

  tryUpdate(): Promise<void> {
    return tryUpdate('lang', () => this.update());
  }

  async update(): Promise<void> {
    await recoverFolder(this.at.userDir);
    await this.prepare();
    await this.doUpdatedDlPkgs();
  }

  /** A newer built-in set replaces what is there; one of the same age only an earlier form of itself, and no pack. */
  private async prepare(): Promise<void> {
    this.builtIn = await readRecord<SetRecord>(this.at.builtInConfigFile);
    const user = await readRecord<SetRecord>(this.at.userConfigFile);
    const isOwn = Boolean(user?.build);
    const isCurrent =
      user && numberOf(user) >= numberOf(this.builtIn) && (!isOwn || user.build === this.builtIn?.build);
    if (isCurrent || !this.builtIn) return;
    await this.replaceUserDir(async folder => {
      if (existsSync(this.at.builtInDir)) await cp(this.at.builtInDir, folder, { recursive: true });
      await cp(this.at.builtInConfigFile, join(folder, basename(this.at.userConfigFile)));
      // What waits to be installed outlives the old set.
      if (existsSync(this.at.dlDir))
        await cp(this.at.dlDir, join(folder, basename(this.at.dlDir)), { recursive: true });
    });
  }

  /** A pack that can't be read or brings nothing newer is left out, and goes with the others. */
  private async doUpdatedDlPkgs(): Promise<void> {
    const entries = await readdir(this.at.dlDir, { withFileTypes: true }).catch(() => []);
    const files = entries.filter(entry => entry.isFile()).map(({ name }) => name);
    if (files.length === 0) return;
    await this.replaceUserDir(async folder => {
      // Node.js 20 names the paths of Windows in their long form, "\\?\C:\…".
      await cp(this.at.userDir, folder, { recursive: true, filter: path => !path.endsWith(this.at.dlDir) });
      for (const name of files) {
        const file = join(this.at.dlDir, name);
        if (extname(name) === PACK) await this.unpack(file, folder);
        else if (!/\.(temp|part)$/.test(name)) await cp(file, join(folder, name));
      }
    });
  }

  private async unpack(file: string, folder: string): Promise<void> {
    const unpacked = `${folder}.pack`;
    try {
      await decompress(file, unpacked);
      const pack = await readRecord<SetRecord>(join(unpacked, 'package.json'));
      if (!pack || numberOf(pack) <= numberOf(this.builtIn))
        throw new Error(`Version ${pack?.version} is not above the built-in ${this.builtIn?.version}.`);
      await cp(unpacked, folder, { recursive: true });
    } catch (error) {
      console.warn('=> invalid lang package.', basename(file), error);
    } finally {
      await rm(unpacked, { recursive: true, force: true });
    }
  }

  private async replaceUserDir(fill: (folder: string) => Promise<unknown>): Promise<void> {
    await mkdir(dirname(this.at.userDir), { recursive: true });
    await installFolder(this.at.userDir, fill);
  }
}
