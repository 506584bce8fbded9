import { activeBlockOf, type ElementParameters, type TypeParameters } from '@/protocol/element-parameters';
import { OFFICIAL_MATERIAL_CHANNEL, type Material } from '@/protocol/materials';
import { MATERIAL_PLAN_TYPE, MaterialType, PROCESSING_MODE, PROCESSING_TYPE } from '@/protocol/processing';
import type { DeviceExtension, ProcessingTypeDescriptor, Values } from '@/project/device-extension';
import { ChangeNotice } from './change-notice';
import { resetLaserConveyorFeederRepeat, updateParameterRanges, type RangeRule } from './parameter-ranges';
import { imageTypeOf, pickKnown, type ElementDefaults } from './records';
import { alike } from './set-aside';
import { settle, takeAdvice, type Advice } from './whose-value';

export type MaterialHooks = Pick<
  DeviceExtension,
  'materialProcessDataParse' | 'beforeApplyMaterialDevicesValues' | 'afterApplyMaterial' | 'afterDisplayPlanTypeChange'
>;
type ScopeHook = DeviceExtension['getSpeedScope'];
type Validators = Record<string, (value: number) => number>;

/** What a machine offers, as its extension tells it. */
export interface DataSourceOptions {
  deviceValues: Record<string, Values>;
  elementValues: ElementDefaults | (() => ElementDefaults);
  getProcessingTypes: DeviceExtension['getProcessingTypes'];
  getSpeedScope?: ScopeHook;
  getCuttingDropValueScope?: ScopeHook;
  getPowerScope?: ScopeHook;
  getRepeatScope?: ScopeHook;
  parameterScopes?: DeviceExtension['parameterScopes'];
  defaultDeviceMode?: string;
  materialExtHook: Partial<MaterialHooks>;
}

const DEFAULT_VALIDATORS: Validators = { power: value => Math.round(value) };

/** What the machine offers for each way of processing: its types, their first values, and how far these may go. */
export abstract class MachineOffers extends ChangeNotice {
  processingModes: { value: string }[] | undefined;
  defaultDeviceValues!: Record<string, Values>;
  defaultElementValue!: DataSourceOptions['elementValues'];
  getProcessingTypes!: DataSourceOptions['getProcessingTypes'];
  getSpeedScope: ScopeHook | undefined;
  getCuttingDropValueScope: ScopeHook | undefined;
  getPowerScope: ScopeHook | undefined;
  getRepeatScope: ScopeHook | undefined;
  private parameterScopes: DeviceExtension['parameterScopes'];
  defaultDeviceMode!: string;
  materialExtHook!: Partial<MaterialHooks>;
  private validators = DEFAULT_VALIDATORS;

  constructor(options: DataSourceOptions) {
    super();
    this.takeHooks(options);
  }

  takeHooks(options: DataSourceOptions): void {
    this.defaultDeviceValues = options.deviceValues;
    this.defaultElementValue = options.elementValues;
    this.getProcessingTypes = options.getProcessingTypes;
    this.getSpeedScope = options.getSpeedScope;
    this.getCuttingDropValueScope = options.getCuttingDropValueScope;
    this.getPowerScope = options.getPowerScope;
    this.getRepeatScope = options.getRepeatScope;
    this.parameterScopes = options.parameterScopes;
    this.defaultDeviceMode = options.defaultDeviceMode ?? PROCESSING_MODE.LASER_PLANE;
    this.materialExtHook = options.materialExtHook;
  }

  /** None restores the default. */
  setProcessingValidator(validators?: Validators): void {
    this.validators = validators ?? DEFAULT_VALIDATORS;
  }

  getImageType(elementType?: string): 'BITMAP' | 'VECTOR' {
    return imageTypeOf(elementType);
  }

  getDefaultProcessingType(mode: string, imageType: 'BITMAP' | 'VECTOR', isFill = false, former?: string): string {
    const offered = this.getProcessingTypes({ mode, imageType });
    return (
      alike(offered, isFill, former)?.value ??
      (imageType === 'BITMAP' ? PROCESSING_TYPE.BITMAP_ENGRAVING : PROCESSING_TYPE.VECTOR_ENGRAVING)
    );
  }

  getDefaultPlanType(processingType: string): string {
    return this.findType(processingType)?.planType?.[0] ?? MATERIAL_PLAN_TYPE.OFFICIAL;
  }

