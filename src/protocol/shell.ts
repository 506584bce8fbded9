import type { LogFilter } from './log-filter';
import type { ServiceSettings } from './services';

/** What the host writes into each page of ours for the first script to read. */
export interface ViewConfig {
  viewId: string;
  viewName: string;
  /** Proves to the host which view is asking. */
  secret: string;
  environment: HostEnvironment;
  /** The page storage that all views share, as it was when the page was asked for. */
  storage: Record<string, string>;
  storageVersion: number;
}

export interface HostEnvironment {
  appDataPath: string;
  buildResources: string;
  version: string;
  isDev: boolean;
  /** As Node.js names them: "linux", "win32", "darwin"; "x64", "arm64". */
  platform: string;
  arch: string;
  algorithmVersion: string;
  /** Whether the pages come from a developer's own source. */
  kvxPcLocalPathExist: boolean;
  logFilter: LogFilter;
  /** The most detailed lines that the log takes. */
  logLevel: string;
  /** Where the online services are. */
  services: ServiceSettings;
}

export const CONFIG_ELEMENT = 'loomwork-view';

/** Addresses that the host answers itself; everything else on our origins is a file of the pages. */
export const HOST_PATHS = {
  socket: '/~/socket',
  sync: '/~/sync',
  /** Followed by the name of an answer that is too large for a message. */
  answer: '/~/answer/',
  picture: '/~/picture',
  file: '/~/file/',
  /** A font file without its outlines. */
  fontFacts: '/~/font/',
  download: '/~/save/',
  /** Followed by the name of a file that its disk has lost: nothing is there. */
  gone: '/~/gone/',
  /** Whether the disk has room for what the browser keeps. */
  room: '/~/room',
};

export type PageMessage =
  | ['invoke', id: string, channel: string, args: unknown[]]
  | ['post', channel: string, args: unknown[]]
  | ['reply', id: string, value: unknown]
  /** The page's handler has failed. */
  | ['failure', id: string, error: Error]
  | ['storage', StorageChange];

export type HostMessage =
  | ['result', id: string, value: unknown]
  | ['error', id: string, error: Error]
  /** The result is to be fetched under this name. */
  | ['held', id: string, name: string]
  | ['message', channel: string, args: unknown[], replyId?: string]
  /** Answered by every page that can still answer. */
  | ['ping', replyId: string]
  /** `isEarlier`: it came while the page was loading. */
  | ['storage', StorageChange, isEarlier?: boolean];

/** A key with its new value, null when it is removed; no key when everything is cleared. */
export interface StorageChange {
  key: string | null;
  value: string | null;
}
