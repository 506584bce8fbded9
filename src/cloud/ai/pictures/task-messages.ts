/*
 * Shows messages about picture tasks, either once or for the duration of a promise. Both kinds
 * draw on one counter, so that two messages of the same millisecond still get different keys.
 */
import { useMessageStore, type MessageType } from '@/platform/message-store';
import type { TextKey } from '@/texts';
import { GENERATION_FAILED, TaskFailure } from './task-failure';

let count = 0;

export function tell(type: MessageType, contentI18nKey: TextKey, contentI18nArgs?: Record<string, string>): void {
  const key = `ai-task-${Date.now()}-${++count}`;
  useMessageStore().pushMessage({ key, type, contentI18nKey, contentI18nArgs });
}

/**
 * Only a `TaskFailure` carries a text meant for the user; anything else becomes the general one.
 */
export function tellFailure(error: unknown): void {
  if (error instanceof TaskFailure) tell('error', error.textKey, error.textArgs);
  else tell('error', GENERATION_FAILED);
}

/** Shows a message for as long as something takes. */
export async function whileLoading<Result>(contentI18nKey: TextKey, run: () => Promise<Result>): Promise<Result> {
  const key = `loading-${Date.now()}-${++count}`;
  useMessageStore().pushMessage({ key, type: 'loading', contentI18nKey, options: { duration: 0 } });
  try {
    // The `await` matters: without it, `finally` would remove the message while `run` is still
    // going.
    return await run();
  } finally {
    useMessageStore().destroyMessage({ key, immediateClose: true });
  }
}
