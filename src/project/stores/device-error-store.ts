import { defineStore } from 'pinia';
import { ref, shallowRef } from 'vue';
import { logger } from '@/platform/logger';

export interface DeviceError {
  code?: string | number;
  [field: string]: unknown;
}

/** Errors of the machine, shown one at a time. */
export const useDeviceErrorStore = defineStore('deviceErrorStore', () => {
  const visible = ref(false);
  const errorModalList = shallowRef<DeviceError[]>([]);
  const errorIgnoreList = ref<(string | number)[]>([]);

  function addErrorModalList(record: DeviceError): void {
    if (errorModalList.value.some(({ code }) => code === record.code)) return;
    errorModalList.value = [record, ...errorModalList.value];
    logger.info('=> device error', record);
  }

  return {
    visible,
    errorModalList,
    errorIgnoreList,
    addErrorModalList,
    pushDeviceError(record: DeviceError): void {
      const { code } = record;
      if (code === undefined || code === '' || errorIgnoreList.value.includes(code)) return;
      addErrorModalList(record);
      visible.value = true;
    },
    delErrorModalList(): void {
      errorModalList.value = errorModalList.value.slice(1);
    },
    delDeviceError(code: string | number): void {
      errorModalList.value = errorModalList.value.filter(record => record.code !== code);
    },
    addErrorIgnoreList(code: string | number): void {
      if (code !== '' && !errorIgnoreList.value.includes(code)) errorIgnoreList.value.push(code);
    },
    setModalVisible(shown: boolean): void {
      visible.value = shown;
    },
  };
});
