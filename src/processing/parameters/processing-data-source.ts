import { EventEmitter } from 'eventemitter3';
import { isEqual, omit, pick } from 'lodash-es';
import { deepCopy } from '@/canvas/model/deep-copy';
import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import { logger } from '@/platform/logger';
import { BRUSH_PARAM_KEYS } from '@/platform/material-rows';
import { transformMaterialData, type MaterialParameters } from '@/platform/transform-material-data';
import { activeBlockOf, type ElementParameters, type TypeParameters } from '@/protocol/element-parameters';
import type { Material } from '@/protocol/materials';
import {
  DATA_SOURCE_EVENTS,
  MATERIAL_PLAN_TYPE,
  MaterialType,
  PROCESSING_MODE,
  PROCESSING_TYPE,
} from '@/protocol/processing';
import type { DeviceExtension, ProcessingTypeDescriptor, Values } from '@/project/device-extension';
import type { CopiedParameters } from '@/project/processing-data-source';
import { planTypesOf } from '../schemes/plans';
import { recordForMachine, type LeftCanvas, type PreviousCanvas } from './another-machine';
import { displayConfigOf } from './display-config';
import {
  likenessOf,
  makeRecord,
  moveRecord,
  recordFromElsewhere,
  type NewElement,
  type Place,
} from './element-records';
import type { MachineOffers } from './machine-offers';
import { resetLaserConveyorFeederRepeat, updateParameterRanges } from './parameter-ranges';
import { changeRange, withPowers } from './power-range';
import {
  deepValuesIterator,
  filterOmitFields,
  groupByParameters,
  parseProcessingOmitFields,
  type ProcessDataGroup,
} from './process-data-list';
import { readCanvas } from './read-canvas';
import {
  imageTypeOf,
  MATERIAL_DEVICE_KEYS,
  pickKnown,
  pickUsable,
  shownValuesOf,
  toTenths,
  type DisplayConfig,
  type ElementDefaults,
  type ElementSummary,
  type ImageType,
  type LiveCanvasParameters,
  type StoredCanvasParameters,
} from './records';
import { chooseWay } from './set-aside';
import { isOwnChoice, letGo, makeOwn, setOwn, settle, takeAdvice } from './whose-value';

/** Told with the canvas's id, whoever has made the change. What a project is opened with is none. */
export const PARAMETERS_CHANGED = 'parametersChanged';

/** The canvases of a project, of which only this much is asked. */
export interface CanvasManager {
  canvasList: Map<string, QCanvas>;
  canvas?: QCanvas;
  getCanvas(id: string): QCanvas | undefined;
}

/** How elements show on the canvas the way in which they are processed. */
type Looks = { id: string; config: DisplayConfig }[];

/** The name of a plan, a row or a saved set, with its values. */
interface ChosenSettings {
  type: string | number;
  data?: Values;
}

/** A change of these reaches the parameters of all elements. */
const FAR_REACHING = ['mode', 'material', 'rotaryAttachmentType', 'diameter', 'perimeter'];

/** Changes after which the machine's ranges are looked at anew. */
const RESHAPING = ['processHead', 'processingType', 'materialType', 'saveParam'];

/** In the order in which a material for knives is asked for them. */
const KNIVES: [type: string, head: string][] = [
  [PROCESSING_TYPE.KNIFE_CUTTING, 'PASSIVE_KNIFE'],
  [PROCESSING_TYPE.ACTIVE_KNIFE_CUT, 'ACTIVE_CUT'],
  [PROCESSING_TYPE.ACTIVE_DISC_PRESS, 'ACTIVE_DISC'],
];

const emptyRecord = (): TypeParameters => ({ materialType: MaterialType.CUSTOMIZE, planType: '', parameter: {} });

/**
 * The processing parameters of a project: by canvas its mode and device values, by element how it is processed. What can
 * be chosen, the machine says.
 */
export class ProcessingDataSource extends EventEmitter {
  data: Record<string, LiveCanvasParameters> = {};
  canvasManager: CanvasManager | undefined;
  private readonly officialMaterials = new Map<string, Material>();
  private readonly schemes = new Map<string, Values>();
  private currentId = '';
  private selection: ElementSummary[] = [];
  private readonly changed = new Set<string>();
  /** Deleted canvases as they were with this machine: undo may bring them back when there is another one. */
  private removed: Record<string, LeftCanvas> = {};

  /** Another machine takes its place when that is made current. The records stay until they are rebuilt for it. */
  constructor(public machine: MachineOffers) {
    super();
  }

  dispose(): void {
    this.removeAllListeners();
  }

