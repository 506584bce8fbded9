import { useMessageStore, type MessageType } from '@/platform/message-store';

/** For texts that the service brings, which the application's catalogue doesn't have. */
export function tellText(type: MessageType, text: string): void {
  if (text) useMessageStore().pushMessage({ key: `ai-${crypto.randomUUID()}`, type, contentNode: () => text });
}
