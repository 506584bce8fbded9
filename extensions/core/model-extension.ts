import { markRaw, shallowReactive, type Component } from 'vue';
import type { Contexts } from '@/devices/extension/contexts';
import type { DeviceExtension, Scope, Values } from '@/project/device-extension';
import { LASER_SCOPES } from '@/protocol/element-parameters';
import { MachineType, PROCESSING_EVENT } from '@/protocol/processing';
import { BatchFill } from './batch-fill';
import { MachineExtension } from './machine-extension';
import type { Model } from './model';
import texts from './texts';
import DeviceSetting from './ui/device-setting.vue';
import FirmwareUpdate from './ui/firmware-update.vue';
import ProcessingDataForm from './ui/processing-data-form.vue';
import ProcessingModeForm from './ui/processing-mode-form.vue';
import StartsItself from './ui/starts-itself.vue';
import WalkBorderSettings from './ui/walk-border-settings.vue';

/** The package of a model: what all our machines do, with its own abilities and limits. */
export const extensionOf = (model: Model) => {
  const isLaser = model.config.machineType === MachineType.LASER;
  return class extends MachineExtension {
    /** For the forms. */
    readonly model = model;
    override readonly lang = texts;
    override readonly deviceDataValues = model.deviceValues;
    override readonly elementDataValues = model.elementValues;
    override readonly processingModes = model.modes;
    override readonly processingTypes = model.types;
    override readonly hasRotaryAttachmentCatch = model.hasRotaryAttachmentCatch === true;
    /** No beam that nobody has asked for. */
    override readonly walkBorderData: DeviceExtension['walkBorderData'] = shallowReactive({
      mode: 'RECT',
      power: 0,
      speed: model.config.travelSpeed,
    });
    override readonly ui: DeviceExtension['ui'] = markRaw({
      DeviceSetting,
      ProcessingDataForm,
      ProcessingModeForm,
      WalkBorderSettings,
    });

    readonly batchFill = model.config.hasCamera ? new BatchFill(this) : undefined;
    readonly firmware = { ui: markRaw(FirmwareUpdate) };

    constructor(contexts: Contexts) {
      super(contexts, model.config);
    }

    override queryProcessingRightSideBarCom(status: PROCESSING_EVENT): Component | undefined {
      return status === PROCESSING_EVENT.BEFORE_START ? StartsItself : undefined;
    }

    readonly isNonLaser = () => !isLaser;
    /** What has no beam has neither power nor passes. */
    readonly getPowerScope = isLaser ? () => LASER_SCOPES.power : undefined;
    readonly getRepeatScope = isLaser ? () => LASER_SCOPES.repeat : undefined;
    readonly parameterScopes = isLaser ? LASER_SCOPES : {};

    override getSpeedScope(deviceValues: Values, elementValues: Values): Scope {
      return model.speedScope?.(deviceValues, elementValues) ?? {};
    }
  };
};
