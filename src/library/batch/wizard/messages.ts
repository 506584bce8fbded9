import { useMessageStore, type MessageType } from '@/platform/message-store';
import { getServiceSettings } from '@/platform/services/service-settings';
import type { TextKey } from '@/texts';

/** A notice above the wizard. */
export const tell = (type: MessageType, contentI18nKey: TextKey, contentI18nArgs?: Record<string, string>): void =>
  useMessageStore().pushMessage({ key: `batch-${contentI18nKey}`, type, contentI18nKey, contentI18nArgs });

/** What went wrong, and where to read more about it. */
export function tellWithHelp(textI18nKey: TextKey): void {
  const href = getServiceSettings().site?.support;
  if (!href) tell('error', textI18nKey);
  else
    useMessageStore().pushMessage({
      key: `batch-${textI18nKey}`,
      type: 'error',
      render: { textI18nKey, link: { labelI18nKey: 'canvas.message.learn_more', href } },
    });
}
