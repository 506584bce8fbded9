import { defineStore } from 'pinia';
import { shallowRef } from 'vue';

interface SwitchQuestion {
  /** In which the other machine differs. */
  type: 'extId' | 'power';
  confirm(): void;
  cancel(): void;
}

/** Whether the project moves to a machine that needs other parameters. One question at a time, the last one counts. */
export const useSwitchExtConfirm = defineStore('switchExtConfirm', () => {
  const question = shallowRef<SwitchQuestion>();
  return {
    question,
    ask(asked: SwitchQuestion): void {
      question.value = asked;
    },
    answer(isConfirmed: boolean): void {
      const asked = question.value;
      question.value = undefined;
      if (isConfirmed) asked?.confirm();
      else asked?.cancel();
    },
  };
});
