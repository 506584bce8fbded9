import { markRaw, shallowRef } from 'vue';
import { delay } from '@/platform/async';
import { appDataPath, deviceService, fs, makeFilePath } from '@/platform/bridge';
import { logger } from '@/platform/logger';
import { useMessageStore } from '@/platform/message-store';
import { postMessageToMain } from '@/platform/view-messages';
import { PlatForm } from '@/protocol/processing';
import { COMMON_VIEW_EVENT } from '@/protocol/view-events';
import { getUpdateParams } from '@/platform/check-update';
import { getDomain } from '@/platform/services/environment';
import { useExtOperation } from '@/project/history/editor-operation';
import type { Contexts, ExtensionClass } from './contexts';
import type { DeviceExtension, DeviceInfo } from '@/project/device-extension';
import type { DeviceModel } from '@/protocol/device-models';
import { localization } from '@/texts';
import { setupDeviceExtEvent } from './extension-events';

/** The package of this model isn't installed. */
export const NOT_INSTALLED = -3;

export interface ExtFile {
  extId: string;
  /** Address of the entry module. */
  path: string;
  cover: string;
}

interface Update {
  latestVersion?: string;
  latestExtUrl?: string;
  latestExtMd5?: string;
  latestExtName?: string;
}

const FOLDER = 'exts';
const folder = (name: string) => `${appDataPath}/${FOLDER}/${name}`;

const TRIES = 3;
const AGAIN_AFTER = 300;
/** How often each entry module has failed to come. */
const failures = new Map<string, number>();

/**
 * Its answer may break off, or the package is just being replaced. The browser never asks again for a module that has
 * failed once: until the page is loaded anew, it can only come under another address.
 */
async function importEntry(path: string): Promise<{ Ext: ExtensionClass }> {
  for (let attempt = 1; ; attempt++) {
    const failed = failures.get(path) ?? 0;
    try {
      return (await import(/* @vite-ignore */ failed ? `${path}?again=${failed}` : path)) as { Ext: ExtensionClass };
    } catch (error) {
      failures.set(path, failed + 1);
      if (attempt === TRIES) throw error;
      logger.warn('=> load ext again', path, error);
      await delay(AGAIN_AFTER);
    }
  }
}

/** The packages of machine models: those installed, and the one object that each has in this view. */
export class ExtManager {
  private static readonly models = shallowRef<DeviceModel[]>([]);
  private static readonly files = shallowRef<ExtFile[]>([]);
  /** Stays for the life of the view. */
  static readonly exts = new Set<DeviceExtension>();

  static get extList(): DeviceModel[] {
    return this.models.value;
  }

  static async init(): Promise<void> {
    try {
      await this.getExtFiles();
    } catch (error) {
      logger.error('=> ext list', error);
    }
  }

  static getNameById(extId?: string): string | undefined {
    return this.extList.find(model => model.extId === extId)?.name;
  }

  static isInstalled(extId: string): boolean {
    return this.files.value.some(file => file.extId === extId);
  }

  static getInstanceIds(): string[] {
    return [...this.exts].map(({ instanceId }) => instanceId);
  }

  static ext(instanceId: string): DeviceExtension | undefined {
    return [...this.exts].find(ext => ext.instanceId === instanceId);
  }

  static async getExtFiles(): Promise<ExtFile[]> {
    const { list = [] } = (await fs.readJSON(folder('ext.json'))) as { list?: DeviceModel[] };
    this.models.value = list;
    const installed = new Set(fs.readdirSync(folder('')));
    this.files.value = [...new Set(list.map(({ extId }) => extId))]
      .filter(extId => installed.has(extId))
      .map(extId => ({
        extId,
        path: makeFilePath(folder(`${extId}/index.js`)),
        cover: makeFilePath(folder(`${extId}/assets/cover.png`)),
      }));
    return this.files.value;
  }

  static getExtCoverById(extId: string): string | undefined {
    return this.files.value.find(file => file.extId === extId)?.cover;
  }

