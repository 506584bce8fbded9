import { useMessageStore } from '@/platform/message-store';
import { postMessageToMain } from '@/platform/view-messages';
import { FileType, MAIN_PROCESS_EVENT } from '@/protocol/view-events';
import { neighbours } from '../neighbours';
import { useProjectState } from '../stores/project-state';
import { isProjectChanged } from './live-document';
import { findObstacle, hasPlace } from './own-file';

/** Before a project is made: tells that it was changed elsewhere, perhaps since it was wrong. */
export async function tellNewerVersion(): Promise<void> {
  const { projectID: id, path, fileType } = useProjectState();
  if (fileType === FileType.CLOUD) return neighbours.cloud.tellNewerVersion?.();
  if (!hasPlace(path) || (await findObstacle(path)) !== 'changed') return;
  const textI18nKey = 'editor.v1_0.file_not_latest';
  const refresh = () => void postMessageToMain(MAIN_PROCESS_EVENT.ReloadProjectView, { id });
  const link = { labelI18nKey: 'editor.v1_0.refresh' as const, onClick: refresh };
  useMessageStore().pushMessage({
    key: 'newerVersion',
    type: 'warning',
    // Who has changed it here as well decides when saving.
    ...(isProjectChanged() ? { contentI18nKey: textI18nKey } : { render: { textI18nKey, link } }),
    options: { duration: 10_000, keepAliveOnHover: true },
  });
}
