/**
 * All that pages ask of the host, one line each, written like the function that answers: on a channel of its own, or by
 * its type on the one channel for requests. Messages of views to the host have channels of their own name, which
 * `view-messages` lists.
 */

import type {
  LOG_CHANNELS,
  IPC_SERVER,
  IPC_SERVER_SYNC,
  PROCESS_MANAGER_CHANNELS,
  SHELL_CHANNELS,
  ViewMessage,
} from './channels';
import type { ContentQuery, ContentUpdate, PackageFile, PackageInstallation } from './content-updates';
import type { DeviceChannel } from './device-channels';
import type { CANCEL_DOWNLOAD, HOST_OPERATION, HOST_OPERATION_SYNC, HostOperations } from './file-requests';
import type { LogFilter, LogLevel } from './log-filter';
import type { MachineOrders, OrderName, OrderTarget } from './machine-orders';
import type {
  Connection,
  DiscoveryRequest,
  MachineInfo,
  OpenRequest,
  PortCall,
  SearchRequest,
  SerialPortInfo,
  SocketLine,
  UsedDevice,
} from './machine-requests';
import type { INSTALL_MODEL_FILES, ModelInstallation } from './model-packages';
import type {
  CANCEL_SERVICE_REQUEST,
  CANCEL_UPLOAD,
  SERVICE_REQUEST,
  SERVICE_SETTINGS,
  ServiceAnswer,
  ServiceRequest,
  ServiceSettings,
  UPLOAD_OBJECT,
  UploadAnswer,
  UploadRequest,
} from './services';
import type { Bounds } from './shell-page';
import type { ProcessSorting } from './shell-processes';
import type { CHANGE_TASK_LIST, READ_TASK_LIST, TaskListChange, TaskRecord } from './tasks';

interface Typed {
  type: string;
  payload?: unknown;
}
/** A function of the computation module: `bridge/native-module` knows what each takes and answers. */
export interface ComputationRequest {
  id: string;
  method: string;
  payload?: { action?: string; killTime?: number; [key: string]: unknown };
}
export interface DialogFilter {
  name: string;
  extensions: string[];
}
export interface FileDialogOptions {
  /** What the file is to hold. The system's dialog replaces the chosen file at once. */
  contentFile?: string;
  /** The same where there is no room for such a file. */
  content?: string | ArrayBuffer | ArrayBufferView;
  encoding?: string;
  title?: string;
  defaultPath?: string;
  filters?: DialogFilter[];
  properties?: string[];
}
export interface FileDialogAnswer {
  canceled: boolean;
  filePath?: string;
  filePaths?: string[];
}

export interface HostChannels {
  /** `HostRequests` and `HostSyncRequests`. */
  [IPC_SERVER](request: Typed): unknown;
  [IPC_SERVER_SYNC](request: Typed): unknown;

  // Messages of pages, passed on: the answer is the receiver's
  SentToCommonView(eventName: string, data?: unknown, timeout?: number): unknown;
  SentToHomeView(eventName: string, data?: unknown, timeout?: number): unknown;
  SentToProjectView(eventName: string, data?: unknown, timeout?: number): unknown;
  SentToEmbedPage(eventName: string, data?: unknown, timeout?: number): unknown;
  SentToMessageView(eventName: string, data?: unknown, timeout?: number): unknown;
  SentToAllProjectView(eventName: string, data?: unknown): boolean;
  MessageToAllView(message: ViewMessage): void;

  // The application
  getOpenAppArgs(): { schemeUrl: string; filePath: string };
  GET_OPEN_FILE(): string;
  GET_OPEN_URL(): string;
  APP_VERSION(): string;
  ALGORITHM_VERSION(): string;
  APP_PATH(name: string): string;
  GET_DESKTOP_PATH(): string;
  OVERRIDE_CONSOLE(): void;
  EXPORT_KVX_JSON(options: { type: number; input: string }): boolean;
  KVX_PC_LOCAL_PATH_EXIST(): boolean;
  REMOVE_KVX_JSON(): boolean;
  CLOSE_WINDOW(): void;
  RESTART(): void;
  OPEN_LINK(address: string): void;
  [SHELL_CHANNELS.AGREEMENT_CONFIRMED](isConfirmed: boolean): void;
  [SHELL_CHANNELS.AGREEMENT_ACCEPTED](isConfirmed: boolean): void;
  [SHELL_CHANNELS.AGREEMENT_CANCELLED](): void;
  [SHELL_CHANNELS.MAIN_WINDOW_LOADED](): void;
  [SHELL_CHANNELS.LAUNCH_FINISHED](): void;
  [SHELL_CHANNELS.CLOSE_LAUNCH](): void;
  /** An `UpdateRequest` as JSON. */
  'check-for-update'(request: string): void;
  'cancel-download'(): void;
  'quit-and-install'(): void;

  // Files and their dialogs
  [HOST_OPERATION](name: keyof HostOperations, ...args: unknown[]): unknown;
  [HOST_OPERATION_SYNC](name: keyof HostOperations, ...args: unknown[]): unknown;
  [CANCEL_DOWNLOAD](ticket: string): void;
  OPEN_FILE_DIALOG(options?: FileDialogOptions): FileDialogAnswer;
  OPEN_SAVE_DIALOG(options?: FileDialogOptions): FileDialogAnswer;

  // Computations
  KVQ_RPC(request: ComputationRequest): unknown;
  KVQ_RPC_KILL(keys?: string[]): void;
  KVX_RPC_MOCKUP(request: { id: string; payload: Record<string, unknown> }): unknown;
  SMART_FILL(request: ComputationRequest): unknown;
  REPLACE_KVQ(file: string): boolean;
  RECOVER_KVQ(): boolean;