  /** Tells of changes once for all that belongs together: a press may change thousands of records. */
  private noteChange(canvasId = this.canvasId): void {
    if (this.changed.size === 0) queueMicrotask(() => this.tellChanges());
    this.changed.add(canvasId);
  }

  private tellChanges(): void {
    const canvasIds = [...this.changed];
    this.changed.clear();
    for (const id of canvasIds) this.emit(PARAMETERS_CHANGED, id);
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
    if (this.data[id]) this.removed[id] = this.leave(id);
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
    for (const element of Object.values(displays)) resetLaserConveyorFeederRepeat({ mode }, element);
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

  /** The element's parameters in one way of processing; made when missing. */
  private typeRecordOf(id: string, type?: string): TypeParameters {
    const element = this.getProcessingData()[id];
    if (!element) return emptyRecord();
    return (element.data[type ?? element.processingType] ??= emptyRecord());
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
      for (const element of Object.values(canvas.displays)) this.machine.fit(deviceValues, element);
      this.emit(DATA_SOURCE_EVENTS.UPDATE_PARAMETER_DATA);
    }
    if (emitFormData) this.emit(DATA_SOURCE_EVENTS.UPDATE_FORM_DATA);
  }

  private setDeviceMode(choice: string | { value: string }): void {
    const mode = typeof choice === 'string' ? choice : choice.value;
    const canvas = this.data[this.canvasId];
    const { material = 0, thickness = null, perimeter = null, diameter = null } = canvas.data;
    canvas.mode = mode;
    canvas.data = { ...this.machine.defaultDeviceValues(mode), material, thickness, perimeter, diameter };
    const configs: Looks = [];
    for (const [id, element] of Object.entries(canvas.displays)) {
      const type = chooseWay(element, this.machine.getProcessingTypes({ mode, imageType: imageTypeOf(element.type) }));
      if (type) configs.push({ id, config: displayConfigOf(type) });
      this.machine.settle(element);
    }
    this.updateMultiDisplayConfig(configs);
    this.pushModeConfig(this.canvasId, mode);
  }

  // ---- what canvases and elements begin with

  setDefaultCanvasData(canvasId: string, previous?: { mode?: string; data?: Values }): LiveCanvasParameters {
    const mode = previous?.mode ?? this.machine.defaultMode;
    const kept = previous?.data ?? {};
    const kvxUsed: string[] = kept.kvxUsed ?? [];
    const data: Values = this.machine.defaultDeviceValues(mode);
    for (const key of MATERIAL_DEVICE_KEYS) if (Object.hasOwn(kept, key)) data[key] = kept[key];
    for (const key of kvxUsed) data[key] = kept[key];
    data.kvxUsed = [...kvxUsed];
    this.pushModeConfig(canvasId, mode);
    return { mode, data, displays: {} };
  }

  setDefaultDisplayData(canvasId: string, element: NewElement): ElementParameters {
    return makeRecord(this.machine, this.placeOf(canvasId), element);
  }

  private placeOf(canvasId: string): Place {
    const { mode = this.machine.defaultMode, data = {} } = this.data[canvasId] ?? {};
    const material = data.material ? this.officialMaterials.get(canvasId) : undefined;
    return { deviceValues: { ...data, mode }, material };
  }

  // ---- one change for the whole selection

  setProcessDataValues(key: string, value: any): void {
    const displays = this.getProcessingData();
    const deviceValues = this.getDeviceFormValues();
    const configs: Looks = [];
    for (const { id } of this.elements) {
      const element = displays[id];
      if (!element) continue;
      const config = this.applyChange(id, key, value);
      if (config) configs.push({ id, config });
      if (RESHAPING.includes(key)) this.machine.fit(deviceValues, element);
      else resetLaserConveyorFeederRepeat(deviceValues, element);
    }
    this.noteChange();
    if (key === 'processingType') this.updateSelectedAttributes(value);
    this.updateMultiDisplayConfig(configs);
  }

  private applyChange(id: string, key: string, value: any): DisplayConfig | undefined {
    const handlers: Record<string, () => unknown> = {
      processIgnore: () => (this.getProcessingData()[id].processIgnore = value),
      laser: () => this.setLaser(this.canvasId, id, value),
      press: () => this.setPress(this.canvasId, id, value),
      processingType: () => this.setProcessingType(id, value),
      materialType: () => this.setMaterialType(id, value),
      saveParam: () => this.saveParam(id, value),
      matrixParam: () => this.setMatrixParam(id, value),
    };
    if (key === 'processHead') return this.setProcessHead(id, value);
    if (Object.hasOwn(handlers, key)) handlers[key]();
    else if (BRUSH_PARAM_KEYS.includes(key)) this.setOtherProcessParamValues(id, key, value);
    else this.setProcessParamValues(id, key, value);
    return undefined;
  }

