import { deepCopy } from '@/canvas/model/deep-copy';
import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import { activeBlockOf, type ElementParameters, type TypeParameters } from '@/protocol/element-parameters';
import { OFFICIAL_MATERIAL_CHANNEL, type Material } from '@/protocol/materials';
import {
  DATA_SOURCE_EVENTS,
  MATERIAL_PLAN_TYPE,
  MaterialType,
  PROCESSING_MODE,
  PROCESSING_TYPE,
} from '@/protocol/processing';
import type { DeviceExtension, ProcessingTypeDescriptor, Values } from '@/project/device-extension';
import { ChangeNotice } from './change-notice';
import { displayConfigOf } from './display-config';
import { resetLaserConveyorFeederRepeat, updateParameterRanges, type RangeRule } from './parameter-ranges';
import {
  imageTypeOf,
  MATERIAL_DEVICE_KEYS,
  pickKnown,
  toTenths,
  type DisplayConfig,
  type ElementDefaults,
  type ElementSummary,
  type LiveCanvasParameters,
  type StoredCanvasParameters,
} from './records';
import { alike, chooseWay, noteWanted, wantedWay } from './set-aside';
import { ownOf, settle, takeAdvice, type Advice } from './whose-value';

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

/** The canvases of a project, of which only this much is asked. */
export interface CanvasManager {
  canvasList: Map<string, QCanvas>;
  canvas?: QCanvas;
  getCanvas(id: string): QCanvas | undefined;
}

const DEFAULT_VALIDATORS: Validators = { power: value => Math.round(value) };

/** A change of these reaches the parameters of all elements. */
const FAR_REACHING = ['mode', 'material', 'rotaryAttachmentType', 'diameter', 'perimeter'];

/** Modes, device values and default records of all canvases. The classes above add what concerns single elements. */
export abstract class CanvasParameters extends ChangeNotice {
  data: Record<string, LiveCanvasParameters> = {};
  canvasManager: CanvasManager | undefined;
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

  protected readonly officialMaterials = new Map<string, Material>();
  private validators = DEFAULT_VALIDATORS;
  private currentId = '';
  private selection: ElementSummary[] = [];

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

  protected abstract setMaterial(material: Material): void;

  /** None restores the default. */
  setProcessingValidator(validators?: Validators): void {
    this.validators = validators ?? DEFAULT_VALIDATORS;
  }

  dispose(): void {
    this.removeAllListeners();
  }

  // ---- canvases

  get canvasId(): string {
    return this.currentId;
  }
  set canvasId(id: string) {
    if (!id) return;
    this.currentId = id;
    this.setCanvas(id);
  }

  setCanvas(id: string): void {
    this.data[id] ??= this.setDefaultCanvasData(id);
  }

  removeCanvas(id: string): void {
    delete this.data[id];
    this.officialMaterials.delete(id);
  }

  /** With a canvas's id as path, its whole record is replaced. */
  setCanvasData(path: string, value: unknown): void {
    const keys = Object.hasOwn(this.data, path) ? [path] : path.split('.');
    if (keys.includes('__proto__')) return;
    let target: Values = this.data;
    for (const key of keys.slice(0, -1)) target = target[key] ??= {};
    target[keys.at(-1)!] = value;
    this.noteChange(keys[0]);
  }

  getDeviceFormValues(canvasId = this.canvasId): Values {
    const { mode = '', data = {} } = this.data[canvasId] ?? {};
    return { ...data, mode };
  }

  get currentModeData(): Values {
    return this.data[this.canvasId]?.data ?? {};
  }

  get currentDeviceModeData(): Values {
    return this.getDeviceFormValues();
  }

  /** What the job is built from. */
  get currentDeviceData(): StoredCanvasParameters {
    const { mode, displays = {} } = this.data[this.canvasId] ?? {};
    for (const element of Object.values(displays)) this.resetLaserConveyorFeederRepeat({ mode }, element);
    return this.deviceDataFormatter(this.canvasId);
  }

