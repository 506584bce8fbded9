/** What every view of ours finds in its window: the bridge to the host, its files and its machines. */

import type { HostRequests, HostSyncRequests } from '@/protocol/host-channels';
import type { LogLevel } from '@/protocol/log-filter';
import type { ProcessRow, ProcessSorting } from '@/protocol/shell-processes';
import type { DeviceService, RequestSettings, UploadGcodeOptions } from './device-types';
import type { FileHelper, JsonValue, PageFileSystem } from './file-types';

export type * from './device-types';
export type * from './file-types';

/** A listener gets the event first, then what the host sent. */
export type HostListener = (event: HostEvent, ...args: any[]) => void;

export interface HostEvent {
  channel: string;
  ports: readonly MessagePort[];
}

export interface RpcClient {
  invoke<Type extends keyof HostRequests>(
    type: Type,
    ...payload: Parameters<HostRequests[Type]>
  ): Promise<ReturnType<HostRequests[Type]>>;
  /** Blocks the page until the host has answered: never in a loop. */
  sendSync<Type extends keyof HostSyncRequests>(
    type: Type,
    ...payload: Parameters<HostSyncRequests[Type]>
  ): ReturnType<HostSyncRequests[Type]>;
  on(channel: string, listener: HostListener): void;
  off(channel: string, listener: HostListener): void;
}

export interface PathEntry {
  attributeName: string;
  value: string;
  /** False when absent: the value is then relative to the data folder. */
  isAbsolutePath?: boolean;
}

export interface GCodeRequest {
  /** Job folder with its `manifest.json`, relative to the data folder. */
  inputDir: string;
  /** Relative to the data folder. */
  outputFile: string;
  manifestName?: string;
  /** `genGCodeSync` when absent; `genCurveGcodeSync` and `genCylCurveGcodeSync` for curved jobs. */
  funcName?: string;
  toolType?: number;
  preview_path?: string;
  killTime?: number;
  [key: string]: unknown;
}

export interface GCodeAnswer {
  /** 0 for success. */
  code: number;
  msg?: string;
  gcode?: string;
  fileSize?: number;
  [key: string]: unknown;
}

export interface SmartFillRequest {
  uniqueId: string;
  funcName: string;
  shouldDestroy?: boolean;
  payload?: { paths?: PathEntry[] };
}

export interface KerfRequest {
  kerfData: { id: string; kerfDistance: number }[];
  /** Folder of the SVG files `<id>.svg`, relative to the data folder. */
  dstDir: string;
}

export interface MockupRequest {
  modelImg: Blob;
  displacementImg: Blob;
  sceneImg: Blob;
  isDebug?: boolean;
}

export interface MockupImages {
  displacement: Uint8Array<ArrayBuffer>;
  light: Uint8Array<ArrayBuffer>;
  mastValue: unknown;
}

/** Heavy computations; each runs in a child process of the host. */
export interface NativeModule {
  genGCode(payload: GCodeRequest): Promise<GCodeAnswer>;
  /** Stops every computation and refuses `genGCode` until `activeGcodeGenerate`. */
  killGcodeGenerate(): Promise<void>;
  activeGcodeGenerate(): void;
  kvqHandle<Result = any>(
    action: string,
    params?: { paths?: PathEntry[]; [key: string]: unknown },
    killTime?: number,
  ): Promise<Result>;
  smartFill<Result = any>(request: SmartFillRequest): Promise<Result>;
  inkJetMdb<Result = any>(params: { inputDir: string; outputDir: string; [key: string]: unknown }): Promise<Result>;
  kerf(request: KerfRequest): Promise<{ code: number }>;
  sliceImage(sliceNumber: number, inputPath: string, outputPath: string, fileName: string): Promise<void>;
  FxModifGraph<Result = any>(
    files: { srcPath: string; dstPath?: string; [key: string]: unknown },
    data: unknown,
    killTime?: number,
  ): Promise<Result>;
  /** By the function's name, or the file that `genGCode` writes. */
  killSomeWorker(ids?: string[]): Promise<void>;
  /** Answers null when the call failed. */
  execFxAlgorithmAction<Result = any>(
    mode: number,
    data: unknown,
    sourceName: string,
    resultName: string,
  ): Promise<Result | null>;
  execMockupImgProcessing(request: MockupRequest): Promise<MockupImages | undefined>;
}

export interface TiffChannelsInfo {
  extraChannelNames: string[];
  isHasAlphaChannel: boolean;
}

export interface ImageOptimizeOptions {
  /** In pixels; 16 million when absent. */
  maxArea?: number;
  /** In pixels; 16384 when absent. */
  maxSideLength?: number;
  includeTiffChannels?: string[];
  getTiffChannelsInfo?: (path: string) => Promise<TiffChannelsInfo>;
}

export interface ImageOptimizeResult {
  meta: {
    width: number;
    height: number;
    /** The source's size. */
    oWidth: number;
    oHeight: number;
    format: string;
    channels?: number;
    hasAlpha?: boolean;
    density?: number;
    orientation?: number;
    space?: string;
    size?: number;
    [key: string]: unknown;
  };
  image: Uint8Array<ArrayBuffer>;
  exifData: Record<string, any>;
  tiffChannels?: { name: string; data: Uint8Array<ArrayBuffer> }[];
}

