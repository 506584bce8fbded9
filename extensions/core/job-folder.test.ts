// @vitest-environment happy-dom
import { expect, it } from 'vitest';
import type { SceneElement } from '@/canvas/contracts';
import { createTestCanvas } from '@/canvas/q-canvas/testing/test-canvas';
import type { JobManifest } from '@/protocol/job-manifest';
import { PROCESSING_TYPE } from '@/protocol/processing';
import { writeJobFolder } from './job-folder';
import { laserType } from './laser-settings';

it.each([
  [20, [1, 80], [1, 20]],
  [60, [1, 30], [1, 60]],
  [5, [10, 60], [5, 5]],
])('burns black with %d percent, as it is shown, though a file says %j', async (power, powerMinMaxRange, burnt) => {
  let job: JobManifest;
  const { BITMAP_ENGRAVING } = PROCESSING_TYPE;
  const customize = { power, speed: 100, repeat: 1, bitmapMode: 'grayscale', powerMinMaxRange };
  const data = { [BITMAP_ENGRAVING]: { materialType: 'customize', planType: '', parameter: { customize } } };
  const fileHelper = { exactWriteFile: async (_: string, text: string) => (job = JSON.parse(text) as JobManifest) };
  const fs = { ensureDir: async () => {}, emptyDirSync: () => {} };
  const picture = { id: 'photo', x: 0, y: 0, width: 10, height: 10, extraPath: 'photo.png' };
  const source = {
    contexts: { deviceContext: { fileHelper, fs, appDataPath: '' } },
    canvas: {
      finishCurMode: () => {},
      getInteractiveElements: () => [picture],
      getCanvasData: async () => [picture],
    },
    records: { photo: { processingType: BITMAP_ENGRAVING, data } },
    processingModeData: {},
    types: [laserType(BITMAP_ENGRAVING, [])],
    folder: 'job/',
  };
  await writeJobFolder(source as never, {}, false);
  expect(job!.elements[0].powerMinMaxRange).toEqual(burnt);
});

it('leads the beam to where the outline lies, though somebody moves it while a picture loads', async () => {
  const canvas = createTestCanvas();
  const [part, , ignored] = ['a', 'b', 'c'].map(id => {
    const customData = { leadLines: [] };
    const record = { id, type: 'RECT', width: 10, height: 10, x: 5, y: 5, customData };
    canvas.importDisplayJSON([record], { createNewID: false });
    return canvas.getElementById(id)!;
  });
  canvas.getElementById('b')!.whenReady = async () => void part.position.set(50, 5);
  ignored.whenReady = () => new Promise(() => {});
  const files: Record<string, string> = {};
  const fileHelper = { exactWriteFile: async (path: string, text: string) => void (files[path] = text) };
  const fs = { ensureDir: async () => {}, emptyDirSync: () => {} };
  const { VECTOR_CUTTING } = PROCESSING_TYPE;
  const source = {
    contexts: { deviceContext: { fileHelper, fs, appDataPath: '' } },
    canvas,
    records: { c: { processIgnore: true } },
    recordFor: () => ({ processingType: VECTOR_CUTTING, data: {} }),
    leadInsOf: (cut: SceneElement[]) => new Map(cut.map(({ id, position }) => [id, [[position.x, 5]]])),
    processingModeData: {},
    types: [laserType(VECTOR_CUTTING, [])],
    folder: 'job/',
  };
  await writeJobFolder(source as never, {}, false);
  const { elements } = JSON.parse(files['job/manifest.json']) as JobManifest;
  expect(files['job/' + elements[0].filename]).toContain('d="M50');
  expect(elements[0].leadIns).toEqual([[50, 5]]);
});
