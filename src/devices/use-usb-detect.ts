import { ref } from 'vue';

const status = ref('');

/** What the USB watcher reported last, "add" after a machine was plugged in. */
export function useUsbDetect() {
  const setStatus = (value: string) => {
    status.value = value;
  };
  return { status, setStatus };
}
