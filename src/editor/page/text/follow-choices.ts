import type { PendingListeners } from '@/ui/inputs/types';
import { endPreview, previewTexts } from '@/editor/commands/preview-texts';
import type { TextAttribute } from '@/editor/commands/text-change';

/** Lets the drawing follow the pointer through a menu, until it leaves. */
export const followChoices = (id: TextAttribute): Required<PendingListeners> => ({
  onNodePendChange: ({ value }) => void previewTexts(id, value),
  onMouseEvent: ({ isLeave }) => {
    if (isLeave) endPreview();
  },
});
