import type { PendingListeners } from '@/ui/inputs/types';
import { endPreview, previewTexts, type TextAttribute } from '@/editor/commands/change-texts';

/** Lets the drawing follow the pointer through a menu, until it leaves. */
export const followChoices = (id: TextAttribute): Required<PendingListeners> => ({
  onNodePendChange: ({ value }) => void previewTexts(id, value),
  onMouseEvent: ({ isLeave }) => {
    if (isLeave) endPreview();
  },
});
