/**
 * What the bridge asks of the host, by channel: one line each, written like the function that answers. Messages of views
 * to the host have channels of their own name, which `view-messages` lists.
 */

import type { DeviceChannel } from './device-channels';
import type { CANCEL_DOWNLOAD, HOST_OPERATION, HOST_OPERATION_SYNC, HostOperations } from './file-requests';
import type { LogFilter } from './log-filter';
import type { MachineOrders, OrderName, OrderTarget } from './machine-orders';
import type { IPC_SERVER, IPC_SERVER_SYNC, LOG_CHANNELS, PROCESS_MANAGER_CHANNELS, SHELL_CHANNELS } from './channels';

/** What machines and computations bring has forms of its own, which stand beside those who use it. */
type Free = any;

interface Typed {
  type: string;
  payload?: unknown;
}
interface Computation {
  id: string;
  method: string;
  payload?: Free;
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
  // Requests and messages of pages, passed on
  [IPC_SERVER](request: Typed): Free;
  [IPC_SERVER_SYNC](request: Typed): Free;
  MessageToAllView(message: { eventName: string; data?: unknown }): void;

  // The application
  getOpenAppArgs(): { schemeUrl: string; filePath: string };
  APP_PATH(name: string): string;
  GET_DESKTOP_PATH(): string;
  OVERRIDE_CONSOLE(): void;
  EXPORT_KVX_JSON(options: { type: string | number; input: string }): boolean;
  REMOVE_KVX_JSON(): boolean;
  CLOSE_WINDOW(): void;
  RESTART(): void;
  OPEN_LINK(address: string): void;
  [SHELL_CHANNELS.MAIN_WINDOW_LOADED](): void;
  'check-for-update'(options?: Free): void;
  'cancel-download'(): void;
  'quit-and-install'(): void;

  // Files and their dialogs
  [HOST_OPERATION](name: keyof HostOperations, ...args: unknown[]): Free;
  [HOST_OPERATION_SYNC](name: keyof HostOperations, ...args: unknown[]): Free;
  [CANCEL_DOWNLOAD](ticket: string): void;
  OPEN_FILE_DIALOG(options?: FileDialogOptions): FileDialogAnswer;
  OPEN_SAVE_DIALOG(options?: FileDialogOptions): FileDialogAnswer;

  // Computations
  KVQ_RPC(request: Computation): Free;
  KVQ_RPC_KILL(keys?: string[]): void;
  KVX_RPC_MOCKUP(request: { id: string; payload: Record<string, unknown> }): Free;
  SMART_FILL(request: Computation): Free;
  REPLACE_KVQ(file: string): boolean;
  RECOVER_KVQ(): boolean;

  // Log and processes
  [LOG_CHANNELS.WRITE](scope: string, level: string, args: unknown[]): void;
  [LOG_CHANNELS.SIZE](): void;
  [LOG_CHANNELS.ADDRESS](): void;
  [LOG_CHANNELS.SWITCH_LEVEL](level: string): void;
  [LOG_CHANNELS.CLEAR](): void;
  [LOG_CHANNELS.OPEN_LOG](): void;
  [LOG_CHANNELS.LEVEL](): string;
  [LOG_CHANNELS.GET_PATH](): string;
  [LOG_CHANNELS.GET_LOG_EXP_CONFIG](): LogFilter;
  TOGGLE_PROCESS_MANAGER(): void;
  TOGGLE_DEV_TOOL(view: { id: string; name: string }): void;
  [PROCESS_MANAGER_CHANNELS.DEFAULT_SORTING](): Free;
  [PROCESS_MANAGER_CHANNELS.OPEN_DEV_TOOLS](target: Free): void;
  [PROCESS_MANAGER_CHANNELS.KILL_PROCESS](pid: Free): void;

  // Machines
  [DeviceChannel.PORT_LIST](filter: boolean): Free;
  [DeviceChannel.PORT_OPEN](path: string): Free;
  [DeviceChannel.PORT_API_CALL](call: { connectIdentity: string; apiName: string; params?: unknown }): Free;
  [DeviceChannel.GET_INFO_BY_PORT](path: string): Free;
  [DeviceChannel.NET_LIST](request: Free): Free;
  [DeviceChannel.NET_OPEN](request: Free): Free;
  [DeviceChannel.GET_INFO_BY_IP](address: string): Free;
  [DeviceChannel.SOCKET_EXEC_CMD](command: Free): Free;
  [DeviceChannel.USB_LIST](tabId?: Free): Free;
  [DeviceChannel.ETH_LIST](): Free;
  [DeviceChannel.CLOSE_CONNECT](id: string): Free;
  [DeviceChannel.ENTRUST_MACHINE](connectIdentity: string, orders: MachineOrders): void;
  [DeviceChannel.ORDER_MACHINE](target: OrderTarget, name: OrderName): boolean;
  [DeviceChannel.GET_USED_DEVICES](): Free;
  [DeviceChannel.GET_CONNECT_INFO](): Free;
  [DeviceChannel.CANCEL_UPLOAD_FILE](): Free;
  [DeviceChannel.CHECK_EXTENSION_CONFIG](options?: Free): Free;
  [DeviceChannel.CHECK_EXT_SHOULD_UPDATE](options?: Free): Free;
  [DeviceChannel.GET_EXT_SHOULD_DOWNLOAD](): Free;
  [DeviceChannel.GET_BUILTIN_EXT_VERSION](id: Free): Free;
  [DeviceChannel.DOWNLOAD_EXT](options?: Free): Free;
  [DeviceChannel.UPDATE_EXT](options?: Free): Free;
}

export type HostChannel = keyof HostChannels;
export type ChannelArguments<Name extends HostChannel> = Parameters<HostChannels[Name]>;
export type ChannelAnswer<Name extends HostChannel> = Awaited<ReturnType<HostChannels[Name]>>;
