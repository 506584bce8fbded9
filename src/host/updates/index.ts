import { DeviceChannel } from '@/protocol/device-channels';
import packageJson from '../../../package.json';
import type { RequestServer } from '../request-server';
import { ExtUpdater } from './ext-updater';
import { LangUpdater } from './lang-updater';

/** Brings device extensions or language packs up to date before the first page opens. */
export type ResourceUpdate = () => Promise<unknown>;

const extensions = new ExtUpdater(packageJson.version);
const languages = new LangUpdater();

/** Run side by side at the start. A failing one doesn't stop the others, nor the start. */
export const resourceUpdates: ResourceUpdate[] = [() => extensions.tryUpdate(), () => languages.tryUpdate()];

type Options<Name extends keyof ExtUpdater> = ExtUpdater[Name] extends (options: infer Given) => unknown
  ? Given
  : never;

export const registerUpdates = ({ ipc }: { ipc: RequestServer }): void => {
  ipc.injectIPCHandler({
    CheckUpdate: () => undefined,
    [DeviceChannel.CHECK_EXTENSION_CONFIG]: (_, options: Options<'checkConfigUpdate'>) =>
      extensions.checkConfigUpdate(options),
    [DeviceChannel.CHECK_EXT_SHOULD_UPDATE]: (_, options: Options<'checkExtShouldUpdate'>) =>
      extensions.checkExtShouldUpdate(options),
    [DeviceChannel.GET_BUILTIN_EXT_VERSION]: (_, extId: unknown) => extensions.getBuildInVersionById(extId),
    [DeviceChannel.DOWNLOAD_EXT]: (_, options: Options<'downloadExt'>) => extensions.downloadExt(options),
    [DeviceChannel.UPDATE_EXT]: (_, options: Options<'doUpdatedDlExtPkg'>) => extensions.doUpdatedDlExtPkg(options),
  });
  ipc.injectSyncIPCHandler({ [DeviceChannel.GET_EXT_SHOULD_DOWNLOAD]: () => extensions.extShouldDownload });
};
