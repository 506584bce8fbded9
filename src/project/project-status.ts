import { throttle } from 'lodash-es';
import { useCloudStorageActionStore } from '@/recovery/change-recorder';
import { tellTab } from './tell-tab';

let revision = 0;
let savedAt = -Infinity;
/** Canvases report changes a moment later: shortly after a save, a report may be about what the file has already. */
const LATE_REPORTS = 500;

/** Grows with every change: what was saved is known by the number that it had. */
export const projectRevision = (): number => revision;

const send = throttle((id: string, isChanged: boolean) => {
  void tellTab({ id, isChanged });
}, 1000);

/**
 * Tells the tab bar whether the project has unsaved changes, at most once a second. Its recovery copy learns of changes
 * here, too, but never that there are none: only a save says that.
 */
export function updateProjectStatus(id: string, isChanged: boolean): void {
  if (isChanged) useCloudStorageActionStore().noteUnsaved();
  send(id, isChanged);
}

export function noteSaved(): void {
  savedAt = performance.now();
}

export function markProjectChanged(id: string, isReallyChanged: () => boolean = () => true): void {
  revision++;
  if (performance.now() - savedAt > LATE_REPORTS || isReallyChanged()) updateProjectStatus(id, true);
}

/** Sends at once what still waits. */
export function flushProjectStatus(): void {
  send.flush();
}
