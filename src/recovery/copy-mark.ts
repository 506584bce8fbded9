import { CacheProjectManager } from './copy-folders';
import { projectSource } from './project-source';
import { markCopy } from './unsaved-mark';

/** Lets the copy say whether the open project has changes that no file has. */
export class CopyMark {
  isUnsaved = false;
  /** What the copy says; nothing when that isn't known. */
  #written: boolean | undefined;

  /** Whether the copy says that it is needed. */
  get isWritten(): boolean {
    return this.#written === true;
  }

  async write(): Promise<void> {
    const wanted = this.isUnsaved;
    if (wanted === this.#written) return;
    const { projectId } = projectSource();
    const isMarked = await markCopy(projectId, wanted);
    // When the project was opened, the disk may have been full.
    if (wanted) await CacheProjectManager.createProjectDir(projectId);
    // One that the disk hasn't taken may come there later.
    this.#written = isMarked ? wanted : undefined;
    // Something was changed or saved meanwhile.
    if (isMarked) await this.write();
  }
}
