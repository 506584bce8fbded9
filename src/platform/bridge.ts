import type { HxApi, NativeModule, RpcClient } from '@/bridge/types';
import { pageGlobals } from './get-bridge';

/**
 * The page's only touch of the bridge's globals. In a plain browser page there is no bridge and
 * everything here is undefined: ask `isInBrowser` where a page can live without it.
 */
const { HxApi: api, kvq: nativeModule, $rpcClient } = pageGlobals;

export const isInBrowser = api === undefined;

const bound = (api ?? {}) as HxApi;

export const {
  openFile,
  fileHelper,
  driver,
  isMac,
  isArm,
  isWindows,
  version,
  algorithmVersion,
  path,
  uploadGcode,
  mainWindowLoaded,
  restartApp,
  startByUrlScheme,
  appDataPath,
  processManager,
  fs,
  apiParser,
  deviceService,
  autoUpdater,
  fullscreen,
} = bound;

export const getOpenAppArgs: () => Partial<ReturnType<HxApi['getOpenAppArgs']>> | undefined =
  bound.getOpenAppArgs ?? (() => undefined);
export const onSilentDrives: HxApi['onSilentDrives'] = handler => api?.onSilentDrives(handler);
export const isKvxPcLocalPathExist = bound.kvxPcLocalPathExist;
export const kvq = nativeModule as NativeModule;
export const sliceImage = nativeModule?.sliceImage as NativeModule['sliceImage'];
export const rpcClient = $rpcClient as RpcClient;

/** The address under which this page can load a local file. */
export function makeFilePath(file: string): string {
  return api ? api.localFileUrl(file) : `file://${file}`;
}
