import { compareVersion, convertVersionToNumber } from '@/protocol/versions';
import { delay } from './async';
import { version as appVersion } from './bridge';
import { logger } from './logger';
import { getDomain } from './services/environment';
import { request } from './services/request';
import { MockDataKeys, tryUseMockedData } from './versions';

const PACKAGE_PATH = '/efficacy/v1/package/version/latest';
const PACKAGES_PATH = '/efficacy/v1/packages/version/latest';

/** The address that answers for one package. */
export const getCheckPkgUrl = (): string => getDomain().domain.commonApi + PACKAGE_PATH;

export interface UpdateFilter {
  key: string;
  op: string;
  values: unknown;
}

export interface UpdateContent {
  url: string;
  md5: string;
  name: string;
  /** In bytes. */
  fileSize?: number;
}

interface PackageExtra {
  minAppVersion?: string;
  incrementalUpgrade?: boolean;
  silentUpgrade?: boolean;
  iUminVersion?: string;
  [name: string]: unknown;
}

interface PackageReply {
  id?: string;
  version: string;
  contents?: UpdateContent[];
  description?: Record<string, string>;
  /** 1 for a forced update. */
  advice?: number;
  extra?: PackageExtra;
}

export interface PackageVersion {
  contentVersion: string;
  [name: string]: unknown;
}

export interface CheckUpdateOptions {
  appVer?: string;
  /** Milliseconds to wait before asking, 1000 when absent. */
  delay?: number;
  mockKey?: MockDataKeys;
  extraFilter?: UpdateFilter[];
  deviceId?: string | null;
  /** May ask for the update although the version is not newer. */
  checkSubVersion?: (extra: PackageExtra) => boolean;
}

interface UpdateFlags {
  forceUpdate: boolean;
  isHotMode: boolean;
  silent: boolean;
}

export interface UpdateResult extends UpdateFlags {
  shouldUpdate: boolean;
  latestVersion: string;
  downloadUrl: string[];
  md5List: string[];
  contents: UpdateContent[];
  subVersions: Record<string, unknown>;
  changeLog?: Record<string, string>;
  appVersionLow: boolean;
}

export interface ListUpdateResult extends UpdateFlags {
  shouldUpdate: boolean;
  latestVersion: string;
  /** By package id. */
  downloadUrl: Record<string, string | undefined>;
  md5List: Record<string, string | undefined>;
  /** Empty: the maps tell what each package has. */
  contents: UpdateContent[];
  changeLog: { zh: string; en: string };
  appVersionLow: boolean;
}

/**
 * Asks whether there is a newer version of a package, or of a list of packages. Null: nothing to update, as always
 * where the deployment names no service.
 */
export async function checkUpdate(
  version: string,
  contentId: string,
  options?: CheckUpdateOptions,
): Promise<UpdateResult | null>;
export async function checkUpdate(
  version: PackageVersion[],
  contentId: string,
  options?: CheckUpdateOptions,
): Promise<ListUpdateResult | null>;
export async function checkUpdate(
  version: string | PackageVersion[],
  contentId: string,
  given: CheckUpdateOptions = {},
): Promise<UpdateResult | ListUpdateResult | null> {
  if (!getDomain().domain.commonApi) return null;
  const options = { appVer: '', delay: 1000, ...given };
  if (options.delay > 0) await delay(options.delay);
  if (options.appVer) options.appVer = tryUseMockedData(MockDataKeys.AppVer, options.appVer);
  return Array.isArray(version)
    ? checkPackages(version, contentId, options)
    : checkPackage(version, contentId, options);
}

type Options = CheckUpdateOptions & { appVer: string };

async function checkPackage(given: string, contentId: string, options: Options): Promise<UpdateResult | null> {
  const version = options.mockKey ? tryUseMockedData(options.mockKey, given) : given;
  const contentVersion = parseVersion(version);
  const { extraFilter = [] } = options;
  const reply = await request<PackageReply | null>({
    url: getCheckPkgUrl(),
    method: 'post',
    data: { domain: 'kvx', region: 'en', contentId, contentVersion, extraFilter, deviceId: getDeviceId(options) },
  });
  if (!reply) return null;
  const { minAppVersion, ...subVersions } = reply.extra ?? {};
  const shouldUpdate =
    compareVersion(reply.version, contentVersion) > 0 || Boolean(options.checkSubVersion?.(reply.extra ?? {}));
  logger.info('checkAppVersion checkPkgUpdate data: ', JSON.stringify(reply), shouldUpdate);
  const contents = reply.contents ?? [];
  if (!shouldUpdate || contents.length === 0) return null;
  return {
    shouldUpdate,
    latestVersion: reply.version,
    downloadUrl: contents.map(content => content.url),
    md5List: contents.map(content => content.md5),
    contents,
    subVersions,
    changeLog: reply.description,
    appVersionLow: compareVersion(options.appVer, minAppVersion) < 0,
    ...readFlags(reply, contentVersion),
  };
}

