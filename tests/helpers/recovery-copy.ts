import type { App } from '../app';

/** What a table of the copies on the disk holds. */
const readRows = (app: App, table: string) =>
  app.page.evaluate(
    name =>
      new Promise<Record<string, any>[]>(done => {
        const opening = indexedDB.open('cloudStorage');
        opening.onsuccess = () => {
          const reading = opening.result.transaction(name).objectStore(name).getAll();
          reading.onsuccess = () => done(reading.result);
          opening.result.close();
        };
      }),
    table,
  );

/** Whether the copy on the disk says that this project, or any, has unsaved work. */
export async function hasUnsavedCopy(app: App, project?: string): Promise<boolean> {
  const rows = await readRows(app, 'cacheProjectKey');
  return rows.some(({ isUnsaved, projectId }) => isUnsaved && (!project || projectId === project));
}

/** Whether one of its canvases comes back with something on it. */
export async function hasDrawingInCopy(app: App, project: string): Promise<boolean> {
  const keys = (await readRows(app, 'cacheProjectKey')).find(({ projectId }) => projectId === project);
  const canvases = await readRows(app, 'canvas');
  return canvases.some(({ id, displays }) => displays?.length > 0 && JSON.stringify(keys).includes(id));
}

/** The model that the project comes back with. */
export async function findModelInCopy(app: App, project: string): Promise<string | undefined> {
  const rows = await readRows(app, 'project');
  return rows.find(({ id }) => id === project)?.deviceInfo?.extId;
}