  static async getExtFileById(extId: string): Promise<(() => Promise<{ Ext: ExtensionClass }>) | undefined> {
    const file = (await this.getExtFiles()).find(one => one.extId === extId);
    return file && (() => importEntry(file.path));
  }

  static async load(extId: string, deviceInfo: Partial<DeviceInfo>, contexts: Contexts): Promise<DeviceExtension> {
    logger.info('=> load ext', extId);
    const open = await this.getExtFileById(extId);
    if (!open) throw Object.assign(new Error(`can't found '${extId}'.`), { code: NOT_INSTALLED });
    try {
      const { Ext } = await open();
      // What screens follow is in its reactive data.
      const ext = markRaw(new Ext(contexts, PlatForm.PC));
      if (ext.lang) localization.updateExtLocalFile(ext.lang);
      ext.deviceInfo = deviceInfo as DeviceInfo;
      this.exts.add(ext);
      ext.on('HISTORY_ADD', recordHistory);
      setupDeviceExtEvent(ext);
      logger.info('=> ext loaded', extId, ext.version);
      return ext;
    } catch (error) {
      logger.error('=> load ext', extId, error);
      offerToClearCache();
      throw new Error(`load ext '${extId}' error. ${String(error)}`, { cause: error });
    }
  }

  /** Puts a package that the user has dropped where the next start installs it. Gives the extension's id. */
  static async addExtFile({ path, name }: { path: string; name: string }): Promise<string> {
    // The id becomes a folder's name.
    const extId = /^([A-Za-z0-9][\w. -]*?)-V[^\\/]+\.ext$/.exec(name)?.[1];
    if (!extId) throw new Error('扩展名称不合法');
    await fs.ensureDir(folder('temp'));
    await fs.copyFile(path, folder(`temp/${name}`));
    return extId;
  }

  static async checkShouldUpdate(instanceId: string) {
    const ext = this.ext(instanceId);
    if (!ext || !getDomain().domain.commonApi) return undefined;
    const answer = await deviceService.checkExtShouldUpdate({ ...getUpdateParams(ext.version), extId: ext.id });
    const { contents = [], version = '' } = answer?.data ?? {};
    const [{ url, md5, name } = {} as Record<string, undefined>] = contents;
    Object.assign(ext.data, {
      latestVersion: version,
      latestExtUrl: url,
      latestExtMd5: md5,
      latestExtName: name,
    } satisfies Update);
    ext.updateReactiveData('updatePlugin.shouldUpdate', answer?.shouldUpdate === true);
    return answer;
  }

  static async downloadExt({ instanceId }: { instanceId: string }): Promise<void> {
    const ext = this.ext(instanceId);
    const { latestExtUrl: url, latestExtMd5: md5, latestExtName: name } = (ext?.data ?? {}) as Update;
    if (!ext || !url || !md5 || !name) throw new Error('Missing required download parameters');
    await deviceService.downloadExt({ url, md5, name });
    ext.updateReactiveData('updatePlugin.hasUpdate', true);
  }

  static outputExt(): void {
    logger.info('=> live exts', this.getInstanceIds());
  }
}

function recordHistory({ logID, canvasId }: { logID?: string; canvasId: string }): void {
  if (logID) useExtOperation().recordHistoryWithParentID({ canvasId, bindingOpStackId: logID });
  else useExtOperation().recordHistory({ canvasId });
}

function offerToClearCache(): void {
  const key = 'load_ext_error';
  const { pushMessage, destroyMessage } = useMessageStore();
  const onClick = () => {
    destroyMessage({ key, immediateClose: true });
    void postMessageToMain(COMMON_VIEW_EVENT.ClearExtCache);
  };
  pushMessage({
    key,
    type: 'info',
    options: { duration: 0 },
    render: { textI18nKey: 'v2_7.plugin_failed_load', link: { labelI18nKey: 'v2_7.clear_now', onClick } },
  });
}
