// @vitest-environment happy-dom
import { host } from '../testing/fake-host';
import '../testing/database';
import { beforeEach, expect, it, vi } from 'vitest';
import { delay } from '@/platform/async';
import { QCanvasManager } from '../canvases/registry';
import { useOperationStore } from '../history/operation-store';
import { openEditor, rectangle } from '../testing/open-editor';
import { useBitmapCloudStore } from './bitmap-cloud-store';

// Pictures need a browser.
vi.mock('@/canvas/model/bitmap/image-loading', async original => ({
  ...(await original<object>()),
  loadPicture: async () => Object.assign(document.createElement('canvas'), { width: 8, height: 8 }),
}));

const [WHOLE, CUT] = ['whole', 'cut'].map(text => `data:image/png;base64,${btoa(text)}`);
/** Ends the uploads that have begun. */
let uploads: (() => void)[] = [];
const endUploads = async () => {
  await delay(20);
  for (const end of uploads.splice(0)) end();
  await delay(0);
};

vi.mock('@/platform/services/object-storage', () => ({
  UploaderService: {
    upload: async (_token: string, _configName: string, file: Blob) => {
      const text = await file.text();
      return new Promise(resolve => uploads.push(() => resolve(`https://storage/${text}`)));
    },
  },
}));

beforeEach(async () => {
  uploads = [];
  host.answer = () => ({ ut: 'token', userInfo: { uid: 'u7' } });
  await openEditor();
  QCanvasManager.canvas!.importDisplayJSON([rectangle('photo', { type: 'BITMAP', base64: WHOLE })], {
    createNewID: false,
  });
  await delay(50);
});

const cut = () => {
  const record = { base64: CUT, currentUrl: '' };
  QCanvasManager.canvas!.updateDisplayObjectsAttributes(record, { displayObjectsQuery: ['photo'] });
  return delay(50);
};

it.each([
  ['before its copy is in the storage', false],
  ['after that', true],
])('gives the address of the picture that is seen when a cut was undone %s', async (_when, isUploaded) => {
  const clouds = useBitmapCloudStore();
  await cut();
  const upload = clouds.uploadManual('photo');
  if (isUploaded) {
    await endUploads();
    expect(await clouds.getCloudUrl('photo')).toBe('https://storage/cut');
  }
  await useOperationStore().undo();
  const early = clouds.getCloudUrl('photo');
  await endUploads();
  await upload;
  expect(await early).toBe('https://storage/whole');
  expect(await clouds.getCloudUrl('photo')).toBe('https://storage/whole');

  await useOperationStore().redo();
  const again = clouds.getCloudUrl('photo');
  await endUploads();
  expect(await again).toBe('https://storage/cut');
});