  // Log and processes
  [LOG_CHANNELS.WRITE](scope: string, level: LogLevel, args: unknown[]): void;
  [LOG_CHANNELS.SIZE](): void;
  [LOG_CHANNELS.ADDRESS](): void;
  [LOG_CHANNELS.SWITCH_LEVEL](level: string): void;
  [LOG_CHANNELS.CLEAR](): void;
  [LOG_CHANNELS.OPEN_LOG](): void;
  [LOG_CHANNELS.LEVEL](): string;
  [LOG_CHANNELS.GET_PATH](): string;
  [LOG_CHANNELS.GET_LOG_EXP_CONFIG](): LogFilter;
  TOGGLE_PROCESS_MANAGER(): void;
  CLOSE_PROCESS_MANAGER(): void;
  TOGGLE_DEV_TOOL(view: { id: string; name: string }): void;
  [PROCESS_MANAGER_CHANNELS.DEFAULT_SORTING](): ProcessSorting | undefined;
  [PROCESS_MANAGER_CHANNELS.OPEN_DEV_TOOLS](target: string): void;
  [PROCESS_MANAGER_CHANNELS.KILL_PROCESS](pid: number): void;

  // Machines
  /** With `filter` the machines behind the ports, else all ports. */
  [DeviceChannel.PORT_LIST](filter: boolean): MachineInfo[] | SerialPortInfo[];
  [DeviceChannel.PORT_OPEN](path: string): Partial<MachineInfo>;
  /** The machine's answer, in its own words. */
  [DeviceChannel.PORT_API_CALL](call: PortCall): unknown;
  /** Nothing either where a machine was left at work, when nobody has asked for it (`isUnasked`). */
  [DeviceChannel.GET_INFO_BY_PORT](path: string, isUnasked?: boolean): MachineInfo | undefined;
  [DeviceChannel.NET_LIST](request: SearchRequest): string | number | undefined;
  [DeviceChannel.NET_OPEN](request: OpenRequest): Connection | undefined;
  [DeviceChannel.GET_INFO_BY_IP](address: string): MachineInfo | undefined;
  /** The machine's answer, in its own words. */
  [DeviceChannel.SOCKET_EXEC_CMD](command: { type: 'execCmd'; data: SocketLine }): unknown;
  [DeviceChannel.USB_LIST](tabId?: string | number): MachineInfo[];
  [DeviceChannel.ETH_LIST](): MachineInfo[];
  /** What a page has `isGivenUp` to connect stays open for others. */
  [DeviceChannel.CLOSE_CONNECT](id: string, isGivenUp?: boolean): void;
  [DeviceChannel.ENTRUST_MACHINE](connectIdentity: string, orders: MachineOrders): void;
  [DeviceChannel.ORDER_MACHINE](target: OrderTarget, name: OrderName): boolean;
  [DeviceChannel.GET_USED_DEVICES](): Record<string, UsedDevice>;
  [DeviceChannel.GET_CONNECT_INFO](): Connection[];
  /** What the page sends through this port, or through any. */
  [DeviceChannel.CANCEL_UPLOAD_FILE](path?: string): boolean;

  // Their packages
  [DeviceChannel.CHECK_EXTENSION_CONFIG](query: ContentQuery): boolean;
  [DeviceChannel.CHECK_EXT_SHOULD_UPDATE](query: ContentQuery & { extId: string }): ContentUpdate;
  /** Ids of those that are listed, but not there. */
  [DeviceChannel.GET_EXT_SHOULD_DOWNLOAD](): string[];
  [DeviceChannel.GET_BUILTIN_EXT_VERSION](extId: string): string;
  /** The path of the package, which waits there to be installed. */
  [DeviceChannel.DOWNLOAD_EXT](file: PackageFile): string;
  [DeviceChannel.UPDATE_EXT](request: PackageInstallation): void;
}

/** Asked with `rpcClient.invoke(type, payload)`. */
export interface HostRequests {
  /** Opens a view unless there is one of this name. It floats over the others where `isBV` is false. */
  createExternalView(options: { name: string; url: string; isBV?: boolean; [option: string]: unknown }): void;
  /** Where the file lies that the page keeps under this name. */
  PATH_OF_FILE(name: string): string | undefined;

  // Machines
  /** Ends when the search does; each machine is told as soon as it is found. */
  discover(request: DiscoveryRequest): unknown[] | undefined;
  [DeviceChannel.STOP_DISCOVERY](): void;
  [INSTALL_MODEL_FILES](request: ModelInstallation): void;

  // The list of jobs
  [READ_TASK_LIST](): TaskRecord[];
  [CHANGE_TASK_LIST](change: TaskListChange): TaskRecord[];

  // Online services
  [SERVICE_REQUEST](request: ServiceRequest): ServiceAnswer;
  [CANCEL_SERVICE_REQUEST](id: string): void;
  [UPLOAD_OBJECT](request: UploadRequest): UploadAnswer;
  [CANCEL_UPLOAD](id: string): void;
}

/** Asked with `rpcClient.sendSync(type, payload)`, while the page stands still. */
export interface HostSyncRequests {
  redirectWebViewUrl(view: { name: string; url: string }): void;
  toggleExternalViewVisible(view: { name: string }): void;
  getMainWinBounds(): Bounds;
  setSentryTags(tags: Record<string, string | undefined>): void;
  setSentryUser(user: { id?: string; email?: string; username?: string }): void;
  /** The page has them from the start. */
  [SERVICE_SETTINGS](): ServiceSettings;
}

export type HostChannel = keyof HostChannels;
export type ChannelArguments<Name extends HostChannel> = Parameters<HostChannels[Name]>;
export type ChannelAnswer<Name extends HostChannel> = Awaited<ReturnType<HostChannels[Name]>>;
