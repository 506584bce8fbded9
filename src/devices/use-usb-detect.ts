import { shallowRef, triggerRef } from 'vue';

const status = shallowRef('');

/** What the USB watcher reported last, "add" after a machine was plugged in. */
export function useUsbDetect() {
  const setStatus = (value: string) => {
    status.value = value;
    // Two machines plugged in one after the other are two events with one name.
    triggerRef(status);
  };
  return { status, setStatus };
}
