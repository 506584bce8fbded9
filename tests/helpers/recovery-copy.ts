import type { App } from '../app';

/** Whether the copy on the disk says that this project, or any, has unsaved work. */
export const hasUnsavedCopy = (app: App, project?: string): Promise<boolean> =>
  app.page.evaluate(
    wanted =>
      new Promise<boolean>(done => {
        const opening = indexedDB.open('cloudStorage');
        opening.onsuccess = () => {
          const table = opening.result.transaction('cacheProjectKey').objectStore('cacheProjectKey');
          const reading = table.getAll();
          reading.onsuccess = () =>
            done(reading.result.some(({ isUnsaved, projectId }) => isUnsaved && (!wanted || projectId === wanted)));
          opening.result.close();
        };
      }),
    project,
  );