  setProcessParamValues(id: string, key: string, value: unknown, processingType?: string): void {
    const record = this.typeRecordOf(id, processingType);
    const before = activeBlockOf(record);
    makeOwn(record, withPowers({ [key]: this.transformProcessParamValues(key, value, before[key]) }, before));
    this.noteChange();
  }

  transformProcessParamValues(key: string, value: unknown, before: unknown): unknown {
    return key === 'powerMinMaxRange' ? changeRange(value, before) : value;
  }

  setOtherProcessParamValues(id: string, key: string, value: unknown): void {
    setOwn(this.typeRecordOf(id), { [key]: value });
    this.noteChange();
  }

  // ---- the way of processing

  setProcessingType(id: string, processingType: string): void {
    const element = this.getProcessingData()[id];
    if (!element) return;
    const before = activeBlockOf(element.data[element.processingType]);
    element.processingType = processingType;
    delete element.setAside;
    const { isFill } = this.machine.findType(processingType) ?? {};
    if (typeof isFill === 'boolean') element.isFill = isFill;
    const block = activeBlockOf(this.typeRecordOf(id));
    for (const key of BRUSH_PARAM_KEYS)
      if (key in before && key in block) this.setOtherProcessParamValues(id, key, before[key]);
    this.noteChange();
  }

  setProcessHead(id: string, head: string): DisplayConfig | undefined {
    const element = this.getProcessingData()[id];
    if (!element) return undefined;
    element.processHead = head;
    this.noteChange();
    const { mode } = this.getDeviceFormValues();
    const type = this.machine
      .getProcessingTypes({ mode, imageType: imageTypeOf(element.type) })
      .find(({ processHead }) => processHead?.includes(head));
    if (!type) return undefined;
    this.setProcessingType(id, type.value);
    return displayConfigOf(type);
  }

  updateSelectedAttributes(processingType: string): void {
    const config = { isFill: false, ...displayConfigOf(this.machine.findType(processingType)) };
    const canvas = this.canvasManager?.canvas;
    // The panel may not have followed the selection yet: what it changes has to look like it.
    const ids = this.elements.map(({ id }) => id);
    canvas?.keepProcessingLooks(ids.map(id => ({ id, config })));
    canvas?.updateSelectedAttributes(config, ids, { needRecord: false });
  }

  // ---- where the values come from

  /** What the canvas's material recommends for one way of processing. */
  private rowsOf(processingType: string): Values[] {
    const rows = this.officialMaterials.get(this.canvasId)?.processingData?.[processingType];
    return (rows as Values[] | undefined) ?? [];
  }

  setMaterialType(id: string, value: string | ChosenSettings): void {
    const type = this.getProcessingData()[id]?.processingType;
    if (!type) return;
    const record = this.typeRecordOf(id);
    this.noteChange();
    const before = activeBlockOf(record);
    const defaults = this.machine.getDefaultElementValues()[type] ?? {};
    if (typeof value !== 'object') {
      record.materialType = value;
      settle(record, defaults);
      return;
    }
    this.takeSettings(record, type, value, defaults);
    const block = settle(record, defaults);
    this.machine.ext.afterDisplayPlanTypeChange?.({ displayId: id, newParameter: block, oldParameter: before });
  }

  /** What the material recommends, a saved set, or the user's own values. */
  private takeSettings(record: TypeParameters, type: string, chosen: ChosenSettings, defaults: Values): void {
    const way = this.machine.findType(type, this.getDeviceFormValues().mode);
    const isPlan = planTypesOf(way).includes(String(chosen.type));
    const row = this.rowsOf(type).find(({ id }) => id === chosen.type);
    const given = pickUsable(pickKnown(chosen.data, defaults), defaults);
    const givenOver = (others: Values) => (chosen.data?.powerMinMaxRange ? given : withPowers(given, others));
    if (!isPlan && !row && chosen.type !== MaterialType.CUSTOMIZE) {
      // A saved set is all that counts: what it lacks comes from the machine.
      Object.assign(record, { materialType: chosen.type, advised: undefined, own: givenOver(defaults) });
      return;
    }
    const values = givenOver(activeBlockOf(record));
    if (isPlan) takeAdvice(record, { materialType: MaterialType.OFFICIAL, planType: String(chosen.type), values });
    else if (row) takeAdvice(record, { materialType: chosen.type, planType: row.planType, values });
    else makeOwn(record, values);
  }

