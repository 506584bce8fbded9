/*
 * Compares a package of model files on this computer with the one the service offers, then fetches
 * and installs what differs. The order is check, download, install: check fills cloudData and
 * needUpdateModels, download works through that list into a temporary folder, and install hands
 * the fetched files over and records the new version. Failures of the last two reach the caller as
 * ModelFailure with a text for the user, except a cancel, which keeps its own message.
 */
import { shallowRef, watch } from 'vue';
import { appDataPath, fileHelper, fs, path, rpcClient, version as appVersion } from '@/platform/bridge';
import { getCheckPkgUrl, type UpdateContent } from '@/platform/check-update';
import { logger } from '@/platform/logger';
import { getDomain } from '@/platform/services/environment';
import { request } from '@/platform/services/request';
import { useNetwork } from '@/platform/use-network';
import { compareVersion } from '@/protocol/versions';
import { MockDataKeys, tryUseMockedData } from '@/platform/versions';
import { INSTALL_MODEL_FILES, MODEL_PACKAGES, type ModelInstallation } from '@/protocol/model-packages';
import type { TextKey } from '@/texts/text-keys';

export interface PackageRecord {
  version: string;
  contents?: UpdateContent[];
  description?: Record<string, string>;
  /** 1 for an update that can't be put off. */
  advice?: number;
  extra?: { minAppVersion?: string };
}

interface LocalData {
  version: string;
  /** The digest is empty for a file that isn't there. */
  contents: { name: string; md5: string }[];
}

/** Why an update has ended, as a text for the user. */
export class ModelFailure extends Error {
  constructor(
    readonly reason: TextKey,
    cause?: unknown,
  ) {
    super(reason, { cause });
  }
}

/**
 * The message that marks a cancelled download. It is compared as text, here and in the store.
 */
export const CANCELLED = 'canceled';

/** 2026_12_31_18_05_00, in local time. */
const timeStamp = () => new Date().toLocaleString('sv-SE').replaceAll(/\D+/g, '_');

/** One package of models: what lies here, what the service has, and how the difference comes here. */
export class ModelPackage {
  /**
   * These refs are shallow: a change is noticed only when the whole value is replaced, not when
   * something inside it is altered.
   */
  readonly cloudData = shallowRef<PackageRecord>();
  readonly localData = shallowRef<LocalData>({ version: '', contents: [] });
  readonly needUpdateModels = shallowRef<UpdateContent[]>([]);
  private downloadCancelable = (): void => {};

  constructor(private readonly name: keyof typeof MODEL_PACKAGES) {}

  private get about() {
    return MODEL_PACKAGES[this.name];
  }

  private at(relativePath: string): string {
    return path.join(appDataPath, relativePath);
  }

  private get index(): string {
    return this.at(`${this.about.root}/index.json`);
  }

  get temp(): string {
    return this.at(`${this.about.root}/temp`);
  }

  /**
   * Needs a version and a digest for each file. The version is asked for separately because every
   * is true for an empty list, as before the first read.
   */
  get isComplete(): boolean {
    const { version, contents } = this.localData.value;
    return Boolean(version) && contents.every(({ md5 }) => md5);
  }

  private readIndex(): Promise<Partial<LocalData>> {
    // A missing or unreadable index counts as an empty one, so a first installation needs no
    // special case.
    return (fs.readJSON(this.index) as Promise<Partial<LocalData>>).catch(() => ({}));
  }

  async readLocalData(): Promise<void> {
    const digestOf = (name: string) =>
      fileHelper.calculateMd5(this.at(`${this.about.parts}/${name}`)).catch((): string => '');
    const [index, contents] = await Promise.all([
      this.readIndex(),
      Promise.all(this.about.files.map(async name => ({ name, md5: await digestOf(name) }))),
    ]);
    // The digests just calculated come last and replace any contents the index may hold: what
    // counts is the files themselves.
    this.localData.value = { ...index, version: index.version ?? '', contents };
  }

