/*
 * Lists the serial ports once, when the component that uses it is mounted.
 */
import { onMounted, ref } from 'vue';
import { deviceService } from '@/platform/bridge';
import { logger } from '@/platform/logger';

/** The computer's serial ports, to choose from. */
export function useSerialPorts() {
  const ports = ref<{ label: string; value: string }[]>([]);
  const isListing = ref(true);

  onMounted(async () => {
    try {
      // Without a device service the list is simply empty.
      const found = ((await deviceService?.serial.list(false)) ?? []) as { path: string }[];
      ports.value = found.map(({ path }) => ({ label: path, value: path }));
    } catch (error) {
      logger.error('=> serial ports', error);
    } finally {
      // Also reached after an error, so the wait ends with an empty list instead of lasting
      // forever.
      isListing.value = false;
    }
  });

  return { ports, isListing };
}
