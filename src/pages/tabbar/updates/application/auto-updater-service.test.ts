// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from 'vitest';
import type { UpdateResult } from '@/platform/check-update';
import {
  AutoUpdaterStatusType as Type,
  type AutoUpdaterStatus,
  UpdaterErrorCode,
  type UpdateRequest,
} from '@/protocol/application-update';
import { SETTING_CACHE_KEYS } from '@/protocol/settings';

/** What the host was asked for. */
const asked: UpdateRequest[] = [];
const opened = vi.fn();
const notices = vi.fn((_target: string, _notice: object) => Promise.resolve());

const open = async (offer: Partial<UpdateResult>, { fetches = false } = {}) => {
  localStorage.setItem(SETTING_CACHE_KEYS.SettingAutoDlUpdatePkg, String(fetches));
  vi.resetModules();
  const { createPinia, setActivePinia } = await import('pinia');
  setActivePinia(createPinia());
  const { autoUpdaterService: service } = await import('./auto-updater-service');
  const { useSettingsStore } = await import('../../stores/settings-store');
  const store = useSettingsStore();
  store.softUpdateData = {
    shouldUpdate: true,
    isHotMode: true,
    latestVersion: '3.0.0',
    downloadUrl: ['https://x.example/a.7z'],
    ...offer,
  } as UpdateResult;
  const tell = (type: AutoUpdaterStatus['type'], data: AutoUpdaterStatus['data'] = {}) =>
    service.follow({ type, data: { version: '3.0.0', ...data } });
  const start = () => service.checkForUpdates({ laterRemind: false, from: 'autoUpdater' });
  return { service, store, tell, start };
};

beforeEach(() => {
  localStorage.clear();
  asked.length = 0;
  vi.clearAllMocks();
  vi.stubGlobal('open', opened);
  const autoUpdater = { updateAvailable: (text: string) => asked.push(JSON.parse(text) as UpdateRequest) };
  const logger = { takes: () => false, emit: () => {} };
  Object.assign(window, { HxApi: { autoUpdater, logger, postMessageToMain: notices, version: '2.0.0' } });
});

it.each([
  ['recommended', {}, false, { isShown: true, method: undefined }],
  ['recommended, fetched by itself', {}, true, { isShown: false, method: 'recommend' }],
  ['forced, fetched by itself', { forceUpdate: true }, true, { isShown: false, method: 'force' }],
  ['silent, at first', { silent: true }, false, { isShown: false, method: undefined }],
  ['silent, fetched by itself', { silent: true }, true, { isShown: false, method: 'silent' }],
  ['with an installer', { isHotMode: false }, true, { isShown: false, method: undefined }],
] as const)('begins with an update that is %s', async (_, offer, fetches, { isShown, method }) => {
  const { store, start } = await open(offer, { fetches });
  start();
  expect([store.softwareUpdateVisible, asked[0]?.updateMethod]).toEqual([isShown, method]);
});

it('offers a silent update the second time, when nothing is fetched by itself', async () => {
  const { store, start } = await open({ silent: true });
  start();
  start();
  expect(store.softwareUpdateVisible).toBe(true);
});

it('jumps to where the host is when the user agrees to what has come by itself', async () => {
  const { service, store, tell, start } = await open({}, { fetches: true });
  start();
  tell(Type.DownloadProgress, { percent: 40.4 });
  tell(Type.InstallationReady);
  expect([store.softwareUpdateVisible, store.autoUpdaterStep, store.autoUpdaterDlProgress]).toEqual([true, 0, 40]);
  service.update();
  expect([store.autoUpdaterStep, asked.length]).toEqual([3, 1]);
});

it('tells a user who works on how it has ended', async () => {
  const { service, store, tell } = await open({});
  store.showSoftwareUpdate();
  service.update();
  service.continueInBackground();
  tell(Type.Error, { code: UpdaterErrorCode.FAIL_DOWNLOAD });
  const titles = notices.mock.calls.map(([, notice]) => (notice as { title?: string }).title);
  expect(titles).toContain('v2_4.new_version_version_3');
});

it('leads to the download page when it has failed too often', async () => {
  const { service, store } = await open({});
  for (let attempt = 0; attempt < 5; attempt++) service.retry();
  expect([asked.length, opened.mock.calls, store.softUpdateData?.isHotMode]).toEqual([
    4,
    [['https://x.example/a.7z']],
    false,
  ]);
});