  saveParam(id: string, scheme: Values): void {
    if (!scheme.processingType) return;
    this.setMaterialType(id, { type: scheme.id, data: scheme.data });
    this.customProcessData = scheme;
  }

  setMatrixParam(id: string, values: Values): void {
    const record = this.typeRecordOf(id);
    makeOwn(record, withPowers(values, activeBlockOf(record)));
    this.noteChange();
  }

  // ---- laser and press

  /** The material's values for another tool; without any, the user's own go on with it. */
  private changeTool(canvasId: string, type: string, record: TypeParameters, tool: Values): void {
    const change = { mode: this.data[canvasId]?.mode, planType: MATERIAL_PLAN_TYPE.OFFICIAL, values: tool };
    if (this.machine.follow(this.officialMaterials.get(canvasId), type, record, change))
      settle(record, this.machine.getDefaultElementValues()[type]);
    else makeOwn(record, tool);
  }

  setLaser(canvasId: string, id: string, laser: unknown): void {
    const canvas = this.data[canvasId];
    this.noteChange(canvasId);
    for (const [type, record] of Object.entries(canvas?.displays[id]?.data ?? {})) {
      if (activeBlockOf(record).laser === undefined) continue;
      const isOwn = !canvas.data.material || record.materialType !== MaterialType.OFFICIAL;
      if (isOwn) setOwn(record, { laser });
      else this.changeTool(canvasId, type, record, { laser });
    }
  }

  batchUpdateLaser(laser: unknown): void {
    for (const [canvasId, { displays }] of Object.entries(this.data))
      for (const id of Object.keys(displays)) this.setLaser(canvasId, id, laser);
    this.emit(DATA_SOURCE_EVENTS.UPDATE_FORM_DATA);
  }

  setPress(canvasId: string, id: string, press: unknown): void {
    const element = this.data[canvasId]?.displays[id];
    const record = element?.data[element.processingType];
    if (!record) return;
    this.changeTool(canvasId, element.processingType, record, { press });
    this.noteChange(canvasId);
  }

  // ---- the material

  set officialMaterial({ id, value }: { id: string; value?: Material }) {
    if (value) this.officialMaterials.set(id, value);
    else this.officialMaterials.delete(id);
  }
  getOfficialMaterial(canvasId = this.canvasId): Material | undefined {
    return this.officialMaterials.get(canvasId);
  }

  private setMaterial(
    given: Material & { justUpdateProcessingData?: boolean; isFirstGetMaterialListFromCommon?: boolean },
  ): void {
    const { justUpdateProcessingData: isRefresh, isFirstGetMaterialListFromCommon: isFirstList, ...material } = given;
    const canvas = this.data[this.canvasId];
    if (!canvas) return;
    const deviceValues = this.deviceValuesOf(material);
    const isChosen = Number(material.id) > 0;
    const isSame = material.id === canvas.data.material;
    this.officialMaterial = { id: this.canvasId, value: isChosen ? material : undefined };
    if (!isRefresh) Object.assign(canvas.data, deviceValues);

    for (const element of Object.values(canvas.displays)) {
      for (const [type, record] of Object.entries(element.data)) {
        const isAdvised = record.materialType === MaterialType.OFFICIAL;
        if (isRefresh && !isAdvised) continue;
        const advice = this.machine.recommend(material, type, record, { mode: canvas.mode });
        // In another mode it says it anew, but takes back nothing that was set on it.
        if (advice && isSame && isOwnChoice(record, advice)) continue;
        if (advice) takeAdvice(record, advice);
        else if (!isFirstList || isAdvised) letGo(record);
      }
      this.machine.settle(element);
    }

    if (canvas.mode === PROCESSING_MODE.KNIFE_COMBINE && material.id !== 0 && !isRefresh)
      this.chooseKnife(material, canvas.displays);
    const { mode, displays } = canvas;
    this.machine.ext.afterApplyMaterial({ mode, deviceValues: canvas.data, displays });
  }

  private deviceValuesOf(material: Material): Values {
    const { kvxUsed = [], id, diameter, thickness, fanGear, purifierGear } = material as Values;
    const values: Values = {
      ...Object.fromEntries((kvxUsed as string[]).map(name => [name, material[name]])),
      kvxUsed,
      material: id,
      ...(diameter ? { diameter, perimeter: diameter * Math.PI } : this.measuredSize()),
      thickness: thickness || null,
      fanGear,
      purifierGear,
    };
    return this.machine.ext.beforeApplyMaterialDevicesValues(values);
  }

