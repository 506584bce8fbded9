// @vitest-environment happy-dom
// @vitest-environment-options { "settings": { "fetch": { "disableSameOriginPolicy": true } } }
import { files } from '@/project/testing/fake-host';
import '@/project/testing/database';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { startOnline } from '@/cloud/testing/online';
import type { ElementRecord } from '@/canvas/model/record';
import { delay } from '@/platform/async';
import { QCanvasManager } from '@/project/canvases/registry';
import { buildDocument, visibleCanvases } from '@/project/document/live-document';
import { addFeature } from '@/project/feature';
import { useOperationStore } from '@/project/history/operation-store';
import { handleUpdateCanvasProcessParamsThrottle } from '@/project/project-mirror';
import { useProjectStore } from '@/project/stores/project-store';
import { openEditor, rectangle } from '@/project/testing/open-editor';
import { CloudFileParser, type CloudProjectData } from '@/recovery/cloud-file-parser';
import { useProjectStorage } from '@/recovery/project-storage';
import { useCloudSyncQueueStore } from '@/recovery/sync-queue-store';
import { cloud } from '../feature';
import { firstUploadProject } from './first-upload';
import { inRandomRounds, type Random } from '../../../tests/helpers/random';
import { service } from './project-sender';
import { processQueue } from './synchronise';

let online: Awaited<ReturnType<typeof startOnline>>;
beforeAll(async () => {
  online = await startOnline();
});
afterAll(() => online.stop());

/** Parameters of a machine, as the project reads them. */
const parameters = new Map<string, { mode: string; data: { speed: number } }>();
const device = {
  ext: { id: 'F1', deviceInfo: { power: 10 }, config: {} },
  dataSource: {
    get projectData() {
      return new Map([...parameters].map(([id, one]) => [id, { ...structuredClone(one), displays: new Map() }]));
    },
  },
};

const stored = () => [...online.cloud.projects.values()];

/** What another computer would find there right now. */
function checkWhole(): void {
  for (const { project, canvasList } of stored()) {
    const ids = canvasList.map(({ id }) => id);
    for (const { id } of project.canvasList as { id: string }[]) expect(ids).toContain(id);
    const text = JSON.stringify([project, canvasList]);
    expect(text).not.toContain('"random/');
    for (const [, url] of text.matchAll(/"(?:base64|dPath)":"(http[^"]*)"/g))
      expect(online.storage.holds(url!)).toBe(true);
  }
}

const plain = (value: unknown): any => JSON.parse(JSON.stringify(value));
const withoutOrder = ({ displays, ...canvas }: any) => ({
  ...canvas,
  displays: [...displays].sort((one: ElementRecord, other: ElementRecord) => (one.id! < other.id! ? -1 : 1)),
});

it('leads random edits over a failing service to the same project there as here', async () => {
  await inRandomRounds({ seed: 18, rounds: 1 }, sendRandomEdits);
}, 240_000);

async function sendRandomEdits(random: Random): Promise<void> {
  const editor = await openEditor('random', false);
  addFeature({ services: { device: device as never } });
  addFeature(cloud);
  online.signIn();
  await useProjectStorage().handleCreateProject({ id: 'random', name: 'Random' });
  await editor.initEditor();
  const canvas = () => QCanvasManager.canvas!;
  const draw = (record: ElementRecord) => canvas().importDisplayJSON([record], { createNewID: false });
  const someElement = () => random.pick(canvas().getInteractiveElements());
  const picture = () => `data:image/png;base64,${btoa(String(random.below(1e9)).padEnd(12, '.').repeat(1500))}`;
  let count = 0;
  const newId = () => `e${++count}`;

  const steps: Record<string, () => unknown> = {
    draw: () => draw(rectangle(newId(), { x: random.below(300) })),
    drawPath: () =>
      draw(rectangle(newId(), { type: 'PATH', dPath: `M0 0${'L5 5L9 0'.repeat(2000 + random.below(9))}` })),
    addPicture: () => draw(rectangle(newId(), { type: 'BITMAP', base64: picture() })),
    replacePicture() {
      const element = canvas()
        .getInteractiveElements()
        .find(({ type }) => type === 'BITMAP');
      if (!element) return;
      const { id } = element;
      canvas().removeElements([id]);
      draw(rectangle(id, { type: 'BITMAP', base64: picture() }));
    },
    move() {
      const element = someElement();
      if (element) canvas().updateSelectedAttributes({ x: random.below(300) }, [element.id]);
    },
    remove() {
      const element = someElement();
      if (element) canvas().removeElements([element.id]);
    },
    undo: () => useOperationStore().undo(),
    redo: () => useOperationStore().redo(),
    addCanvas: () => visibleCanvases().length < 5 && editor.editorAddCanvas(),
    removeCanvas: () =>
      visibleCanvases().length > 1 && editor.editorRemoveCanvas({ id: random.pick(visibleCanvases())!.id }),
    showCanvas: () => editor.actionChangeCanvas(random.pick(visibleCanvases())!.id),
    nameCanvas: () =>
      editor.editorRenameCanvas({ id: random.pick(visibleCanvases())!.id, name: `C${random.below(99)}` }),
    sortCanvases: () => editor.sortCanvas({ curIndex: 0, updateIndex: random.below(editor.canvasList.length) }),
    nameProject: () => useProjectStore().projectUpdateName(`P${random.below(99)}`),
    setSpeed() {
      parameters.set(editor.currentId, { mode: 'LASER_PLANE', data: { speed: random.below(500) } });
      handleUpdateCanvasProcessParamsThrottle();
    },
  };

  const { faults } = online.simulator;
  for (const family of ['cloud', 'storage']) {
    faults.add({ family, name: 'lost', every: 11 });
    faults.add({ family, name: 'failing', every: 10 });
  }
  faults.add({ family: 'cloud', name: 'expired', every: 37 });

  const names = Object.keys(steps);
  for (let step = 0; step < 500; step++) {
    await steps[random.pick([...names, 'draw', 'move', 'move', 'undo'])!]!();
    if (random.below(3)) continue;
    online.signIn();
    if (useCloudSyncQueueStore().cloudProjectId) await processQueue();
    else await firstUploadProject('upload');
    checkWhole();
  }

  faults.clear();
  online.signIn();
  // Parameters are recorded once a second.
  await delay(2500);
  while (useCloudSyncQueueStore().syncQueue.length) {
    expect(await processQueue()).toBe('done');
    // A step that began by itself has to have its turn.
    await delay(20);
  }
  expect(stored()).toHaveLength(1);
  const { data } = await service.getProjectDetail(useCloudSyncQueueStore().cloudProjectId!);
  const there = await CloudFileParser.assemble(data as CloudProjectData, { stableLocal: false, isWhole: true });
  const { canvas: canvases, device: machine } = plain(buildDocument(visibleCanvases()));
  expect(there.parseData.canvas.map(({ batchData: _, ...one }: any) => withoutOrder(one))).toEqual(
    canvases.map(withoutOrder),
  );
  const speedsOf = (data: Iterable<[string, any]>) => [...data].map(([id, one]) => [id, one.data.speed]).sort();
  expect(speedsOf(there.parseData.device.data.value)).toEqual(
    speedsOf([...parameters].filter(([id]) => canvases.some((one: any) => one.id === id))),
  );
  expect(machine).toBeDefined();
  expect(files.size).toBeGreaterThan(0);
}
