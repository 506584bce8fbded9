import { fileHelper, path } from './bridge';
import { checkUpdate, type CheckUpdateOptions, type UpdateResult } from './check-update';

/** Keeps one packaged resource, such as the texts, up to date: ask, fetch, unpack. */
export class ResourceUpdater {
  result: UpdateResult | null = null;

  constructor(
    readonly contentId: string,
    private readonly getFolder: () => string,
    /** By which the package is known where it waits to be installed. */
    private readonly ending: string,
  ) {}

  async check(version: string, options: CheckUpdateOptions = {}): Promise<UpdateResult | null> {
    this.result = null;
    this.result = await checkUpdate(version, this.contentId, options);
    return this.result;
  }

  /** The path of the fetched package, which is what the service has announced; nothing when none is offered. */
  async download(onProgress?: (fraction: number) => void): Promise<string | undefined> {
    const content = this.result?.contents[0];
    if (!content) return undefined;
    const { url, md5 } = content;
    const name = path.basename(content.name || new URL(url).pathname, this.ending) + this.ending;
    return fileHelper.downloadVerified({ url, md5, path: path.join(this.getFolder(), name) }, { onProgress });
  }

  unZip(file: string): Promise<string> {
    return fileHelper.unzipFile(file);
  }
}
