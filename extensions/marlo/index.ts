import { MachineType, PROCESSING_MODE, PROCESSING_TYPE } from '@/protocol/processing';
import { MACHINE_LIMITS } from '@/protocol/machine-commands';
import { laserFields, laserType, laserValues, planningFields, planningValues } from '../core/laser-settings';
import { defineModel } from '../core/model';
import { extensionOf } from '../core/model-extension';
import { createGuide } from './guide';

const { LASER_PLANE, LASER_CYLINDER, CURVE_PROCESS, LASER_CONVEYOR_FEEDER, RELIEF_PROCESS, SCREEN_PRINT } =
  PROCESSING_MODE;
const { BATCH_PROCESS_VARIABLES } = PROCESSING_MODE;
const { area, acceleration, travelSpeed } = MACHINE_LIMITS.Marlo;

const FLAT = [LASER_PLANE, LASER_CONVEYOR_FEEDER, BATCH_PROCESS_VARIABLES];
const ROUND = [LASER_CYLINDER, CURVE_PROCESS];
const material = { material: 0, thickness: null };
/** A stronger head cuts faster, but nothing moves faster than this and still burns evenly. */
const FASTEST = { drawing: 250, scanning: 400 };

/** A desktop laser with heads of 10 and 20 watts. */
const marlo = defineModel({
  config: {
    id: 'Marlo',
    productID: 'Marlo',
    machineType: MachineType.LASER,
    defaultPower: 10,
    canSwitchPower: true,
    defaultDeviceMode: LASER_PLANE,
    processingArea: { base: area },
    acceleration,
    travelSpeed,
    framingLight: 5,
    supportUrls: {
      guide: '/doc/marlo/introduction',
      material: '/doc/marlo/materials',
      updateLog: '/doc/marlo/plug-in',
    },
    modeMsgTip: {},
    guideConfig: createGuide(),
    process: {
      processingStateMap: {},
      enableRepeatProcess: { [LASER_PLANE]: true, [LASER_CYLINDER]: true, [CURVE_PROCESS]: true },
    },
    countTime: true,
    hasCamera: true,
    supportIdentityMaterial: true,
    embossmentShapeType: true,
  },
  modes: [
    { value: LASER_PLANE, label: 'ext.mode.plane', icon: 'mode-plane', image: LASER_PLANE },
    { value: LASER_CYLINDER, label: 'ext.mode.cylinder', icon: 'mode-cylinder', image: 'CYLINDER_ROLLER' },
    { value: CURVE_PROCESS, label: 'ext.mode.curve', icon: 'mode-curve', image: CURVE_PROCESS },
    {
      value: BATCH_PROCESS_VARIABLES,
      label: 'v2_2.variables_included_batch',
      icon: 'app-batch-design',
      image: 'BATCH_PROCESS_VAR',
    },
    {
      value: LASER_CONVEYOR_FEEDER,
      label: 'ext.mode.conveyor',
      tooltips: 'ext.mode.conveyor_tip',
      icon: 'mode-conveyor',
      image: LASER_CONVEYOR_FEEDER,
    },
    { value: RELIEF_PROCESS, label: 'ext.mode.relief', icon: 'mode-relief', image: RELIEF_PROCESS },
    { value: SCREEN_PRINT, label: 'ext.mode.screen_print', icon: 'mode-screen-print', image: SCREEN_PRINT },
  ],
  types: [
    laserType(PROCESSING_TYPE.VECTOR_ENGRAVING, [...FLAT, ...ROUND]),
    laserType(PROCESSING_TYPE.FILL_VECTOR_ENGRAVING, [...FLAT, ...ROUND, SCREEN_PRINT]),
    laserType(PROCESSING_TYPE.VECTOR_CUTTING, FLAT),
    laserType(PROCESSING_TYPE.BITMAP_ENGRAVING, [...FLAT, ...ROUND, SCREEN_PRINT]),
    laserType(PROCESSING_TYPE.RELIEF, [RELIEF_PROCESS]),
  ],
  elementValues: laserValues,
  elementFields: laserFields,
  deviceValues: {
    [LASER_PLANE]: { ...material, ...planningValues },
    [BATCH_PROCESS_VARIABLES]: { ...material, ...planningValues },
    [LASER_CYLINDER]: { ...material, rotaryAttachmentType: 'roller', diameter: null, perimeter: null },
    [CURVE_PROCESS]: { ...material, curve: null },
    [LASER_CONVEYOR_FEEDER]: { ...material, ...planningValues },
    [RELIEF_PROCESS]: material,
    [SCREEN_PRINT]: material,
  },
  deviceFields: {
    [LASER_PLANE]: planningFields,
    [BATCH_PROCESS_VARIABLES]: planningFields,
    [LASER_CYLINDER]: ['catchMode'],
    [LASER_CONVEYOR_FEEDER]: planningFields,
  },
  deviceRules: { [LASER_CYLINDER]: ['catchMode'] },
  hasRotaryAttachmentCatch: true,
  speedScope: (_, { processingType }) => ({
    min: 1,
    max: laserType(processingType, []).isFill ? FASTEST.scanning : FASTEST.drawing,
  }),
});

export const Ext = extensionOf(marlo);
