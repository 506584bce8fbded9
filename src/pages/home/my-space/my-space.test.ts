// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia';
import { beforeEach, expect, it, vi } from 'vitest';
import { effectScope } from 'vue';
import * as service from '@/cloud/cloud-projects';
import { uploadProjectFile } from '@/cloud/project-file';
import { CANCEL_SERVICE_REQUEST, SERVICE_REQUEST } from '@/protocol/services';
import { useUserStore } from '../stores/user-store';
import { useMySpaceStore } from './my-space-store';
import { toFileSize, toSpaceSize } from './sizes';
import { saveEntry } from './space-actions';
import { toOldFile } from './space-entry';
import { useSpaceUploads } from './use-space-uploads';

vi.mock('@/cloud/cloud-projects');
vi.mock('@/cloud/project-file');
vi.mock('naive-ui', async original => ({ ...(await original<object>()), useMessage: () => ({ success: () => {} }) }));
const COUNT = 45;
const pageOf = (current: number, pageSize: number) => ({
  list: Array.from({ length: COUNT }, (_, id) => ({ cloudProjectId: id }))
    .slice((current - 1) * pageSize)
    .slice(0, pageSize),
  totalCount: COUNT,
});

beforeEach(() => {
  setActivePinia(createPinia());
  vi.mocked(service.getCloudProjectList).mockReset();
  vi.mocked(service.getCloudProjectList).mockImplementation(async ({ current, pageSize }) => pageOf(current, pageSize));
  vi.mocked(service.getCloudPersonalSpaceDetails).mockResolvedValue({ totalSize: 1, usedSize: 1 });
  const files = [{ id: 1 }, { id: 2 }];
  vi.mocked(service.fetchCloudFileInfo).mockResolvedValue({ code: 0, data: { list: files } });
  vi.mocked(service.getOldCloudIds).mockResolvedValue(['2']);
});

it('goes on page by page, and ends with the older files that have not moved', async () => {
  const space = useMySpaceStore();
  await space.triggerRefresh();
  expect(space.finalFileData).toHaveLength(20);
  await space.getCloudFileInfo();
  await space.getCloudFileInfo();
  await vi.waitFor(() => expect(space.finalFileData.map(({ key }) => key).slice(-2)).toEqual(['44', 'old-1']));
  await space.getCloudFileInfo();
  expect(service.getCloudProjectList).toHaveBeenCalledTimes(3);
});

it('makes one refresh of several wishes, and forgets who has signed out', async () => {
  const space = useMySpaceStore();
  const first = space.triggerRefresh();
  await Promise.all([first, space.triggerRefresh(), space.triggerRefresh()]);
  expect(service.getCloudProjectList).toHaveBeenCalledTimes(2);
  vi.mocked(service.getCloudPersonalSpaceDetails).mockResolvedValue({ totalSize: 1, usedSize: 7 });
  const late = space.triggerRefresh();
  space.reset();
  await late;
  expect([space.finalFileData, space.fileSizeOptions.usedSize]).toEqual([[], 1]);
});

it('gives a download up when the network goes', async () => {
  const invoke = vi.fn(() => new Promise(() => {}));
  vi.stubGlobal('$rpcClient', { invoke });
  const download = saveEntry(toOldFile({ id: 1, name: 'Old', url: 'http://files/1' }));
  await vi.waitFor(() => expect(invoke).toHaveBeenCalledWith(SERVICE_REQUEST, expect.anything()));
  window.dispatchEvent(new Event('offline'));
  await expect(download).rejects.toMatchObject({ code: 'ERR_NETWORK' });
  expect(invoke).toHaveBeenCalledWith(CANCEL_SERVICE_REQUEST, expect.anything());
  vi.unstubAllGlobals();
});

it('tells of an upload that failed while another one runs', async () => {
  useUserStore().uToken = 'token';
  const uploads = effectScope().run(useSpaceUploads)!;
  const ends: ((error: unknown) => void)[] = [];
  vi.mocked(uploadProjectFile).mockImplementation(() => new Promise((_, reject) => ends.push(reject)));
  const [first, second] = ['a.kvx', 'b.kvx'].map(name => uploads.upload([new File([], name)]));
  ends[0]({ code: 90002 });
  await first;
  expect([uploads.isStorageFullModalVisible.value, uploads.uploadLoading.value]).toEqual([true, true]);
  ends[1]({ code: 90002 });
  await second;
  expect(uploads.uploadLoading.value).toBe(false);
});

it('takes all files to the user who has chosen them', async () => {
  const [user, uploads] = [useUserStore(), effectScope().run(useSpaceUploads)!];
  Object.assign(user, { uToken: 'a', userInfo: { uid: 'ann' } });
  vi.mocked(uploadProjectFile).mockReset();
  vi.mocked(uploadProjectFile).mockImplementation(async () => {
    Object.assign(user, { uToken: 'b', userInfo: { uid: 'ben' } });
  });
  await uploads.upload(['a.kvx', 'b.kvx'].map(name => new File([], name)));
  expect(vi.mocked(uploadProjectFile).mock.calls.map(([, { uid }]) => uid)).toEqual(['ann', 'ann']);
});

it('writes sizes for cards and for the meter', () => {
  expect([512, 1048576, 1.5 * 1048576].map(toFileSize)).toEqual(['0.5KB', '1024KB', '1.5M']);
  expect([toSpaceSize(1536, 1), toSpaceSize(100 * 1048576, 0), toSpaceSize(0, 1)]).toEqual(['1.5KB', '100MB', '0KB']);
});