  /** Copies: values change in place, and what was saved is compared with them. */
  get projectData(): Map<string, StoredCanvasParameters> {
    const copyOf = ({ mode, data, displays }: StoredCanvasParameters): StoredCanvasParameters => ({
      mode,
      data: deepCopy(data),
      displays: new Map([...displays].map(([id, element]) => [id, deepCopy(element)])),
    });
    return new Map(Object.keys(this.data).map(id => [id, copyOf(this.deviceDataFormatter(id))]));
  }

  deviceDataFormatter(canvasId: string): StoredCanvasParameters {
    const { mode = '', data = {}, displays = {} } = this.data[canvasId] ?? {};
    return {
      mode,
      data: { [mode]: { ...data } },
      displays: new Map(Object.entries(displays).map(([id, element]) => [id, { ...element }])),
    };
  }

  // ---- elements

  get elements(): ElementSummary[] {
    return this.selection;
  }
  set elements(elements: ElementSummary[]) {
    this.selection = elements;
    const displays = this.getProcessingData();
    // Thousands may be selected at once, most of them alike.
    const made = new Map<string, ElementParameters>();
    for (const element of elements) {
      if (displays[element.id]) continue;
      const kind = `${element.type} ${element.isFill}`;
      const known = made.get(kind);
      const record = known ? deepCopy(known) : this.setDefaultDisplayData(this.canvasId, element);
      made.set(kind, record);
      displays[element.id] = record;
    }
  }

  getProcessingData(): Record<string, ElementParameters> {
    return this.data[this.canvasId]?.displays ?? {};
  }

  resetProcessingData(displays: Record<string, ElementParameters> | Map<string, ElementParameters>): void {
    const canvas = this.data[this.canvasId];
    if (!canvas) return;
    canvas.displays = displays instanceof Map ? Object.fromEntries(displays) : displays;
    this.noteChange();
  }

  resetObjProcessingData(id: string, record: ElementParameters): void {
    const canvas = this.data[this.canvasId];
    if (!canvas) return;
    canvas.displays[id] = record;
    this.noteChange();
  }

  // ---- device values

  setDeviceFormValues(key: string, value: any, emitFormData = false): void {
    const canvas = this.data[this.canvasId];
    if (!canvas) return;
    const { data } = canvas;
    // Materials that are read anew are the same ones.
    if (!value?.justUpdateProcessingData) this.noteChange();
    if (key === 'mode') this.setDeviceMode(value);
    else if (key === 'material') this.setMaterial(value);
    else if (key === 'diameter') {
      data.diameter = value;
      data.perimeter = typeof value === 'number' ? toTenths(value * Math.PI) : null;
    } else if (key === 'perimeter') {
      data.perimeter = value;
      data.diameter = typeof value === 'number' ? toTenths(value / Math.PI) : null;
    } else data[key] = value;

    if (FAR_REACHING.includes(key)) {
      const deviceValues = this.getDeviceFormValues();
      for (const element of Object.values(canvas.displays)) this.fit(deviceValues, element);
      this.emit(DATA_SOURCE_EVENTS.UPDATE_PARAMETER_DATA);
    }
    if (emitFormData) this.emit(DATA_SOURCE_EVENTS.UPDATE_FORM_DATA);
  }

  private setDeviceMode(choice: string | { value: string }): void {
    const mode = typeof choice === 'string' ? choice : choice.value;
    const canvas = this.data[this.canvasId];
    const { material = 0, thickness = null, perimeter = null, diameter = null } = canvas.data;
    canvas.mode = mode;
    canvas.data = { ...deepCopy(this.defaultDeviceValues[mode] ?? {}), material, thickness, perimeter, diameter };
    const configs: { id: string; config: DisplayConfig }[] = [];
    for (const [id, element] of Object.entries(canvas.displays)) {
      const type = chooseWay(element, this.getProcessingTypes({ mode, imageType: this.getImageType(element.type) }));
      if (type) configs.push({ id, config: displayConfigOf(type) });
      this.settle(element);
    }
    this.updateMultiDisplayConfig(configs);
    this.pushModeConfig(this.canvasId, mode);
  }

  // ---- default records

