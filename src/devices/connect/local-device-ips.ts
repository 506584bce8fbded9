import { useStorage } from '@vueuse/core';
import { defineStore } from 'pinia';
import { computed } from 'vue';
import type { MachineInfo } from '@/bridge/device-types';
import { deviceService } from '@/platform/bridge';

export interface KnownAddress {
  ip: string;
  extId?: string;
  name?: string;
  /** A machine answered there at the last check. */
  avaliable: boolean;
  lastTime: number;
}

/** Addresses of machines that were connected by address. Developers switch it on. */
export const useLocalDeviceIpsStore = defineStore('localDeviceIps', () => {
  const canActive = useStorage('ACTIVE_LOCAL_DEVICE_IPS_CACHE', false);
  const entries = useStorage<KnownAddress[]>('LOCAL_DEVICE_IPS_CACHE', []);

  const answers = (ip: string) =>
    deviceService.net.getInfoByIp(ip).then(
      info => Boolean(info),
      () => false,
    );

  return {
    canActive,
    avaliableIps: computed(() =>
      [...entries.value].sort(
        (one, other) => Number(other.avaliable) - Number(one.avaliable) || other.lastTime - one.lastTime,
      ),
    ),
    add({ ip, extId, name }: MachineInfo): void {
      if (!canActive.value || !ip) return;
      const known = entries.value.find(entry => entry.ip === ip);
      if (known) known.lastTime = Date.now();
      else entries.value.push({ ip, extId, name, avaliable: true, lastTime: Date.now() });
    },
    remove(ip: string): void {
      if (canActive.value) entries.value = entries.value.filter(entry => entry.ip !== ip);
    },
    async refreshDeviceIps(): Promise<void> {
      if (!canActive.value) return;
      const checked = await Promise.all(entries.value.map(async ({ ip }) => [ip, await answers(ip)] as const));
      const results = new Map(checked);
      entries.value = entries.value.map(entry => ({ ...entry, avaliable: results.get(entry.ip) ?? entry.avaliable }));
    },
  };
});
