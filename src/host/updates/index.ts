/*
 * Connects the updaters to the application: `resourceUpdates` holds the work for the start, and
 * `registerUpdates` answers the requests of pages. Both use the same `extUpdater`, so the handlers
 * work with the list that the update at the start has read.
 */
import { DeviceChannel } from '@/protocol/device-channels';
import { INSTALL_MODEL_FILES } from '@/protocol/model-packages';
import packageJson from '../../../package.json';
import type { AppManager } from '../app-manager';
import { UpdateController } from './application/update-controller';
import { ExtUpdater } from './ext-updater';
import { LangUpdater } from './lang-updater';
import { installModelFiles, recoverModelFiles } from './model-files';

/** Brings device extensions or language packs up to date before the first page opens. */
export type ResourceUpdate = () => Promise<unknown>;

/**
 * There should be one for these folders: its queue of installations and its map of running
 * downloads live in the instance, and a second one would install beside it without waiting.
 */
const extUpdater = new ExtUpdater(packageJson.version);
const langUpdater = new LangUpdater();

/** Run side by side at the start. A failing one doesn't stop the others, nor the start. */
export const resourceUpdates: ResourceUpdate[] = [
  () => extUpdater.tryUpdate(),
  () => langUpdater.tryUpdate(),
  () => recoverModelFiles(),
];

export const registerUpdates = (app: AppManager): void => {
  const { ipc } = app;
  const controller = new UpdateController(app);
  ipc.injectIPCHandler({
    CheckUpdate: () => controller.checkUpdate(),
    [DeviceChannel.CHECK_EXTENSION_CONFIG]: (_, query) => extUpdater.checkConfigUpdate(query),
    [DeviceChannel.CHECK_EXT_SHOULD_UPDATE]: (_, query) => extUpdater.checkExtShouldUpdate(query),
    [DeviceChannel.GET_BUILTIN_EXT_VERSION]: (_, extId) => extUpdater.getBuildInVersionById(extId),
    [DeviceChannel.DOWNLOAD_EXT]: (_, file) => extUpdater.downloadExt(file),
    [DeviceChannel.UPDATE_EXT]: (_, request) => extUpdater.doUpdatedDlExtPkg(request),
  });
  ipc.registerHandlers({ [INSTALL_MODEL_FILES]: (_, request) => installModelFiles(request) });
  // Looks at the disk on each call, so a package installed meanwhile is no longer named. Until a
  // list has been read, the answer is empty.
  ipc.injectSyncIPCHandler({ [DeviceChannel.GET_EXT_SHOULD_DOWNLOAD]: () => extUpdater.extShouldDownload });
};
