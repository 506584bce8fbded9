import { deepCopy } from '@/canvas/model/deep-copy';
import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import type { ElementParameters, TypeParameters } from '@/protocol/element-parameters';
import type { Material } from '@/protocol/materials';
import { DATA_SOURCE_EVENTS, MaterialType } from '@/protocol/processing';
import type { Values } from '@/project/device-extension';
import { displayConfigOf } from './display-config';
import {
  MATERIAL_DEVICE_KEYS,
  pickKnown,
  toTenths,
  type DisplayConfig,
  type ElementSummary,
  type LiveCanvasParameters,
  type StoredCanvasParameters,
} from './records';
import { chooseWay, noteWanted, wantedWay } from './set-aside';
import { ownOf } from './whose-value';
import { MachineOffers } from './machine-offers';

/** The canvases of a project, of which only this much is asked. */
export interface CanvasManager {
  canvasList: Map<string, QCanvas>;
  canvas?: QCanvas;
  getCanvas(id: string): QCanvas | undefined;
}

/** A change of these reaches the parameters of all elements. */
const FAR_REACHING = ['mode', 'material', 'rotaryAttachmentType', 'diameter', 'perimeter'];

/** Modes, device values and default records of all canvases. The classes above add what concerns single elements. */
export abstract class CanvasParameters extends MachineOffers {
  data: Record<string, LiveCanvasParameters> = {};
  canvasManager: CanvasManager | undefined;

  protected readonly officialMaterials = new Map<string, Material>();
  private currentId = '';
  private selection: ElementSummary[] = [];

  protected abstract setMaterial(material: Material): void;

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
