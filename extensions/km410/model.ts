import type { ProcessingTypeDescriptor } from '@/project/device-extension';
import { MACHINE_LIMITS } from '@/protocol/machine-commands';
import { MachineType, PROCESSING_MODE } from '@/protocol/processing';
import { defineModel } from '../core/model';

const { LASER_PLANE } = PROCESSING_MODE;
const APPAREL_PRINT = 'APPAREL_PRINT';
const { area, acceleration, travelSpeed } = MACHINE_LIMITS.KM410;

export const printing: ProcessingTypeDescriptor = {
  value: APPAREL_PRINT,
  label: 'device.processing_type.apparel_print',
  modes: [LASER_PLANE],
  imageType: 'VECTOR',
  color: '',
};

/** Prints coloured pictures on film for garments, with white ink below them. */
export const printer = defineModel({
  config: {
    id: 'KM410',
    productID: 'KM410',
    machineType: MachineType.PRINT,
    defaultPower: 0,
    defaultDeviceMode: LASER_PLANE,
    processingArea: { base: area },
    acceleration,
    travelSpeed,
    supportUrls: {
      guide: '/doc/km410/introduction',
      material: '/doc/km410/films',
      updateLog: '/doc/km410/plug-in',
    },
    modeMsgTip: {},
    guideConfig: false,
    process: { processingStateMap: {}, enableRepeatProcess: { [LASER_PLANE]: true } },
  },
  modes: [{ value: LASER_PLANE, label: 'ext.mode.print', icon: 'mode-plane', image: LASER_PLANE }],
  types: [printing],
  elementValues: { [APPAREL_PRINT]: {} },
  elementFields: {},
  deviceValues: {
    [LASER_PLANE]: {
      material: 0,
      frameWidth: 356,
      frameHeight: 460,
      dpiAndPassNum: '720_1200_8',
      direction: 1,
      whiteInkLayer: 'fill',
      whiteInkShrink: 0,
      feathering: 100,
      colorOfInkVolume: 1,
      whilehithOfInkVolume: 0.75,
      optionalIccFileName: 'default',
      renderingIntent: 'PERCEPTION',
    },
  },
  deviceFields: {},
});
