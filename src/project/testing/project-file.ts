import { files, host, messages } from './fake-host';
import { parseObject } from '@/platform/files/map-json';
import { useProjectStorage } from '@/recovery/project-storage';
import { QCanvasManager } from '../canvases/registry';
import type { ProjectDocument } from '../document/project-document';
import type { EditorStore } from '../stores/editor-store';
import { useProjectStore } from '../stores/project-store';
import { openEditor, type rectangle } from './open-editor';

/** Where a test's project is saved. */
export const FILE = '/home/plan.kvx';

/** An empty disk, and a user who saves to `FILE`. */
export function beginAfresh(): void {
  files.clear();
  messages.length = 0;
  host.beforeWrite = () => undefined;
  host.answer = event => (event === 'saveDialog' ? FILE : undefined);
}

export function readFile(name = FILE): ProjectDocument {
  const content = files.get(name)!;
  return parseObject<ProjectDocument>(typeof content === 'string' ? content : new TextDecoder().decode(content));
}

/** An editor whose project has a recovery copy. */
export async function openRecorded(id: string, name = 'Plan'): Promise<EditorStore> {
  const editor = await openEditor(id, false);
  await useProjectStorage().handleCreateProject({ id, name });
  await editor.initEditor();
  return editor;
}

/** Into a page where nothing is open yet. */
export const renderFile = (projectId: string, type: 'local' | 'cache' = 'local') =>
  useProjectStore().projectRender({
    type,
    projectId,
    openedFile: { name: 'plan.kvx', path: FILE, file: FILE },
  });

/** Opens the file, or with "cache" the recovery copy, in a page that has been loaded anew. */
export async function open(type: 'local' | 'cache' = 'local', projectId = 'second'): Promise<void> {
  await openEditor(projectId, false);
  await renderFile(projectId, type);
}

/** Opens the file as a project that has a recovery copy. */
export async function openFileRecorded(id: string): Promise<void> {
  await openEditor(id, false);
  await useProjectStorage().handleCreateProject({ id, name: 'plan' });
  await renderFile(id);
}

export const draw = (...records: ReturnType<typeof rectangle>[]) =>
  QCanvasManager.canvas!.importDisplayJSON(records, { createNewID: false });

export const placesOf = () =>
  QCanvasManager.canvas!.exportCanvasProjectJSON().displays.map(({ id, x, y }) => ({ id, x, y }));
