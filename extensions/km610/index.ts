import { MachineType, PROCESSING_MODE, PROCESSING_TYPE } from '@/protocol/processing';
import { MACHINE_LIMITS } from '../../simulator/machine/commands';
import { laserFields, laserType, laserValues, planningFields, planningValues } from '../core/laser-settings';
import type { Model } from '../core/model';
import { extensionOf } from '../core/model-extension';

const { LASER_PLANE } = PROCESSING_MODE;
const { VECTOR_CUTTING, VECTOR_ENGRAVING } = PROCESSING_TYPE;
const { area, acceleration, travelSpeed } = MACHINE_LIMITS.KM610;

/** Cuts sheets of metal; what it cuts away counts. */
const cutter: Model = {
  config: {
    ...{ id: 'KM610', productID: 'KM610', machineType: MachineType.LASER },
    ...{ defaultPower: 1200, defaultDeviceMode: LASER_PLANE },
    ...{ processingArea: { base: area }, acceleration, travelSpeed },
    supportUrls: {
      ...{ guide: '/doc/km610/introduction', material: '/doc/km610/materials', updateLog: '/doc/km610/plug-in' },
    },
    modeMsgTip: {},
    guideConfig: false,
    process: { processingStateMap: {}, enableRepeatProcess: { [LASER_PLANE]: true } },
    countTime: true,
  },
  modes: [{ value: LASER_PLANE, label: 'ext.mode.cut', icon: 'mode-plane', image: LASER_PLANE }],
  // What is new on its canvas is cut.
  types: [laserType(VECTOR_CUTTING, [LASER_PLANE]), laserType(VECTOR_ENGRAVING, [LASER_PLANE])],
  elementValues: {
    [VECTOR_CUTTING]: { ...laserValues[VECTOR_CUTTING], speed: 20, enableKerf: true, kerfDistance: 0.15 },
    [VECTOR_ENGRAVING]: laserValues[VECTOR_ENGRAVING],
  },
  elementFields: {
    [VECTOR_CUTTING]: laserFields[VECTOR_CUTTING],
    [VECTOR_ENGRAVING]: laserFields[VECTOR_ENGRAVING],
  },
  deviceValues: { [LASER_PLANE]: { material: 0, thickness: null, ...planningValues } },
  deviceFields: { [LASER_PLANE]: planningFields },
  speedScope: () => ({ min: 1, max: 150 }),
};

export const Ext = extensionOf(cutter);
