import { PROCESSING_MODE, PROCESSING_TYPE } from '@/protocol/processing';
import type { ProcessingTypeDescriptor, Values } from '@/project/device-extension';
import { BaseExtension } from '@/devices/extension/base-extension';
import type { Contexts } from '@/devices/extension/contexts';

const { LASER_PLANE, LASER_CYLINDER } = PROCESSING_MODE;
const { VECTOR_CUTTING, VECTOR_ENGRAVING, FILL_VECTOR_ENGRAVING, BITMAP_ENGRAVING } = PROCESSING_TYPE;

const type = (
  value: string,
  label: string,
  color: string,
  more: Partial<ProcessingTypeDescriptor> = {},
): ProcessingTypeDescriptor => ({
  value,
  label,
  color,
  isFill: false,
  imageType: 'VECTOR',
  modes: [LASER_PLANE, LASER_CYLINDER],
  keyParameter: ['power', 'speed', 'repeat'],
  ...more,
});

/** A laser without hardware: it offers what most do, and its job does what a test tells it. */
export class ScriptedMachine extends BaseExtension {
  override readonly deviceDataValues = {
    [LASER_PLANE]: { material: 0, thickness: null, lightSourceMode: 'auto' },
    [LASER_CYLINDER]: { material: 0, thickness: null, diameter: null, perimeter: null, rotaryAttachmentType: 'roller' },
  };
  override readonly elementDataValues: Record<string, Values> = {
    [VECTOR_CUTTING]: { power: 100, speed: 10, repeat: 1 },
    [VECTOR_ENGRAVING]: { power: 20, speed: 100, repeat: 1 },
    [FILL_VECTOR_ENGRAVING]: { power: 30, speed: 200, repeat: 1, density: 100 },
    [BITMAP_ENGRAVING]: { power: 30, speed: 200, repeat: 1, density: 100, bitmapMode: 'grayscale' },
  };
  override readonly processingModes = [
    { value: LASER_PLANE, label: 'device.processing_mode.laser_plane' },
    { value: LASER_CYLINDER, label: 'device.processing_mode.laser_cylinder' },
  ];
  override readonly processingTypes = [
    type(VECTOR_ENGRAVING, 'device.processing_type.line_engrave', '#00befe'),
    type(VECTOR_CUTTING, 'device.processing_type.line_cut', '#ff0000', { modes: [LASER_PLANE] }),
    type(FILL_VECTOR_ENGRAVING, 'device.processing_type.fill_engrave', '#333333', { isFill: true }),
    type(BITMAP_ENGRAVING, 'device.processing_type.engrave', '#333333', { isFill: true, imageType: 'BITMAP' }),
  ];
  override getSpeedScope(_device: Values, { processingType }: Values) {
    return { min: 1, max: processingType === VECTOR_CUTTING ? 100 : 400 };
  }
}

export const createMachine = (productID = 'Marlo'): ScriptedMachine =>
  new ScriptedMachine(
    { appContext: {}, deviceContext: {} } as Contexts,
    {
      id: productID,
      productID,
      machineType: 'LASER',
      defaultPower: 20,
      defaultDeviceMode: LASER_PLANE,
      processingArea: { base: { width: 400, height: 300 } },
      supportUrls: {},
      process: { processingStateMap: {}, enableRepeatProcess: {} },
    } as never,
  );
