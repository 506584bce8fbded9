import type { TextKey } from '@/texts';

export const GENERATION_FAILED: TextKey = 'editor.v1_0.aiFilter.generationFailed';

/** Why there is no picture, as the user is told. */
export class TaskFailure extends Error {
  override name = 'TaskFailure';

  constructor(
    readonly textKey: TextKey,
    readonly textArgs?: Record<string, string>,
  ) {
    super(textKey);
  }
}
