import { ref } from 'vue';

/** Which row of a list is being renamed. Whoever has come there by keys is led back to the list. */
export function useRenaming(goBack: () => void) {
  const renamed = ref<string>();
  let isByKeys = false;
  return {
    renamed,
    /** Also tells how a menu was opened, from which renaming may follow. */
    setByKeys(value: boolean): void {
      isByKeys = value;
    },
    endRenaming(): void {
      renamed.value = undefined;
      if (isByKeys) goBack();
      isByKeys = false;
    },
  };
}
