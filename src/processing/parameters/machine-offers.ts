import { deepCopy } from '@/canvas/model/deep-copy';
import { activeBlockOf, type ElementParameters, type TypeParameters } from '@/protocol/element-parameters';
import { OFFICIAL_MATERIAL_CHANNEL, type Material } from '@/protocol/materials';
import { MATERIAL_PLAN_TYPE, MaterialType, PROCESSING_MODE, PROCESSING_TYPE } from '@/protocol/processing';
import type { DeviceExtension, ProcessingTypeDescriptor, Values } from '@/project/device-extension';
import { resetLaserConveyorFeederRepeat, updateParameterRanges, type RangeRule } from './parameter-ranges';
import { imageTypeOf, pickKnown, type ElementDefaults, type ImageType } from './records';
import { alike } from './set-aside';
import { settle, takeAdvice, type Advice } from './whose-value';

/** What the machine offers for each way of processing: its types, their first values, and how far these may go. */
export class MachineOffers {
  constructor(readonly ext: DeviceExtension) {}

  // ---- modes

  get defaultMode(): string {
    return this.ext.config.defaultDeviceMode ?? PROCESSING_MODE.LASER_PLANE;
  }

  hasMode(mode = ''): boolean {
    const { deviceDataValues, processingModes } = this.ext;
    return Boolean(deviceDataValues[mode]) && processingModes.some(({ value }) => value === mode);
  }

  /** What a canvas in this mode begins with. */
  defaultDeviceValues(mode: string): Values {
    return deepCopy(this.ext.deviceDataValues[mode] ?? {});
  }

  // ---- ways of processing

  getProcessingTypes(query: Parameters<DeviceExtension['getProcessingTypes']>[0]): ProcessingTypeDescriptor[] {
    return this.ext.getProcessingTypes(query);
  }

  findType(processingType: string, mode?: string): ProcessingTypeDescriptor | undefined {
    return this.getProcessingTypes({ mode }).find(({ value }) => value === processingType);
  }

  getDefaultProcessingType(mode: string, imageType: ImageType, isFill = false, former?: string): string {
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
    const { elementDataValues: values } = this.ext;
    return (typeof values === 'function' ? values.call(this.ext) : values) ?? {};
  }

  /** One way of processing as the machine begins with it. */
  plainRecord(type: string): TypeParameters {
    const customize = deepCopy(this.getDefaultElementValues()[type] ?? {});
    return { materialType: MaterialType.CUSTOMIZE, planType: this.getDefaultPlanType(type), parameter: { customize } };
  }

  // ---- what a material recommends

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

  /** What a material says about parameters as they are, if it does. */
  recommend(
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

  /** Takes over what a material recommends. False when it says nothing. */
  follow(...request: Parameters<MachineOffers['recommend']>): boolean {
    const advice = this.recommend(...request);
    if (advice) takeAdvice(request[2], advice);
    return advice !== undefined;
  }

  // ---- how far values may go

  /** After a change of what an element's values are made of. */
  settle({ data }: ElementParameters): void {
    const defaults = this.getDefaultElementValues();
    for (const [type, record] of Object.entries(data)) settle(record, defaults[type]);
  }

  /** Brings an element's values into what can be done with it. */
  fit(deviceValues: Values, element: ElementParameters): void {
    resetLaserConveyorFeederRepeat(deviceValues, element);
    this.normalizeProcessingParameters(deviceValues, element);
  }

  normalizeProcessingParameters(deviceValues: Values, element: ElementParameters): void {
    const { ext } = this;
    const { power: roundPower = Math.round } = ext.config.processingValidator ?? {};
    const isOffered =
      this.getProcessingTypes({ mode: deviceValues.mode, imageType: imageTypeOf(element.type) }).length > 0;
    updateParameterRanges(deviceValues, element, [
      { parameter: 'speed', scope: isOffered ? ext.getSpeedScope.bind(ext) : undefined },
      { parameter: 'power', scope: ext.getPowerScope?.bind(ext), validate: roundPower },
      { parameter: 'powerMinMaxRange', scope: ext.getPowerScope?.bind(ext), isOptional: true },
      { parameter: 'cuttingDropValue', scope: ext.getCuttingDropValueScope.bind(ext) },
      { parameter: 'repeat', scope: ext.getRepeatScope?.bind(ext) },
      ...Object.entries(ext.parameterScopes ?? {}).map(([parameter, scope]): RangeRule => {
        return { parameter, scope: () => scope, isOptional: true };
      }),
    ]);
  }
}
