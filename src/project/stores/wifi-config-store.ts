import { defineStore } from 'pinia';
import { ref } from 'vue';
import { logger } from '@/platform/logger';
import { neighbours } from '../neighbours';

/** The network that a machine is to join. */
export const useWifiConfigStore = defineStore('wifiConfigStore', () => {
  const loading = ref(false);
  const wifiList = ref<{ label: string; value: string; level: number }[]>([]);
  const wifiName = ref('');
  const wifiPwd = ref('');
  return {
    loading,
    wifiList,
    wifiName,
    wifiPwd,
    async getWifiList(): Promise<void> {
      loading.value = true;
      try {
        const networks: { ssid: string; level: number }[] = (await neighbours.device.ext?.apis?.listWifi?.()) ?? [];
        wifiList.value = networks.map(({ ssid, level }) => ({ label: ssid, value: ssid, level }));
        wifiName.value = wifiList.value[0]?.value ?? '';
      } catch (error) {
        logger.error('=> Wi-Fi list', error);
      } finally {
        loading.value = false;
      }
    },
    async configWifi(): Promise<boolean> {
      const configure = neighbours.device.ext?.apis?.configWifi;
      if (!configure) return false;
      try {
        return !((await configure({ data: { username: wifiName.value, passwd: wifiPwd.value } })) instanceof Error);
      } catch (error) {
        logger.error('=> Wi-Fi set-up', error);
        return false;
      }
    },
  };
});