export interface FilterConfig {
  source: string;
  flags?: string;
}

export interface BridgeLogger {
  size(): Promise<number>;
  path(): Promise<string>;
  switchLevel(level: string): void;
  /** Writes under the page's web scope; anything but a level name writes nothing. */
  emit(level: LogLevel | (string & {}), ...args: unknown[]): void;
  /** Whether lines of this level are written at all: preparing the others is in vain. */
  takes(level: LogLevel): boolean;
  openLog(): void;
  getLevel(): string;
  getLogPath(): string;
  clear(): void;
}

export interface OsInfo {
  arch: string;
  cpu: string;
  /** In GiB. */
  memory: number;
  maxTextureSize?: number;
  isWebGLSupported: boolean;
}

/** In bytes. */
export interface DiskInfo {
  available: number;
  free: number;
  total: number;
}

export interface UsbDriver {
  check(): Promise<boolean>;
  install(argument: string): Promise<boolean>;
}

export interface SerialDriver extends UsbDriver {
  list(): Promise<{ name: string; errCode: number }[]>;
}

export interface HxApi {
  getOpenAppArgs(): { schemeUrl: string; filePath: string };
  openFile: {
    /** The last file handed over, '' before any. */
    getFile(): string;
    setOpenFileHandle(handler: (path: string) => void): void;
    getOpenUrl(): string;
  };
  fileHelper: FileHelper;
  getFontPaths(): Promise<string[]>;
  getOsPlatform(): string;
  getOsInfo(): Promise<OsInfo>;
  /** The id of this installation, kept in page storage. */
  getMacAddress(): string;
  getDiskInfo(path: string): Promise<DiskInfo>;
  driver: { ch340: SerialDriver; gd32: UsbDriver; rndis: UsbDriver };
  isMac: boolean;
  isArm: boolean;
  isWindows: boolean;
  version: string;
  algorithmVersion: string;
  imageOptimize(path: string, options?: ImageOptimizeOptions): Promise<ImageOptimizeResult>;
  svgOptimize(svg: string): Promise<{ data: string }>;
  logger: BridgeLogger;
  path: {
    basename(path: string, suffix?: string): string;
    extname(path: string): string;
    join(...parts: string[]): string;
    dirname(path: string): string;
  };
  uploadGcode(options: UploadGcodeOptions): Promise<any>;
  mainWindowLoaded(): void;
  closeWindow(): void;
  restartApp(): void;
  startByUrlScheme: { setUrlSchemeHandle(handler: (url: string) => void): void };
  /** Data folder; the relative paths of the bridge begin here. */
  appDataPath: string;
  /** Folder with the driver installers. */
  buildResources: string;
  apiParser(ip: string, entries: RequestSettings[]): Record<string, (arg?: any) => Promise<any>>;
  fs: PageFileSystem;
  /** `target` is "PREFIX:eventName"; a `timeout` of 0 waits without limit. */
  postMessageToMain<Result = any>(target: string, data?: unknown, timeout?: number): Promise<Result>;
  postMessageToAllView(message: { eventName: string; data?: unknown }): Promise<void>;
  deviceService: DeviceService;
  isDev: boolean;
  overrideConsole(): void;
  exportKvxJSON(config: { type: number; input: string }): boolean;
  fullscreen: { onEnter(handler: () => void): void; onLeave(handler: () => void): void };
  autoUpdater: {
    /** Takes an `UpdateRequest` as JSON. */
    updateAvailable(request: string): void;
    cancelDownload(): void;
    quitAndInstall(): void;
  };
  processManager: {
    defaultSorting(): Promise<ProcessSorting | undefined>;
    onProcessData(handler: (rows: ProcessRow[]) => void): void;
    removeProcessDataListener(handler: (rows: ProcessRow[]) => void): void;
    openDevTools(target: string): void;
    killProcess(pid: number): void;
  };
  /** Whether pages under development are shown in place of the built ones, as `kvx.json` wants. */
  kvxPcLocalPathExist: boolean;
  removeKvxJson(): boolean;
  /** Puts another module for computations in the place of the installed one. False when the user refuses. */
  replaceKVQ(path: string): Promise<boolean>;
  /** Brings the installed one back. */
  recoverKVQ(): Promise<boolean>;
  exportLogByFilter(filter: FilterConfig): Promise<void>;
  /** A same-origin address under which this page can load a local file. */
  localFileUrl(path: string): string;
  /** Hears which drives keep this page waiting; an empty list when none does any more. */
  onSilentDrives(handler: (drives: string[]) => void): void;
}

type Bridge = HxApi;
type Kvq = NativeModule;

declare global {
  var HxApi: Bridge;
  var kvq: Kvq;
  var $rpcClient: RpcClient;
  interface Window {
    SAVE_GCODE_TO_FILE(text: string, name?: string): void;
    SAVE_PROCESS_DATA_TO_FILE(data: JsonValue, name?: string): void;
  }
}