  /** What the user has measured of a round workpiece stays with another material; what the last one has brought goes. */
  private measuredSize(): Values {
    const { diameter = null, perimeter = null } = this.currentModeData;
    const isBrought = diameter === this.getOfficialMaterial()?.diameter;
    return isBrought ? { diameter: null, perimeter: null } : { diameter, perimeter };
  }

  private chooseKnife(material: Material, displays: Record<string, ElementParameters>): void {
    const knife = KNIVES.find(([type]) => (material.processingData?.[type] as unknown[] | undefined)?.length);
    if (!knife) return;
    const [type, head] = knife;
    let isChanged = false;
    for (const element of Object.values(displays)) {
      if (imageTypeOf(element.type) === 'BITMAP' || element.processingType === type) continue;
      Object.assign(element, { processingType: type, processHead: head });
      isChanged = true;
    }
    if (isChanged) this.emit(DATA_SOURCE_EVENTS.KNIFE_COMBINE_MATERIAL_TOAST);
  }

  /** After a project was read: what its materials recommend today. */
  batchUpdateOfficialMaterial(materials: Material[], stored: Material[] = [], parameters?: MaterialParameters): void {
    for (const [id, { mode, data, displays }] of Object.entries(this.data)) {
      if (!data.material) continue;
      const isWanted = (candidate: Material) => candidate.id === data.material;
      const material = materials.find(isWanted) ?? this.convertMaterial(stored.find(isWanted), mode, parameters);
      if (material) this.officialMaterial = { id, value: material };
      for (const element of Object.values(displays)) {
        for (const [type, record] of Object.entries(element.data)) {
          if (record.materialType !== MaterialType.OFFICIAL) continue;
          const isSaid = this.machine.follow(material, type, record, { mode });
          // A project whose material isn't known here keeps the values that it was saved with.
          if (!isSaid && (material || !record.advised)) letGo(record);
        }
        this.machine.settle(element);
        this.machine.fit({ ...data, mode }, element);
      }
    }
  }

  private convertMaterial(material: Material | undefined, deviceMode: string, parameters?: MaterialParameters) {
    if (!material || !parameters) return undefined;
    const afterExtTransform = (row: Values) => this.machine.ext.materialProcessDataParse(row);
    return transformMaterialData({ ...parameters, deviceMode, materialList: [material], afterExtTransform })[0];
  }

  // ---- a square of a test card

  setMatrixParamFromOutside({
    processingType,
    planType: askedPlan,
    laser,
    matrix = {},
  }: {
    processingType: string;
    planType?: string;
    laser?: string;
    matrix?: Values;
  }): void {
    const { mode } = this.getDeviceFormValues();
    for (const [id, element] of Object.entries(this.getProcessingData())) {
      if (element.processingType !== processingType) continue;
      const record = this.typeRecordOf(id);
      const { planType = '', values = {} } =
        this.machine.recommend(this.getOfficialMaterial(), processingType, record, { mode, planType: askedPlan }) ?? {};
      if (laser && values.laser && values.laser !== laser) continue;
      const recommended = Object.fromEntries(Object.keys(matrix).map(key => [key, values[key] ?? 0]));
      if (isEqual(matrix, recommended)) this.setMaterialType(id, { type: planType, data: values });
      else this.setMatrixParam(id, matrix);
    }
    this.emit(DATA_SOURCE_EVENTS.UPDATE_FORM_DATA);
  }

  // ---- saved schemes

  set customProcessData(scheme: Values) {
    this.schemes.set(scheme.id, scheme);
  }
  batchUpdateCustomProcessData(schemes: Values[]): void {
    for (const scheme of schemes) this.schemes.set(scheme.id, scheme);
  }
  getCustomProcessData(id: string): Values {
    const scheme = this.schemes.get(id);
    return scheme ? pickKnown(scheme, this.machine.getDefaultElementValues()[scheme.processingType]) : {};
  }

  // ---- what was deleted

  removeProcessingParam(schemeId: string | number): void {
    this.forget([schemeId]);
  }

  setMaterialTypeCustomize(schemeIds: (string | number)[]): void {
    this.forget(schemeIds);
    this.emit(DATA_SOURCE_EVENTS.UPDATE_FORM_DATA);
  }

  private forget(ids: (string | number)[]): void {
    for (const [canvasId, { displays }] of Object.entries(this.data))
      for (const record of Object.values(displays).flatMap(({ data }) => Object.values(data))) {
        if (!ids.includes(record.materialType)) continue;
        record.materialType = MaterialType.CUSTOMIZE;
        this.noteChange(canvasId);
      }
  }

