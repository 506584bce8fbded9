import { computed, reactive, ref, shallowRef } from 'vue';
import { CONNECT_TYPE } from '@/protocol/processing';
import { byLastUse } from '@/project/last-used';
import { neighbours } from '@/project/neighbours';
import type { DeviceExtension, DeviceInfo, Values } from '@/project/device-extension';
import { ExtManager } from '../extension/ext-manager';
import type { UsedDeviceRecord } from '../used-devices';
import { calcInstanceId, usedKeyOf } from './instance-id';

/** What a machine has reported last, by instance id. */
export type StatusRecord = Partial<DeviceInfo> & {
  status?: unknown;
  isInProcessing?: boolean;
  isInTjProcessing?: boolean;
  hasUploadGcode?: boolean;
};

export interface SwitchEntry extends UsedDeviceRecord {
  extId: string;
}

const orderedPower = (power: UsedDeviceRecord['power']) =>
  Array.isArray(power) ? [...power].sort((one, other) => other - one).join(',') : power;

/** What the project's view knows of its machines. Packages stay outside, raw: their own reactive data is enough. */
export function createConnectorState() {
  const currentInstanceId = ref('');
  const data = reactive<Record<string, StatusRecord>>({});
  const usedDevices = shallowRef<Record<string, UsedDeviceRecord>>({});

  const extOf = (instanceId: string): DeviceExtension | undefined =>
    instanceId ? ExtManager.ext(instanceId) : undefined;
  const ext = computed(() => extOf(currentInstanceId.value));

  function getCurrentDataById(instanceId: string): (StatusRecord & Values) | undefined {
    const record = data[instanceId];
    const { config } = extOf(instanceId) ?? {};
    return record && { ...record, guideUrl: config?.supportUrls.guide, guideConfig: config?.guideConfig };
  }
  const currentData = computed(() =>
    currentInstanceId.value ? (getCurrentDataById(currentInstanceId.value) ?? {}) : undefined,
  );
  const deviceInfo = computed<StatusRecord & Values>(() => currentData.value ?? {});

  const connected = () => Object.entries(data).filter(([instanceId]) => extOf(instanceId)?.connected);

  /** Other machines than the current one, the last used first. Those that have no package now stay hidden. */
  const switchDevice = computed<SwitchEntry[]>(() =>
    Object.entries(usedDevices.value)
      .filter(([key]) => key !== usedKeyOf(currentInstanceId.value))
      .map(([key, record]) => {
        const extId = key.split(':')[0];
        const power = orderedPower(record.power) as UsedDeviceRecord['power'];
        return { ...record, extId, power, instanceId: calcInstanceId({ extId, snCode: record.snCode, power }) };
      })
      .filter(({ extId }) => ExtManager.isInstalled(extId))
      .sort(byLastUse),
  );

  return {
    currentInstanceId,
    data,
    usedDevices,
    ext,
    currentData,
    deviceInfo,
    switchDevice,
    getCurrentDataById,
    getExtById: extOf,
    connectVisible: ref(false),
    connectDeviceModalVisible: ref(false),
    processSettingEntranceVisible: ref(false),
    versionMatchConfig: ref<ReturnType<DeviceExtension['updateVersionMatchConfig']>>({}),
    extId: computed(() => deviceInfo.value.extId),
    dataSource: computed(() => (currentInstanceId.value ? neighbours.job.DataSourceManage?.dataSource : undefined)),
    isTjDevice: computed(() => deviceInfo.value.isTjDevice === true),
    wifiConnect: computed(() => deviceInfo.value.type === CONNECT_TYPE.WIFI),
    currentPower: computed(() => deviceInfo.value.power || ext.value?.config.defaultPower || 0),
    isEmptyDevice: computed(() => !currentInstanceId.value),
    /** Of the machines that work with this view. */
    connectIdentityList: computed(() => connected().flatMap(([, { connectIdentity }]) => connectIdentity || [])),
    isUpdatingFirmware: computed(() =>
      Object.keys(data).some(instanceId => extOf(instanceId)?.reactiveData.isUpdatingFirmware === true),
    ),
    hasProcessing: computed(() =>
      connected().some(([, { hasUploadGcode, isInProcessing }]) => hasUploadGcode && isInProcessing),
    ),
  };
}

export type ConnectorState = ReturnType<typeof createConnectorState>;
