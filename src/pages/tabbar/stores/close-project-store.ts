import { defineStore } from 'pinia';
import { ref } from 'vue';
import type { SaveChoice } from '../tabs/tab-closer';

/** The question what becomes of changes when a project is closed. One is asked at a time. */
export const useCloseProjectStore = defineStore('closeProjectStore', () => {
  const isShown = ref(false);
  let settle: (choice: SaveChoice) => void = () => {};
  let last: Promise<unknown> = Promise.resolve();

  const show = () =>
    new Promise<SaveChoice>(resolve => {
      settle = resolve;
      isShown.value = true;
    });

  /** `prepare` runs when it's this question's turn. */
  function ask(prepare: () => unknown): Promise<SaveChoice> {
    const asked = last.then(prepare).then(show);
    last = asked.catch(() => {});
    return asked;
  }

  function answer(choice: SaveChoice): void {
    if (!isShown.value) return;
    console.log('=> close project', choice);
    isShown.value = false;
    settle(choice);
  }

  return { isShown, ask, answer };
});
