/*
 * Shows the outcome of a lead line action as a message.
 */
import { useMessageStore } from '@/platform/message-store';
import type { TextKey } from '@/texts';

export const tellResult = (type: 'success' | 'error', contentI18nKey: TextKey): void =>
  useMessageStore().pushMessage({ type, contentI18nKey });
