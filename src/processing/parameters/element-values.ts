import { isEqual } from 'lodash-es';
import { deepCopy } from '@/canvas/model/deep-copy';
import { BRUSH_PARAM_KEYS } from '@/platform/materials';
import { activeBlockOf, type TypeParameters } from '@/protocol/element-parameters';
import { MATERIAL_PLAN_TYPE, MaterialType, PROCESSING_TYPE } from '@/protocol/processing';
import type { Values } from '@/project/device-extension';
import { CanvasParameters } from './canvas-parameters';
import { displayConfigOf } from './display-config';
import { changeRange, withPowers } from './power-range';
import { pickKnown, pickUsable, shownValuesOf, type DisplayConfig } from './records';
import { makeOwn, setOwn, settle, takeAdvice } from './whose-value';

/** Changes after which the machine's ranges are looked at anew. */
const RESHAPING = ['processHead', 'processingType', 'materialType', 'saveParam'];

const emptyRecord = (): TypeParameters => ({ materialType: MaterialType.CUSTOMIZE, planType: '', parameter: {} });

/** What the user changes in the panel, written to the selected elements. */
export abstract class ElementValues extends CanvasParameters {
  private readonly schemes = new Map<string, Values>();

  /** The element's parameters in one way of processing; made when missing. */
  protected typeRecordOf(id: string, type?: string): TypeParameters {
    const element = this.getProcessingData()[id];
    if (!element) return emptyRecord();
    return (element.data[type ?? element.processingType] ??= emptyRecord());
  }

  // ---- one change for the whole selection

  setProcessDataValues(key: string, value: any): void {
    const displays = this.getProcessingData();
    const deviceValues = this.getDeviceFormValues();
    const configs: { id: string; config: DisplayConfig }[] = [];
    for (const { id } of this.elements) {
      const element = displays[id];
      if (!element) continue;
      const config = this.applyChange(id, key, value);
      if (config) configs.push({ id, config });
      if (RESHAPING.includes(key)) this.fit(deviceValues, element);
      else this.resetLaserConveyorFeederRepeat(deviceValues, element);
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
    const { isFill } = this.findType(processingType) ?? {};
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
    const type = this.getProcessingTypes({ mode, imageType: this.getImageType(element.type) }).find(({ processHead }) =>
      processHead?.includes(head),
    );
    if (!type) return undefined;
    this.setProcessingType(id, type.value);
    return displayConfigOf(type);
  }

  updateSelectedAttributes(processingType: string): void {
    const config = { isFill: false, ...displayConfigOf(this.findType(processingType)) };
    const canvas = this.canvasManager?.canvas;
    // The panel may not have followed the selection yet: what it changes has to look like it.
    const ids = this.elements.map(({ id }) => id);
    canvas?.keepProcessingLooks(ids.map(id => ({ id, config })));
    canvas?.updateSelectedAttributes(config, ids, { needRecord: false });
  }

  // ---- where the values come from

  /** The names that stand for a material's own recommendations. */
  private planTypesOf(processingType: string): string[] {
    const { mode } = this.getDeviceFormValues();
    return [...Object.values(MATERIAL_PLAN_TYPE), ...(this.findType(processingType, mode)?.planType ?? [])];
  }

  /** What the canvas's material recommends for one way of processing. */
  private rowsOf(processingType: string): Values[] {
    const rows = this.officialMaterials.get(this.canvasId)?.processingData?.[processingType];
    return (rows as Values[] | undefined) ?? [];
  }

  setMaterialType(id: string, value: string | { type: string | number; data?: Values }): void {
    const type = this.getProcessingData()[id]?.processingType;
    if (!type) return;
    const record = this.typeRecordOf(id);
    this.noteChange();
    const before = activeBlockOf(record);
    const defaults = this.getDefaultElementValues()[type] ?? {};
    if (typeof value !== 'object') {
      record.materialType = value;
      settle(record, defaults);
      return;
    }
    const isPlan = this.planTypesOf(type).includes(String(value.type));
    const row = this.rowsOf(type).find(({ id }) => id === value.type);
    const isScheme = !isPlan && !row && value.type !== MaterialType.CUSTOMIZE;
    const given = pickUsable(pickKnown(value.data, defaults), defaults);
    const values = value.data?.powerMinMaxRange ? given : withPowers(given, isScheme ? defaults : before);
    if (isPlan) takeAdvice(record, { materialType: MaterialType.OFFICIAL, planType: String(value.type), values });
    else if (row) takeAdvice(record, { materialType: value.type, planType: row.planType, values });
    // A saved set is all that counts: what it lacks comes from the machine.
    else if (isScheme) Object.assign(record, { materialType: value.type, advised: undefined, own: values });
    else makeOwn(record, values);
    const block = settle(record, defaults);
    this.materialExtHook.afterDisplayPlanTypeChange?.({ displayId: id, newParameter: block, oldParameter: before });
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

  abstract setLaser(canvasId: string, id: string, laser: unknown): void;
  abstract setPress(canvasId: string, id: string, press: unknown): void;

  // ---- saved schemes

  set customProcessData(scheme: Values) {
    this.schemes.set(scheme.id, scheme);
  }
  batchUpdateCustomProcessData(schemes: Values[]): void {
    for (const scheme of schemes) this.schemes.set(scheme.id, scheme);
  }
  getCustomProcessData(id: string): Values {
    const scheme = this.schemes.get(id);
    return scheme ? pickKnown(scheme, this.getDefaultElementValues()[scheme.processingType]) : {};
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
      this.fit(deviceValues, displays[id]);
    }
    const looks: { id: string; config: DisplayConfig }[] = [];
    for (const id of textDisplays?.ids ?? []) {
      if (!displays[id]) continue;
      // What is new on a cutter is cut, but nobody can read letters that have fallen out of the sheet.
      const way = this.findType(textDisplays!.processingType, deviceValues.mode);
      if (way && displays[id].processingType === PROCESSING_TYPE.VECTOR_CUTTING) {
        displays[id].processingType = way.value;
        looks.push({ id, config: displayConfigOf(way) });
      }
      const light = lightSource === undefined ? {} : { processingLightSource: lightSource };
      makeOwn(this.typeRecordOf(id, textDisplays!.processingType), { ...textDisplays!.value, ...light });
    }
    this.updateMultiDisplayConfig(looks);
  }

  // ---- reading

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
    return this.getProcessingTypes({
      mode: this.getDeviceFormValues().mode,
      imageType: this.getImageType(element.type),
    });
  }

  getDisplayCurrentPlanTypeList(id: string): string[] {
    const type = this.getProcessingData()[id]?.processingType;
    return (type && this.findType(type, this.getDeviceFormValues().mode)?.planType) || [];
  }
}
