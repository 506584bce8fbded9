import { useMessageStore, type MessageEntry, type MessageType } from '@/platform/message-store';
import { postMessageToMain } from '@/platform/view-messages';
import { KVX_PROJECT_EXT } from '@/protocol/processing';
import { FileType, HOME_VIEW_EVENT, MAIN_PROCESS_EVENT } from '@/protocol/view-events';
import type { TextKey } from '@/texts/text-keys';
import { useProjectState } from './stores/project-state';
import { tellTab } from './tell-tab';

// What the cloud's side does to the project and its tab.

export function setToastMessage(
  contentI18nKey: TextKey,
  type: MessageType = 'info',
  duration = 3000,
  contentI18nArgs?: Record<string, string>,
  render?: MessageEntry['render'],
): void {
  const options = { duration, keepAliveOnHover: true };
  useMessageStore().pushMessage({ key: crypto.randomUUID(), type, contentI18nKey, contentI18nArgs, render, options });
}

/** A project that moves into the cloud keeps its name and leaves its folder. */
export function setProjectFileType(type: FileType): void {
  const project = useProjectState();
  if (project.fileType === FileType.LOCAL) project.path = project.projectName + KVX_PROJECT_EXT;
  project.setFileType(type);
}

const updateTab = (change: Record<string, unknown>) => tellTab({ id: useProjectState().projectID, ...change });
export const updateCurrentProjectTabInfo = (url: string) => updateTab({ url });

export const handleGoToHome = () => postMessageToMain(MAIN_PROCESS_EVENT.ChangeView, { id: 'home' });
export async function handleGoToMySpace(): Promise<void> {
  await handleGoToHome();
  await postMessageToMain(HOME_VIEW_EVENT.SetLeftMenuActive, { key: 'my-space' });
}
