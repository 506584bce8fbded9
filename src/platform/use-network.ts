import { useOnline } from '@vueuse/core';
import { effectScope, type Ref } from 'vue';

let isOnline: Readonly<Ref<boolean>> | undefined;

/** Whether the computer has a network connection. One listener serves the whole page, for as long as it lives. */
export function useNetwork(): { isOnline: Readonly<Ref<boolean>> } {
  isOnline ??= effectScope(true).run(() => useOnline())!;
  return { isOnline };
}
