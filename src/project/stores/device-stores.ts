import { defineStore } from 'pinia';
import { reactive, ref, shallowRef } from 'vue';
import { EDIT_MODE, SUB_EDIT_MODE } from '@/canvas/enums';
import { logger } from '@/platform/logger';
import { neighbours } from '../neighbours';
import { useEditorState } from './editor-state';

export const ARRANGE_MENU_KEYS = {
  ARRANGE_LAYER_TOP: 'TOP',
  ARRANGE_LAYER_DOWN: 'DOWN',
  ARRANGE_LAYER_UP: 'UP',
  ARRANGE_LAYER_END: 'END',
  ARRANGE_ALIGN_LEFT: 'alignToLeft',
  ARRANGE_ALIGN_VERTICAL_CENTER: 'alignToVerticalCenter',
  ARRANGE_ALIGN_RIGHT: 'alignToRight',
  ARRANGE_ALIGN_TOP: 'alignToTop',
  ARRANGE_ALIGN_HORIZONTAL_CENTER: 'alignToHorizontalCenter',
  ARRANGE_ALIGN_BOTTOM: 'alignToBottom',
  ARRANGE_ALIGN_CENTER: 'alignCenter',
  ARRANGE_ALIGN_HORIZONTAL_DISTRIBUTE: 'horizontalDistribute',
  ARRANGE_ALIGN_VERTICAL_DISTRIBUTE: 'verticalDistribute',
  ARRANGE_REFLECT_HORIZONTAL: 'flipX',
  ARRANGE_REFLECT_VERTICAL: 'flipY',
} as const;

const SIDES = [
  'alignToLeft',
  'alignToVerticalCenter',
  'alignToRight',
  'alignToTop',
  'alignToHorizontalCenter',
  'alignToBottom',
];
const ORDER = ['TOP', 'DOWN', 'UP', 'END'];
const FLIPS = ['flipX', 'flipY'];

/** Which entries of the arrange menu stay usable while something is edited inside an element. */
export const useEditCapStore = defineStore('editingCapabilities', () => {
  const capabilities = ref<Record<string, string[]>>({
    VECTOR_ADD: [],
    VECTOR_EDITOR: SIDES,
    BITMAP_MASK: [],
    TEXT_EDIT: [...ORDER, ...SIDES, 'alignCenter', ...FLIPS],
    COMPOUND_PATH_EDIT: [...SIDES, 'alignCenter', ...FLIPS, 'horizontalDistribute', 'verticalDistribute'],
  });

  function currentMode(): string | undefined {
    const { opMode, subOpMode, subOpModeOtherData } = useEditorState();
    const isAdding = subOpModeOtherData?.mode === 'ADD';
    if (subOpMode === SUB_EDIT_MODE.VECTOR_EDITOR && !isAdding) return 'VECTOR_EDITOR';
    if (isAdding) return 'VECTOR_ADD';
    if (opMode === EDIT_MODE.BITMAP_MASK) return 'BITMAP_MASK';
    if (subOpMode === SUB_EDIT_MODE.TEXT_EDIT) return 'TEXT_EDIT';
    return subOpMode === SUB_EDIT_MODE.COMPOUND_PATH_EDIT ? 'COMPOUND_PATH_EDIT' : undefined;
  }

  return {
    capabilities,
    /** Null lets the menu decide alone. */
    getEnabledByMenuKey(key: string): boolean | null {
      const mode = currentMode();
      return mode ? capabilities.value[mode].includes(key) : null;
    },
  };
});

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

/** Dialogs that machine packages open by name. */
export const useModalStore = defineStore('modalStore', () => ({
  autoFocusRemainModalVisible: ref(false),
  extendInstallCalibrationModalVisible: ref(false),
  batchProcessStepModalVisible: ref(false),
  batchProcessFillModalVisible: ref(false),
  flameFalseDetectedModalVisible: ref(false),
  screenImageProcessingModalVisible: ref(false),
}));

const defaultLiner = () => ({ colNum: 2, colSpace: 1, rowNum: 2, rowSpace: 1 });
const defaultRadial = () => ({ x: 0, y: 0, copies: 8, start: 0, end: 360, step: 45, rotateSelf: true });

/** Parameters of the array tools. */
export const useBatchCreateStore = defineStore('batchCreateStore', () => {
  const liner = ref(defaultLiner());
  const radial = ref(defaultRadial());
  /** The centre follows the selection. */
  function updateRadialCenter(): void {
    const { x, y } = useEditorState().canvas?.selectedGroupBoundCenter ?? {};
    if (Number.isFinite(x) && Number.isFinite(y)) Object.assign(radial.value, { x, y });
  }
  return {
    liner,
    radial,
    updateRadialCenter,
    resetBatchCreateLinerAttrs(): void {
      liner.value = defaultLiner();
    },
    resetBatchCreateRadialAttrs(): void {
      radial.value = defaultRadial();
      updateRadialCenter();
    },
  };
});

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

const nothing = (): void => {};
const switchState = reactive({ visible: false });

/** The question whether the project moves to another machine. */
export const switchExtConfirm = {
  type: 'extId' as 'extId' | 'power',
  handler: { confirm: nothing, cancel: nothing },
  listener: nothing as (visible: boolean) => void,
  get visible(): boolean {
    return switchState.visible;
  },
  set visible(visible: boolean) {
    switchState.visible = visible;
    this.listener(visible);
  },
};

export const MATERIAL_CR_KEY = 'material-cr';
export const MATERIAL_CR_UN_SUPPORT_DEVICE_KEY = 'material-cr-unsupport-device';
export const MATERIAL_QR_KEY = 'material-qr';
export const MATERIAL_QR_UN_SUPPORT_DEVICE_KEY = 'material-qr-unsupport-device';
export const MATERIAL_IDENTITY_LOADING_KEY = 'material_identity_loading_key';
