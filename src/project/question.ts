import { useProjectState } from './stores/project-state';
import type { ConfirmComp } from './stores/project/state';

export type Answer = 'yes' | 'no' | 'cancel';

/**
 * Shows a question in the project's one dialog, or none. Whoever still waits for an answer to the one before hears
 * "cancel": a save that waited for ever would keep all later ones away.
 */
export function showQuestion(question: ConfirmComp): void {
  const state = useProjectState();
  const before = state.confirmComp;
  state.confirmComp = question;
  if (before.show) before.confirm?.cancel?.();
}

/** The question goes with its answer. */
export function ask(question: Omit<ConfirmComp, 'show' | 'confirm'>): Promise<Answer> {
  const state = useProjectState();
  return new Promise(resolve => {
    const answer = (given: Answer) => () => {
      if (state.confirmComp === own) state.confirmComp = { show: false };
      resolve(given);
    };
    const own = {
      ...question,
      show: true,
      confirm: { yes: answer('yes'), no: answer('no'), cancel: answer('cancel') },
    };
    showQuestion(own);
  });
}