  /** Whether the service has other files than those that lie here, and the application may take them. */
  async check(): Promise<boolean> {
    if (!getDomain().domain.commonApi) throw new Error('No service has packages of models.');
    await this.readLocalData();
    // What is incomplete here counts as nothing, or the service would have nothing newer to offer.
    const known = this.isComplete ? this.localData.value.version : '0.0.0';
    const record = await request<PackageRecord | null>({
      url: getCheckPkgUrl(),
      method: 'post',
      data: {
        deviceId: localStorage.getItem(MockDataKeys.DeviceId) ?? '',
        domain: 'kvx',
        region: 'en',
        contentId: this.about.contentId,
        extraFilter: [],
        contentVersion: tryUseMockedData(MockDataKeys.ModelsVer, known),
      },
    });
    this.cloudData.value = record?.version ? record : undefined;
    // Relies on readLocalData having run above, since the comparison uses the local digests.
    this.needUpdateModels.value = this.compareMd5(record?.contents);
    if (this.needUpdateModels.value.length === 0) return false;
    const isTooOld = compareVersion(appVersion, record?.extra?.minAppVersion) < 0;
    if (isTooOld) logger.warn('=> models need a newer application', this.name, record?.extra);
    return !isTooOld;
  }

  /** What the service has otherwise than it lies here. */
  private compareMd5(contents: UpdateContent[] = []): UpdateContent[] {
    const local = new Map(this.localData.value.contents.map(({ name, md5 }) => [name, md5]));
    // Files that this package doesn't list are ignored. A missing file has an empty digest and so
    // differs from a real one. Only the service's digest is put in lower case: its 'AB12' matches
    // a local 'ab12'.
    return contents.filter(({ name, md5 }) => local.has(name) && local.get(name) !== md5.toLowerCase());
  }

  /** Fetches what differs. Gives the files that wait to be installed. */
  async download(onProgress: (percent: number) => void = () => {}): Promise<ModelInstallation['files']> {
    const files = this.needUpdateModels.value;
    // Each attempt gets a folder of its own, named after the time.
    const folder = path.join(this.temp, timeStamp());
    const fetched: ModelInstallation['files'] = [];
    // One file after the other, so a single cancel function is enough. Each file has an equal
    // share of the progress whatever its size: halfway through the third of four, (2 + 0.5) / 4
    // gives 62.
    for (const [index, { url, md5, name }] of files.entries()) {
      const tempPath = path.join(folder, name);
      await this.fetch({ url, md5, path: tempPath }, fraction =>
        onProgress(Math.trunc(((index + fraction) / files.length) * 100)),
      );
      fetched.push({ name, md5, tempPath });
    }
    return fetched;
  }

  private async fetch(file: { url: string; md5: string; path: string }, onProgress: (fraction: number) => void) {
    const { isOnline } = useNetwork();
    const isOffline = () => !isOnline.value;
    if (isOffline()) throw new ModelFailure('v2_1.connected_internet_download');
    // Losing the connection cancels the running download, which then ends in the catch below.
    const stop = watch(isOnline, online => online || this.cancelDownload());
    try {
      await fileHelper.downloadVerified(file, { onProgress, onCancel: cancel => (this.downloadCancelable = cancel) });
    } catch (error) {
      // Asked before the cancel, because a lost connection also ends as one and should be reported
      // as missing internet.
      if (isOffline()) throw new ModelFailure('v2_1.connected_internet_download', error);
      if ((error as Error).message === CANCELLED) throw error;
      throw new ModelFailure('v2_2.download_failed', error);
    } finally {
      stop();
      // The transfer is over, so a late cancelDownload must find nothing to act on.
      this.downloadCancelable = () => {};
    }
  }

  cancelDownload(): void {
    this.downloadCancelable();
  }

  async install(files: ModelInstallation['files']): Promise<void> {
    try {
      await rpcClient.invoke(INSTALL_MODEL_FILES, { package: this.name, files } satisfies ModelInstallation);
      // Written only after the files have been installed, so a failure leaves the old version in
      // the index. The index is read again to keep its other fields.
      const index = { ...(await this.readIndex()), version: this.cloudData.value?.version };
      await fs.writeJSON(this.index, index);
    } catch (error) {
      throw new ModelFailure('v2_1.installation_failed_please', error);
    } finally {
      // Happens after a failure too, so another attempt fetches the files anew. Reading the local
      // data afterwards brings isComplete up to date.
      await this.clearTemp();
      await this.readLocalData();
    }
  }

  clearTemp(): Promise<void> {
    // Never rejects, so within install it can't hide the error that is on its way to the caller.
    return fileHelper.remove(this.temp).catch((error: unknown) => logger.error('=> temporary models', error));
  }
}
