/*
 * Shows a message that stays until it is dealt with and lets the user insert a finished picture or
 * discard it. Inserting downloads the picture, places it on the shown canvas and then settles the
 * task; when that fails, the same offer is made anew. Discarding forgets the task, so no later
 * page brings it again.
 */
import { h } from 'vue';
import { useMessageStore } from '@/platform/message-store';
import MessageEnhanceContent from '@/project/components/message-enhance-content.vue';
import { t, type TextKey } from '@/texts';
import type { ImageTask } from './image-task';
import { forgetTask, settleTask } from './kept-tasks';
import { placePicture } from './result-picture';
import { tell, tellFailure, whileLoading } from './task-messages';

interface OfferTexts {
  missing: TextKey;
  insert: TextKey;
  inserting: TextKey;
  inserted: TextKey;
  discard: TextKey;
  /**
   * Without it, discarding happens silently.
   */
  discarded?: TextKey;
}

/** Lets the user decide on a result whose original has gone, or lies on a canvas that isn't shown. */
export function offerPicture(url: string, name: string, texts: OfferTexts, task: ImageTask): void {
  const insert = async () => {
    try {
      await whileLoading(texts.inserting, () => placePicture(url, name));
      tell('info', texts.inserted);
      void settleTask(task);
    } catch (error) {
      tellFailure(error);
      // It is paid, so it stays on offer.
      offerPicture(url, name, texts, task);
    }
  };
  const discard = () => {
    if (texts.discarded) tell('info', texts.discarded);
    forgetTask(task);
  };
  const links = [
    { text: t(texts.insert), onclick: insert },
    { text: t(texts.discard), onclick: discard, style: { color: 'var(--color-text-3)' } },
  ];
  const key = `ai-offer-${crypto.randomUUID()}`;
  // Closing by itself neither settles nor forgets the task: its entry stays, and the project's
  // next page can go on with it.
  const onClose = () => useMessageStore().destroyMessage({ key, immediateClose: true });
  useMessageStore().pushMessage({
    key,
    type: 'warning',
    options: { duration: 0, keepAliveOnHover: true },
    contentNode: () => h(MessageEnhanceContent, { text: t(texts.missing), links, onClose }),
  });
}
