import { PROCESS_MANAGER_CHANNELS, SHELL_CHANNELS } from '@/protocol/channels';
import type { ProcessRow } from '@/protocol/shell-processes';
import { SILENT_DRIVES } from '@/protocol/silent-drives';
import { apiParser } from './devices/http-api';
import { deviceService } from './devices/device-service';
import { uploadGcode } from './devices/upload-gcode';
import { fileHelper } from './files/file-helper';
import { fileSystem } from './files/file-system';
import { imageOptimize, svgOptimize } from './files/optimize';
import { host } from './host-operations';
import { installationId } from './installation-id';
import { logger } from './logger';
import { openFile, postMessageToAllView, postMessageToMain } from './messages';
import { isWindows, path } from './paths';
import { driver, exportLogByFilter, getOsInfo } from './system';
import { environment, invoke, localFileUrl, off, on, post, sendSync, type HostListener } from './transport';
import type { HxApi } from './types';

const { appDataPath, buildResources, version, isDev, platform, arch, algorithmVersion, kvxPcLocalPathExist } =
  environment;

const processListeners = new Map<(rows: ProcessRow[]) => void, HostListener>();

const removeProcessDataListener = (handler: (rows: ProcessRow[]) => void) => {
  const listener = processListeners.get(handler);
  if (listener) off(PROCESS_MANAGER_CHANNELS.DATA, listener);
  processListeners.delete(handler);
};

export const api: HxApi = {
  getOpenAppArgs: () => sendSync('getOpenAppArgs'),
  openFile,
  fileHelper,
  getFontPaths: () => host.fontPaths(),
  getOsPlatform: () => platform,
  getOsInfo,
  getMacAddress: installationId,
  getDiskInfo: place => host.diskInfo(place),
  driver,
  isMac: platform === 'darwin',
  isArm: arch.includes('arm'),
  isWindows,
  version,
  algorithmVersion,
  imageOptimize,
  svgOptimize,
  logger,
  path,
  uploadGcode,
  mainWindowLoaded: () => post(SHELL_CHANNELS.MAIN_WINDOW_LOADED),
  closeWindow: () => post('CLOSE_WINDOW'),
  restartApp: () => post('RESTART'),
  startByUrlScheme: {
    setUrlSchemeHandle: handler => on(SHELL_CHANNELS.RENDERER_SCHEME, (_, url: string) => handler(url)),
  },
  appDataPath,
  buildResources,
  apiParser,
  fs: fileSystem,
  postMessageToMain,
  postMessageToAllView,
  deviceService,
  isDev,
  overrideConsole: () => void sendSync('OVERRIDE_CONSOLE'),
  exportKvxJSON: config => sendSync('EXPORT_KVX_JSON', config),
  fullscreen: {
    onEnter: handler => on(SHELL_CHANNELS.ENTER_FULL_SCREEN, () => handler()),
    onLeave: handler => on(SHELL_CHANNELS.LEAVE_FULL_SCREEN, () => handler()),
  },
  autoUpdater: {
    updateAvailable: request => post('check-for-update', request),
    cancelDownload: () => post('cancel-download'),
    quitAndInstall: () => post('quit-and-install'),
  },
  processManager: {
    defaultSorting: () => invoke(PROCESS_MANAGER_CHANNELS.DEFAULT_SORTING),
    onProcessData: handler => {
      removeProcessDataListener(handler);
      const listener: HostListener = (_, data) => handler(data);
      processListeners.set(handler, listener);
      on(PROCESS_MANAGER_CHANNELS.DATA, listener);
    },
    removeProcessDataListener,
    openDevTools: target => post(PROCESS_MANAGER_CHANNELS.OPEN_DEV_TOOLS, target),
    killProcess: pid => post(PROCESS_MANAGER_CHANNELS.KILL_PROCESS, pid),
  },
  kvxPcLocalPathExist,
  removeKvxJson: () => sendSync('REMOVE_KVX_JSON'),
  replaceKVQ: file => invoke('REPLACE_KVQ', file),
  recoverKVQ: () => invoke('RECOVER_KVQ'),
  exportLogByFilter,
  localFileUrl,
  onSilentDrives: handler => on(SILENT_DRIVES, (_, drives: string[]) => handler(drives)),
};