  setParamTemplateCustomize(templateIds: string[]): void {
    for (const [canvasId, { data }] of Object.entries(this.data)) {
      if (!templateIds.includes(data.paramTemplate)) continue;
      data.paramTemplate = MaterialType.CUSTOMIZE;
      this.noteChange(canvasId);
    }
    this.emit(DATA_SOURCE_EVENTS.UPDATE_FORM_DATA);
  }

  // ---- a generated test array

  updateParamTest({
    testDisplays = [],
    textDisplays,
  }: {
    testDisplays?: { id: string; value: Values }[];
    textDisplays?: { ids: string[]; processingType: string; value: Values };
  }): void {
    const displays = this.getProcessingData();
    this.noteChange();
    const deviceValues = this.getDeviceFormValues();
    let lightSource: unknown;
    for (const { id, value } of testDisplays) {
      if (!displays[id]) continue;
      lightSource = activeBlockOf(this.typeRecordOf(id)).processingLightSource;
      this.setMatrixParam(id, value);
      this.machine.fit(deviceValues, displays[id]);
    }
    const looks: Looks = [];
    for (const id of textDisplays?.ids ?? []) {
      if (!displays[id]) continue;
      // What is new on a cutter is cut, but nobody can read letters that have fallen out of the sheet.
      const way = this.machine.findType(textDisplays!.processingType, deviceValues.mode);
      if (way && displays[id].processingType === PROCESSING_TYPE.VECTOR_CUTTING) {
        displays[id].processingType = way.value;
        looks.push({ id, config: displayConfigOf(way) });
      }
      const light = lightSource === undefined ? {} : { processingLightSource: lightSource };
      makeOwn(this.typeRecordOf(id, textDisplays!.processingType), { ...textDisplays!.value, ...light });
    }
    this.updateMultiDisplayConfig(looks);
  }

  // ---- elements that are copied, pasted or made of others

  setDisplays({
    sourceCanvasId,
    targetCanvasId,
    displayJSONs,
    copied,
    isOwnMachine = false,
    isFromElsewhere = false,
  }: {
    sourceCanvasId: string;
    targetCanvasId: string;
    displayJSONs: ElementSummary[];
    copied?: CopiedParameters;
    isOwnMachine?: boolean;
    isFromElsewhere?: boolean;
  }): void {
    if (displayJSONs.length === 0) return;
    this.setCanvas(targetCanvasId);
    const target = this.data[targetCanvasId];
    const place = this.placeOf(targetCanvasId);
    const recordFor = (element: ElementSummary): ElementParameters => {
      const sourceId = element.sourceId || likenessOf(target, element);
      const isOther = isFromElsewhere && Boolean(copied?.displays[sourceId]);
      const find = (canvasId: string) => (isOther ? undefined : this.data[canvasId]?.displays[sourceId]);
      // Something was copied from another canvas last, but this element was made from one beside it.
      const beside = find(targetCanvasId);
      if (beside) return { ...deepCopy(beside), type: element.type };
      const source = find(sourceCanvasId);
      if (!source) return recordFromElsewhere(this.machine, place, element, copied, isOwnMachine);
      const record = deepCopy(source);
      moveRecord(this.machine, this.getDeviceFormValues(sourceCanvasId), place, element, record);
      return record;
    };

    const types = new Map(this.machine.getProcessingTypes({}).map(type => [type.value, type]));
    const configs: Looks = [];
    for (const element of displayJSONs) {
      const { id, isFill } = element;
      if (target.displays[id]) continue;
      const record = recordFor(element);
      const descriptor = types.get(record.processingType);
      configs.push({ id, config: displayConfigOf(descriptor) });
      this.machine.fit(place.deviceValues, record);
      if (descriptor?.isFill && !isFill) record.isFill = true;
      target.displays[id] = record;
    }
    this.updateMultiDisplayConfig(configs, targetCanvasId);
    if (!target.data.material) return;
    this.machine.ext.afterApplyMaterial({
      mode: target.mode,
      deviceValues: target.data,
      displays: target.displays,
      createDisplayIds: displayJSONs.map(({ id }) => id),
    });
  }

  // ---- a project is opened