function readFlags({ extra = {}, advice }: PackageReply, contentVersion: string): UpdateFlags {
  const { hotMinVer, ...overrides } = readHotUpdateMock();
  const minimum = hotMinVer ?? extra.iUminVersion;
  const silent = extra.silentUpgrade ?? false;
  return {
    isHotMode: (extra.incrementalUpgrade ?? false) && compareVersion(contentVersion, minimum) >= 0,
    silent,
    forceUpdate: !silent && advice === 1,
    ...overrides,
  };
}

async function checkPackages(
  given: PackageVersion[],
  contentId: string,
  options: Options,
): Promise<ListUpdateResult | null> {
  const packages = given.map(item => ({
    ...item,
    contentVersion: tryUseMockedData(MockDataKeys.FirmwareVer, parseVersion(item.contentVersion)),
  }));
  const answer = await request<PackageReply[] | null>({
    url: getDomain().domain.commonApi + PACKAGES_PATH,
    method: 'post',
    data: { domain: 'kvx', region: 'en', contentId, packages, deviceId: getDeviceId(options) },
  });
  const replies = Array.isArray(answer) ? answer : [];
  const shouldUpdate = replies.length > 0;
  logger.info('checkAppVersion checkPkgsUpdate data: ', JSON.stringify(replies), shouldUpdate);
  if (!shouldUpdate) return null;
  const byId = (read: (content?: UpdateContent) => string | undefined) =>
    Object.fromEntries(replies.map(reply => [reply.id, read(reply.contents?.[0])]));
  const describe = (lang: string) => replies.flatMap(reply => reply.description?.[lang] ?? []).join('\n');
  const { hotMinVer: _, ...overrides } = readHotUpdateMock();
  return {
    shouldUpdate,
    latestVersion: replies.map(reply => reply.version).join(','),
    downloadUrl: byId(content => content?.url),
    md5List: byId(content => content?.md5),
    changeLog: { zh: describe('zh'), en: describe('en') },
    contents: [],
    appVersionLow: replies.some(reply => compareVersion(reply.extra?.minAppVersion, options.appVer) > 0),
    forceUpdate: false,
    isHotMode: false,
    silent: false,
    ...overrides,
  };
}

/** The first three numbers of a version and, when it has more, its last. */
function parseVersion(version: unknown): string {
  const numbers = typeof version === 'string' ? (version.match(/\d+/g) ?? []) : [];
  logger.info('parseVersion', version, numbers);
  if (numbers.length === 0) throw new Error(`[kvx error] can't parse version '${String(version)}'`);
  return [...numbers.slice(0, 3), ...(numbers.length > 3 ? numbers.slice(-1) : [])].join('.');
}

const getDeviceId = ({ deviceId }: CheckUpdateOptions) =>
  deviceId || localStorage.getItem(MockDataKeys.DeviceId) || undefined;

function readHotUpdateMock(): Partial<UpdateFlags> & { hotMinVer?: string } {
  try {
    const value = JSON.parse(localStorage.getItem(MockDataKeys.HotUpdate) ?? 'null') as unknown;
    return typeof value === 'object' && value !== null ? value : {};
  } catch {
    return {};
  }
}

/** What the host asks about a package of a device extension. */
export function getUpdateParams(version: string) {
  return {
    url: getCheckPkgUrl(),
    version: tryUseMockedData(MockDataKeys.ExtVer, version),
    deviceId: localStorage.getItem(MockDataKeys.DeviceId),
    extraFilter: [
      { key: 'pcVersion', op: '<=', values: convertVersionToNumber(appVersion) },
      { key: 'platform', op: 'include', values: ['pc'] },
    ],
  };
}
