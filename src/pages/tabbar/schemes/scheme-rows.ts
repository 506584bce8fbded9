/*
 * Holds the shapes of row and bar buttons, a click tracker and a question dialog that is awaited
 * like a function call. The deletion question is that same dialog with fixed texts.
 */
import { NButton } from 'naive-ui';
import { h } from 'vue';
import { sensorsTrack } from '@/platform/analytics/usage-client';
import { t, type TextKey } from '@/texts';
import { useKvxModal } from '@/ui';
import type { ParamScheme } from '@/protocol/param-scheme';

export interface RowAction {
  key: string;
  icon: string;
  label: TextKey;
  tooltips?: TextKey;
  onClick: (scheme: ParamScheme) => unknown;
}

export interface BarAction {
  id: string;
  icon: string;
  title?: TextKey;
  onClick: () => unknown;
}

/**
 * An absent or empty type adds no key to the event, since spreading a falsy value adds nothing.
 */
export const trackButton = (elementId: string, type?: string) =>
  sensorsTrack('buttonClick', { elementId, ...(type && { type }) });

/** A question with two answers, of which only the green one is a yes. */
export const ask = (question: { title: TextKey; content: TextKey; no: TextKey; yes: TextKey }): Promise<boolean> =>
  new Promise(resolve => {
    const { title, content, no, yes } = question;
    // Called while the buttons are drawn, it returns the click handler. It resolves before
    // closing, so the real answer is in place before the dialog has left.
    const answer = (isYes: boolean) => () => {
      resolve(isYes);
      modal.destroy();
    };
    const modal = useKvxModal().create('dialog', {
      type: 'warning',
      trapFocus: false,
      title: t(title),
      content: t(content),
      action: () => [
        h(NButton, { onClick: answer(false) }, () => t(no)),
        h(NButton, { type: 'primary', onClick: answer(true) }, () => t(yes)),
      ],
      // Leaving without a button counts as no. After a button this call changes nothing, as a
      // promise settles only once.
      onAfterLeave: () => resolve(false),
    });
  });

export const askDeletion = () =>
  ask({
    title: 'device.user_defined.is_delete',
    content: 'device.user_defined.cant_be_restored',
    no: 'device.user_defined.think',
    yes: 'device.user_defined.confirm',
  });
