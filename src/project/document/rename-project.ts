import { basename } from '@/platform/files/file-names';
import { logger } from '@/platform/logger';
import { RecentProjectsManager } from '@/platform/recent-projects';
import { useProjectStorage } from '@/recovery/project-storage';
import { useProjectState } from '../stores/project-state';
import { tellTab } from '../tell-tab';
import { hasPlace, renameOwnFile } from './own-file';
import { renameFile } from './project-file';
import { saveEnds } from './saving';

/** The file on the disk gets the name, too. */
export async function projectUpdateName(name: string, sync = true): Promise<void> {
  const project = useProjectState();
  // A save that is on its way would write the file anew under its former name, and leave this one out of date.
  if (hasPlace(project.path)) await saveEnds();
  const { projectID: id, path: before } = project;
  const path = await renameFile(before, name);
  project.path = path;
  renameOwnFile(path);
  const isFile = basename(path) !== path;
  // By its address, the tab is found when the file is opened once more.
  void tellTab({ id, name, ...(isFile && { url: path }) });
  if (isFile)
    await RecentProjectsManager.getInstance()
      .renameProject(before, { path, name })
      .catch((error: unknown) => logger.warn('=> recent projects', error));
  await useProjectStorage().handleUpdateProject({ id, name }, { sentAs: sync ? '修改项目名称' : undefined });
}