  setProjectData(
    stored: Map<string, StoredCanvasParameters> | Record<string, StoredCanvasParameters>,
    canvases: { id: string; displays: ElementSummary[] }[],
    _schemes?: unknown[],
    ext?: Pick<DeviceExtension, 'util'>,
    merge = false,
  ): void {
    const entries = new Map(stored instanceof Map ? stored : Object.entries(stored ?? {}));
    // A canvas that was never shown to a machine has no parameters yet, but its elements shall be processed, too.
    if (!merge)
      for (const { id } of canvases)
        if (!entries.has(id)) entries.set(id, { mode: this.machine.defaultMode, data: {}, displays: new Map() });
    const read: Record<string, LiveCanvasParameters> = {};
    const unknown: Record<string, ElementSummary[]> = {};
    for (const [canvasId, canvas] of entries) {
      const elements = canvases.find(({ id }) => id === canvasId)?.displays ?? [];
      const { mode, displays } = (read[canvasId] = readCanvas(this.machine, canvas, elements, ext));
      const shown = this.canvasManager?.getCanvas(canvasId);
      if (!shown) continue;
      unknown[canvasId] = (shown.exportCanvasJSON() as ElementSummary[])
        .filter(({ id }) => !displays[id])
        .map(({ id, type, isFill, sourceId }) => ({ id, type, isFill, sourceId }));
      this.pushModeConfig(canvasId, mode);
    }
    this.data = merge ? { ...this.data, ...read } : read;
    for (const [id, displayJSONs] of Object.entries(unknown))
      this.setDisplays({ sourceCanvasId: id, targetCanvasId: id, displayJSONs });
    logger.info('=> dataSource set ProjectData');
  }

  // ---- the machine changes

  /** By canvas, for `resetData`, should the user come back to the machine that is left now. */
  whatIsLeft(): Record<string, LeftCanvas> {
    const canvases = Object.keys(this.data).map((id): [string, LeftCanvas] => [id, this.leave(id)]);
    return { ...this.removed, ...Object.fromEntries(canvases) };
  }

  private leave(id: string): LeftCanvas {
    const shown = this.canvasManager?.getCanvas(id)?.getMultiDisplayConfig() ?? [];
    const looks = new Map(shown.map(look => [look.id, look.config]));
    return { parameters: this.data[id], material: this.officialMaterials.get(id), looks };
  }

  /** What was `left` comes back as it was, all else is fitted to the machine. */
  resetData(
    canvases: PreviousCanvas[],
    parameters: MaterialParameters,
    materialsById: Record<string, Material>,
    left: Record<string, LeftCanvas> = {},
  ): void {
    // Parameters that fit another machine are replaced, or these are the first.
    const isChange = Object.keys(this.data).length > 0;
    this.data = {};
    this.removed = omit(
      left,
      canvases.map(({ id }) => id),
    );
    const looks = new Map<string, Looks>();
    for (const canvas of canvases) {
      const { id, displays } = canvas;
      if (left[id]) this.bringBack(id, left[id]);
      else this.fitCanvas(canvas, parameters, materialsById);
      if (isChange) this.noteChange(id);
      const place = this.placeOf(id);
      const changed: Looks = [];
      for (const element of Object.values(displays)) {
        const { record, look } = recordForMachine(this.machine, place, element, left[id]);
        this.data[id].displays[element.id] = record;
        if (look) changed.push({ id: element.id, config: look });
      }
      looks.set(id, changed);
    }
    for (const { id, data: values = {} } of canvases)
      if (left[id]) this.takeWorkpiece(id, values, materialsById[values.material], parameters);
    if (this.canvasId) this.setCanvas(this.canvasId);
    for (const [id, changed] of looks) this.updateMultiDisplayConfig(changed, id);
    this.emit(DATA_SOURCE_EVENTS.UPDATE_FORM_DATA);
  }

  private bringBack(id: string, { parameters, material }: LeftCanvas): void {
    this.data[id] = { ...parameters, displays: {} };
    this.officialMaterial = { id, value: material };
    this.pushModeConfig(id, parameters.mode);
  }

  private fitCanvas(
    { id, mode, data }: PreviousCanvas,
    parameters: MaterialParameters,
    materialsById: Record<string, Material>,
  ): void {
    this.data[id] = this.setDefaultCanvasData(id, this.machine.hasMode(mode) ? { mode, data } : undefined);
    if (!data?.material) return;
    const material = this.convertMaterial(materialsById[data.material], this.data[id].mode, parameters);
    this.officialMaterial = { id, value: material };
  }