  setDefaultCanvasData(canvasId: string, previous?: { mode?: string; data?: Values }): LiveCanvasParameters {
    const mode = previous?.mode ?? this.defaultDeviceMode;
    const kept = previous?.data ?? {};
    const kvxUsed: string[] = kept.kvxUsed ?? [];
    const data: Values = deepCopy(this.defaultDeviceValues[mode] ?? {});
    for (const key of MATERIAL_DEVICE_KEYS) if (Object.hasOwn(kept, key)) data[key] = kept[key];
    for (const key of kvxUsed) data[key] = kept[key];
    data.kvxUsed = [...kvxUsed];
    this.pushModeConfig(canvasId, mode);
    return { mode, data, displays: {} };
  }

  setDefaultDisplayData(
    canvasId: string,
    element: Partial<ElementParameters> & Pick<ElementSummary, 'type' | 'isFill'>,
  ): ElementParameters {
    const canvas = this.data[canvasId];
    const mode = canvas?.mode ?? this.defaultDeviceMode;
    const imageType = this.getImageType(element.type);
    const offered = this.getProcessingTypes({ mode, imageType });
    const { processingType: former = '', setAside } = element;
    const wanted = wantedWay({ processingType: former, isFill: Boolean(element.isFill), setAside });
    const own = offered.find(
      ({ value, isFill }) => value === wanted.processingType && Boolean(isFill) === Boolean(wanted.isFill),
    );
    const processingType =
      own?.value ?? this.getDefaultProcessingType(mode, imageType, element.isFill, wanted.processingType);

    const defaults = this.getDefaultElementValues();
    const material = canvas?.data.material ? this.officialMaterials.get(canvasId) : undefined;
    const data: Record<string, TypeParameters> = {};
    for (const { value: type } of this.getProcessingTypes({ imageType })) {
      if (!defaults[type]) continue;
      data[type] = { ...this.plainRecord(type), own: pickKnown(ownOf(element.data?.[type]), defaults[type]) };
      this.follow(material, type, data[type], { mode });
    }

    const type = this.getProcessingTypes({}).find(({ value }) => value === processingType);
    const record: ElementParameters = {
      isFill: Boolean(type?.isFill ?? element.isFill),
      type: element.type,
      processingType,
      data,
      processIgnore: Boolean(element.processIgnore),
    };
    noteWanted(record, wanted);
    this.settle(record);
    this.fit(this.getDeviceFormValues(canvasId), record);
    return record;
  }

  /** One way of processing as the machine begins with it. */
  protected plainRecord(type: string): TypeParameters {
    const customize = deepCopy(this.getDefaultElementValues()[type] ?? {});
    return { materialType: MaterialType.CUSTOMIZE, planType: this.getDefaultPlanType(type), parameter: { customize } };
  }

  // ---- what the machine offers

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
  protected follow(...request: Parameters<CanvasParameters['recommend']>): boolean {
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

  // ---- ranges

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

  // ---- what the canvas shows

  updateMultiDisplayConfig(list: { id: string; config: DisplayConfig & { type?: string } }[], canvasId?: string): void {
    if (list.length === 0) return;
    const canvas = canvasId === undefined ? this.canvasManager?.canvas : this.canvasManager?.getCanvas(canvasId);
    canvas?.updateMultiDisplayConfig(list.map(({ id, config: { type: _type, ...config } }) => ({ id, config })));
  }

  showProcessing(ids: readonly string[]): void {
    const displays = this.getProcessingData();
    const looks = ids.flatMap(id => {
      const { isFill, processingType } = displays[id] ?? {};
      return processingType ? { id, config: { isFill, ...displayConfigOf(this.findType(processingType)) } } : [];
    });
    this.updateMultiDisplayConfig(looks);
  }

  /** New elements look like what the mode makes of them. */
  protected pushModeConfig(canvasId: string, mode: string): void {
    const types = this.getProcessingTypes({ mode });
    this.canvasManager?.getCanvas(canvasId)?.updateDisplayConfig({
      updateCanvasDisplay: false,
      enableFill: types.some(({ isFill = true }) => isFill),
      ...displayConfigOf(types[0]),
    } as never);
  }
}
