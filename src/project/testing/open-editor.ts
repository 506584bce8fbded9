import { createPinia, getStores, setActivePinia } from 'pinia';
import type { ElementRecord } from '@/canvas/model/record';
import { WorkerManager } from '@/canvas/q-canvas/worker-manager';
import { useCloudStorageActionStore } from '@/recovery/change-recorder';
import { fetchCloudSyncUpdateInfo, type ChangeTask } from '@/recovery/merge-changes';
import { tableIdMapManager } from '@/recovery/table-id-map';
import { forgetDocument } from '../document/opened-document';
import { neighbours } from '../neighbours';
import { setUpProject } from '../set-up-project';
import { useEditorStore, type EditorStore } from '../stores/editor-store';
import { useProjectStore } from '../stores/project-store';

/** A page has one. What an earlier test's stores still do would make another one the active one again. */
const pinia = createPinia();

/** An editor with one empty canvas unless told, without renderer, workers and machine. */
export async function openEditor(projectId = 'test-project', hasCanvas = true): Promise<EditorStore> {
  setActivePinia(pinia);
  // What an earlier test has left to write would take this one's changes along.
  await useCloudStorageActionStore().stop();
  for (const store of getStores(pinia)) store.$dispose();
  pinia.state.value = {};
  Object.assign(neighbours, { device: {}, job: {}, materials: {}, batchTemplate: {}, colours: {} });
  tableIdMapManager.clearAllMap();
  forgetDocument();
  setUpProject();
  let tasks: ChangeTask[] = [];
  WorkerManager.provide({
    actionSyncCloud: () => ({
      appendTask: (task: ChangeTask) => tasks.push(task),
      fetchCloudSyncUpdateInfo: async () => fetchCloudSyncUpdateInfo(tasks.splice(0)),
    }),
  });
  tasks = [];
  useProjectStore().setProjectId(projectId);
  if (hasCanvas) await useEditorStore().initEditor();
  return useEditorStore();
}

export const rectangle = (id: string, more: ElementRecord = {}): ElementRecord => ({
  id,
  type: 'RECT',
  x: 10,
  y: 10,
  width: 20,
  height: 10,
  scale: { x: 1, y: 1 },
  layerTag: '#00befe',
  layerColor: '#00befe',
  ...more,
});
