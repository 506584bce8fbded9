import { fileHelper, path } from './bridge';
import { checkUpdate, type CheckUpdateOptions, type UpdateResult } from './check-update';
import { logger } from './logger';

/** Keeps one packaged resource (texts, models, …) up to date: ask, fetch, verify, unpack. */
export class ResourceUpdater {
  result: UpdateResult | null = null;

  constructor(
    readonly contentId: string,
    private readonly getFolder: () => string,
  ) {}

  async check(version: string, options: CheckUpdateOptions = {}): Promise<UpdateResult | null> {
    this.result = null;
    this.result = await checkUpdate(version, this.contentId, options);
    return this.result;
  }

  /** The path of the fetched package; nothing when none is offered. */
  async download(onProgress?: (fraction: number) => void): Promise<string | undefined> {
    const content = this.result?.contents[0];
    if (!content) return undefined;
    const name = path.basename(content.name || new URL(content.url).pathname);
    return fileHelper.download(content.url, path.join(this.getFolder(), name), onProgress);
  }

  /** Nothing for the file that the service announced. Another one is deleted, so that nobody installs it. */
  async findMismatch(file: string): Promise<{ expected: string; computed: string } | undefined> {
    const expected = this.result?.md5List[0] ?? '';
    const computed = await fileHelper.calculateMd5(file);
    if (computed.toLowerCase() === expected.toLowerCase()) return undefined;
    try {
      await fileHelper.remove(file);
      logger.warn(`${file} File deleted!`);
    } catch (error) {
      logger.error('=> delete package', file, error);
    }
    return { expected, computed };
  }

  unZip(file: string): Promise<string> {
    return fileHelper.unzipFile(file);
  }
}
