import { computed, ref, watch } from 'vue';
import type { Connection } from '@/bridge/device-types';
import type { Contexts } from '@/devices/extension/contexts';

const LOOK_EVERY = 2000;

/** Where a machine without firmware waits: at its last port, or, when that has gone, where the user says. */
export function useBoardPort({ deviceContext }: Contexts, lastPort: () => string | undefined) {
  const { deviceService, logger } = deviceContext;
  const found = ref<string[]>();
  const chosen = ref('');
  /** Other machines answer there, which must not be written over. */
  const taken = ref<string[]>([]);

  async function look(): Promise<void> {
    const ports = (await deviceService.serial.list(false)) as { path: string }[];
    const used = deviceService.getConnectList().map((one: Connection) => one.connectIdentity);
    // Whoever looks for the machine opens its port now and then.
    const isFree = (path: string) => !taken.value.includes(path) && (path === lastPort() || !used.includes(path));
    found.value = ports.map(({ path }) => path).filter(isFree);
  }
  const tryToLook = () => look().catch((error: unknown) => logger.warn('=> serial ports', error));
  watch(
    () => Boolean(lastPort()),
    (isWanted, _, onCleanup) => {
      taken.value = [];
      found.value = undefined;
      if (!isWanted) return;
      void tryToLook();
      const timer = setInterval(tryToLook, LOOK_EVERY);
      onCleanup(() => clearInterval(timer));
    },
    { immediate: true },
  );

  return {
    port: computed(() => [lastPort(), chosen.value].find(path => path && found.value?.includes(path))),
    /** What the user may choose from; nothing while there is no need. */
    choice: computed(() => (found.value?.includes(lastPort() ?? '') ? undefined : found.value)),
    chosen,
    /** Whether a machine answers there. Then the port isn't offered any more. */
    async isTaken(path: string): Promise<boolean> {
      const isUsed = Boolean(deviceService.serial.getUsingConnectById(path));
      if (!(await deviceService.serial.getInfo(path))) return false;
      if (!isUsed) await deviceService.closeConnect(path, true);
      taken.value.push(path);
      chosen.value = '';
      await tryToLook();
      return true;
    },
  };
}