  /** Another one may lie there now than when the canvas was left. */
  private takeWorkpiece(id: string, now: Values, chosen: Material | undefined, parameters: MaterialParameters): void {
    const { mode, data } = this.data[id];
    const material = chosen?.id === data.material ? undefined : this.convertMaterial(chosen, mode, parameters);
    if (material) {
      const { canvasId } = this;
      this.canvasId = id;
      this.setDeviceFormValues('material', material);
      this.canvasId = canvasId;
    }
    if (now.diameter) Object.assign(data, pick(now, 'diameter', 'perimeter'));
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
      return processingType
        ? { id, config: { isFill, ...displayConfigOf(this.machine.findType(processingType)) } }
        : [];
    });
    this.updateMultiDisplayConfig(looks);
  }

  /** New elements look like what the mode makes of them. */
  private pushModeConfig(canvasId: string, mode: string): void {
    const types = this.machine.getProcessingTypes({ mode });
    this.canvasManager?.getCanvas(canvasId)?.updateDisplayConfig({
      updateCanvasDisplay: false,
      enableFill: types.some(({ isFill = true }) => isFill),
      ...displayConfigOf(types[0]),
    } as never);
  }

  // ---- what the forms show

  /** The selection's values; null where they differ. */
  getProcessDataValues(): Values {
    const displays = this.getProcessingData();
    return (
      this.elements.reduce<Values | undefined>((merged, { id }) => {
        const values = shownValuesOf(displays[id]);
        return merged ? this.assignProcessDataValues(merged, values) : deepCopy(values);
      }, undefined) ?? {}
    );
  }

  assignProcessDataValues(values: Values, more: Values): Values {
    for (const key of Object.keys(more))
      if (!(key in values)) values[key] = deepCopy(more[key]);
      else if (values[key] !== more[key] && !isEqual(values[key], more[key])) values[key] = null;
    return values;
  }

  getSaveParamValues(): Values {
    const {
      processIgnore: _ignore,
      processingType: _type,
      materialType: _material,
      planType: _plan,
      ...values
    } = this.getProcessDataValues();
    return values;
  }

  getCurrentElementsProcessing(): string[] {
    const displays = this.getProcessingData();
    return [...new Set(this.elements.flatMap(({ id }) => displays[id]?.processingType || []))];
  }

  getSingleElementProcessingTypes() {
    const [element, ...others] = this.elements;
    if (!element || others.length > 0) return [];
    return this.machine.getProcessingTypes({
      mode: this.getDeviceFormValues().mode,
      imageType: imageTypeOf(element.type),
    });
  }

  getDisplayCurrentPlanTypeList(id: string): string[] {
    const type = this.getProcessingData()[id]?.processingType;
    return (type && this.machine.findType(type, this.getDeviceFormValues().mode)?.planType) || [];
  }

  // ---- the overview

  getProcessDataList(canvasId: string, ids: readonly string[]): ProcessDataGroup[] {
    logger.info('=> getProcessDataList');
    return groupByParameters(this.data[canvasId]?.displays ?? {}, ids, {
      types: this.machine.getProcessingTypes({}),
      defaults: this.machine.getDefaultElementValues(),
      deviceValues: this.getDeviceFormValues(canvasId),
    });
  }
  readonly parseProcessingOmitFields = parseProcessingOmitFields;
  readonly filterOmitFields = filterOmitFields;
  readonly deepValuesIterator = deepValuesIterator;

  // ---- asked by packages, also of the machine

  checkProcessingType(): void {
    for (const [canvasId, { mode, displays }] of Object.entries(this.data)) {
      const configs: Looks = [];
      for (const [id, element] of Object.entries(displays)) {
        const imageType = imageTypeOf(element.type);
        const offered = this.machine.getProcessingTypes({ mode, imageType });
        if (offered.some(({ value }) => value === element.processingType)) continue;
        const type = chooseWay(element, offered);
        if (type) configs.push({ id, config: displayConfigOf(type) });
      }
      if (configs.length > 0) this.noteChange(canvasId);
      this.updateMultiDisplayConfig(configs, canvasId);
    }
  }

  getImageType = imageTypeOf;
  updateParameterRanges = updateParameterRanges;
  resetLaserConveyorFeederRepeat = resetLaserConveyorFeederRepeat;
  getDefaultElementValues(): ElementDefaults {
    return this.machine.getDefaultElementValues();
  }
  getProcessingTypes(query: Parameters<MachineOffers['getProcessingTypes']>[0]): ProcessingTypeDescriptor[] {
    return this.machine.getProcessingTypes(query);
  }
  getDefaultProcessingType(mode: string, imageType: ImageType, isFill?: boolean): string {
    return this.machine.getDefaultProcessingType(mode, imageType, isFill);
  }
  getDefaultPlanType(processingType: string): string {
    return this.machine.getDefaultPlanType(processingType);
  }
  getCurrentProcessing(record: TypeParameters | undefined, mode?: string): Values {
    return this.machine.getCurrentProcessing(record, mode);
  }
  getRecommendParamValues(query: Parameters<MachineOffers['getRecommendParamValues']>[0]) {
    return this.machine.getRecommendParamValues(query);
  }
  normalizeProcessingParameters(deviceValues: Values, element: ElementParameters): void {
    this.machine.normalizeProcessingParameters(deviceValues, element);
  }
}