  getDefaultElementValues(): ElementDefaults {
    const { defaultElementValue: values } = this;
    return (typeof values === 'function' ? values() : values) ?? {};
  }

  protected findType(processingType: string, mode?: string): ProcessingTypeDescriptor | undefined {
    return this.getProcessingTypes({ mode }).find(({ value }) => value === processingType);
  }

  /** What a type's own choice among a material's rows compares with. */
  getCurrentProcessing(record: TypeParameters | undefined, mode?: string): Values {
    return { materialType: record?.materialType, planType: record?.planType, mode, ...activeBlockOf(record) };
  }

  getRecommendParamValues(query: {
    processingType: string;
    processingData?: Record<string, Values[]>;
    planType: string;
    filterPlanTypeData: Values;
  }): { planType: string; data: Values } {
    const { processingType, processingData, planType, filterPlanTypeData } = query;
    let rows = processingData?.[processingType] ?? [];
    const filter = rows.length > 0 ? this.findType(processingType)?.filterPlanType : undefined;
    if (filter) rows = filter(rows, filterPlanTypeData);
    const row = rows.find(candidate => candidate.planType === planType) ?? rows[0];
    return row ? { planType: row.planType, data: row } : { planType, data: {} };
  }

  /** Takes over what a material recommends. False when it says nothing. */
  protected follow(...request: Parameters<MachineOffers['recommend']>): boolean {
    const advice = this.recommend(...request);
    if (advice) takeAdvice(request[2], advice);
    return advice !== undefined;
  }

  /** What a material says about parameters as they are, if it does. */
  protected recommend(
    material: Material | undefined,
    type: string,
    record: TypeParameters,
    change: { mode?: string; planType?: string; values?: Values } = {},
  ): Advice | undefined {
    if (!material?.id) return undefined;
    const { planType, data: row } = this.getRecommendParamValues({
      processingType: type,
      processingData: material.processingData as Record<string, Values[]> | undefined,
      planType: change.planType || record.planType || this.getDefaultPlanType(type),
      filterPlanTypeData: { ...this.getCurrentProcessing(record, change.mode), ...change.values },
    });
    const values = pickKnown(row, this.getDefaultElementValues()[type]);
    if (Object.keys(values).length === 0) return undefined;
    const isOfficial = material.channel === OFFICIAL_MATERIAL_CHANNEL;
    return { materialType: isOfficial ? MaterialType.OFFICIAL : row.id || MaterialType.CUSTOMIZE, planType, values };
  }

  /** After a change of what an element's values are made of. */
  protected settle({ data }: ElementParameters): void {
    const defaults = this.getDefaultElementValues();
    for (const [type, record] of Object.entries(data)) settle(record, defaults[type]);
  }

  /** Brings an element's values into what can be done with it. */
  protected fit(deviceValues: Values, element: ElementParameters): void {
    this.resetLaserConveyorFeederRepeat(deviceValues, element);
    this.normalizeProcessingParameters(deviceValues, element);
  }

  normalizeProcessingParameters(deviceValues: Values, element: ElementParameters): void {
    const hasTypes = () =>
      this.getProcessingTypes({ mode: deviceValues.mode, imageType: this.getImageType(element.type) }).length > 0;
    this.updateParameterRanges(deviceValues, element, [
      { parameter: 'speed', scope: this.getSpeedScope && hasTypes() ? this.getSpeedScope : undefined },
      { parameter: 'power', scope: this.getPowerScope, validate: this.validators.power },
      { parameter: 'powerMinMaxRange', scope: this.getPowerScope, isOptional: true },
      { parameter: 'cuttingDropValue', scope: this.getCuttingDropValueScope },
      { parameter: 'repeat', scope: this.getRepeatScope },
      ...Object.entries(this.parameterScopes ?? {}).map(([parameter, scope]): RangeRule => {
        return { parameter, scope: () => scope, isOptional: true };
      }),
    ]);
  }

  updateParameterRanges(deviceValues: Values, element: ElementParameters, rules: RangeRule[]): void {
    updateParameterRanges(deviceValues, element, rules);
  }

  resetLaserConveyorFeederRepeat(deviceValues: Values, element: ElementParameters): void {
    resetLaserConveyorFeederRepeat(deviceValues, element);
  }
}
