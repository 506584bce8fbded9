/*
 * Gives tests editor pages that work against a simulated cloud. Importing it registers the hooks:
 * one service runs for the whole test file, and its projects and faults are emptied before each
 * test. Helpers then open a page, draw on its current canvas and let requests fail, while others
 * look at the result from the page's store, its messages or the cloud itself.
 */
import { files, host, messages } from '@/project/testing/fake-host';
import '@/project/testing/database';
import { afterAll, beforeAll, beforeEach, vi } from 'vitest';
import { startOnline } from '@/cloud/testing/online';
import { useMessageStore } from '@/platform/message-store';
import { QCanvasManager } from '@/project/canvases/registry';
import type { OpenedFile } from '@/project/open/read-project';
import { addFeature, type Feature } from '@/project/feature';
import { useProjectStore } from '@/project/stores/project-store';
import { openEditor, rectangle } from '@/project/testing/open-editor';
import { CloudFileParser } from '@/recovery/copy-records';
import { useProjectStorage } from '@/recovery/project-storage';
import { useCloudSyncQueueStore } from '@/recovery/sync-queue-store';
import type { FaultName } from '../../../simulator/services/faults';
import { cloud } from '../feature';
import { CloudSyncQueueExecutor } from '../sync/executor';
import { CloudSyncService } from '../sync/cloud-sync-service';

// Pages with projects in a cloud that is empty before each test of a file that imports this.

export let online: Awaited<ReturnType<typeof startOnline>>;
beforeAll(async () => {
  online = await startOnline();
  // Steps begin when a test says so.
  vi.spyOn(CloudSyncQueueExecutor.prototype, 'startListener').mockReturnValue();
});
afterAll(() => online.stop());
// Faults outlive the test that added them, above all those with `Infinity`, and would spoil the
// next one.
beforeEach(() => {
  files.clear();
  messages.length = 0;
  host.answer = () => undefined;
  online.simulator.faults.clear();
  online.cloud.projects.clear();
});

/** A busy computer takes so long. */
export const BUSY = 20_000;
export const sync = () => useCloudSyncQueueStore();
/**
 * The same letter gives the same string, so tests can compare pictures by equality. It is 20,000
 * repeated characters in base64 and no real image.
 */
export const picture = (fill: string, length = 20_000) => `data:image/png;base64,${btoa(fill.repeat(length))}`;
export const photo = (id: string, fill: string) => rectangle(id, { type: 'BITMAP', base64: picture(fill) });
/**
 * Keeps the given ids, by which the tests find their elements again.
 */
export const draw = (...records: ReturnType<typeof rectangle>[]) =>
  QCanvasManager.canvas!.importDisplayJSON(records, { createNewID: false });

export async function newProject(id: string) {
  const editor = await openEditor(id, false);
  addFeature(cloud);
  online.signIn();
  await useProjectStorage().handleCreateProject({ id, name: 'Box' });
  await editor.initEditor();
  return editor;
}
/** As a second computer, or the same one later. */
export async function open(
  id: string,
  type: 'cloud' | 'cache' | 'oldCloud',
  file: Partial<OpenedFile> = {},
  feature: Feature = {},
) {
  // Reusing an id continues with what an earlier page has recorded under it. `feature` is added
  // after the cloud's, so a test can bring its own services.
  const editor = await openEditor(id, false);
  addFeature(cloud);
  addFeature(feature);
  online.signIn();
  await useProjectStorage().handleCreateProject({ id, name: 'Box' });
  const openedFile = { name: 'Box.kvx', path: '', ...file };
  await useProjectStore().projectRender({ type, projectId: id, openedFile });
  return editor;
}
/**
 * `family` chooses between the service ('cloud') and the place of the pictures ('storage').
 */
export const fail = (name: FaultName, times = 1, family = 'cloud') =>
  online.simulator.faults.add({ family, name, times });
/**
 * Sorted, so that expectations don't depend on the order of drawing.
 */
export const idsOf = (canvas: any): string[] => canvas.displays.map(({ id }: any) => id as string).sort();
export const stored = () => [...online.cloud.projects.values()];
/**
 * A message with a link carries its text under `render`, a plain one in `contentI18nKey`.
 */
export const told = () =>
  Object.values(useMessageStore().list).map(one => one.contentI18nKey ?? one.render?.textI18nKey);

/** The project as another computer would open it. */
export async function openElsewhere(cloudProjectId = sync().cloudProjectId!) {
  // Reads with a fixed account and the real parser, past everything that the open page holds in
  // memory.
  const { data } = await new CloudSyncService(online.ann).getProjectDetail(cloudProjectId);
  const { parseData } = await CloudFileParser.assemble(data!, { stableLocal: false, isWhole: true });
  return parseData;
}
