import { DeviceChannel } from '@/protocol/device-channels';
import packageJson from '../../../package.json';
import type { RequestServer } from '../request-server';
import { ExtensionPackages } from './extension-packages';

/** Brings device extensions or language packs up to date before the first page opens. */
export type ResourceUpdate = () => Promise<unknown>;

const extensions = new ExtensionPackages(packageJson.version);

/** Run side by side at the start. A failing one doesn't stop the others, nor the start. */
export const resourceUpdates: ResourceUpdate[] = [() => extensions.tryUpdate()];

/** There is no update service yet, so a check finds nothing newer. */
export const registerUpdates = ({ ipc }: { ipc: RequestServer }): void => {
  ipc.injectIPCHandler({
    CheckUpdate: () => undefined,
    [DeviceChannel.CHECK_EXTENSION_CONFIG]: () => false,
    [DeviceChannel.CHECK_EXT_SHOULD_UPDATE]: () => ({ shouldUpdate: false, data: {} }),
    [DeviceChannel.GET_BUILTIN_EXT_VERSION]: (_, extId: unknown) => extensions.builtInVersion(extId),
    [DeviceChannel.UPDATE_EXT]: (_, request: { filePath?: string; extId?: unknown }) => extensions.install(request),
  });
  ipc.injectSyncIPCHandler({ [DeviceChannel.GET_EXT_SHOULD_DOWNLOAD]: () => extensions.missing });
};
