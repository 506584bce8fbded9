import { pick } from 'lodash-es';
import { deepCopy } from '@/canvas/model/deep-copy';
import { withMasks } from '@/canvas/model/record';
import { logger } from '@/platform/logger';
import type { ElementParameters } from '@/protocol/element-parameters';
import type { Material } from '@/protocol/materials';
import type { MaterialParameters } from '@/platform/transform-material-data';
import { DATA_SOURCE_EVENTS } from '@/protocol/processing';
import type { DeviceExtension, Values } from '@/project/device-extension';
import { displayConfigOf } from './display-config';
import {
  deepValuesIterator,
  filterOmitFields,
  groupByParameters,
  parseProcessingOmitFields,
  type ProcessDataGroup,
} from './process-data-list';
import type { ElementSummary, LiveCanvasParameters, StoredCanvasParameters } from './records';
import { chooseWay, wantedWay } from './set-aside';
import { AddedElements, type Configs } from './added-elements';

/** A canvas before the machine changed. */
export interface PreviousCanvas {
  id: string;
  mode?: string;
  data?: Values;
  /** A list, or a record by id. */
  displays: ArrayLike<PreviousElement> | Record<string, PreviousElement>;
}
type PreviousElement = Partial<ElementParameters> & ElementSummary;

/** A canvas as it was left with another machine. */
interface LeftCanvas {
  parameters: LiveCanvasParameters;
  material?: Material;
  looks: Configs;
}

/**
 * The processing parameters of a project: by canvas its mode and device values, by element how it is processed. What a
 * machine offers comes from its extension's hooks.
 */
export class ProcessingDataSource extends AddedElements {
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
        if (!entries.has(id)) entries.set(id, { mode: this.defaultDeviceMode, data: {}, displays: new Map() });
    const read: Record<string, LiveCanvasParameters> = {};
    const unknown: Record<string, ElementSummary[]> = {};
    for (const [canvasId, canvas] of entries) {
      const { mode } = canvas;
      const values: Values = deepCopy(canvas.data?.[mode] ?? {});
      ext?.util?.handlePathPlanning?.(values, mode);
      const elements = canvases.find(canvas => canvas.id === canvasId)?.displays ?? [];
      const onCanvas = new Map(withMasks(elements).map(item => [item.id, item]));
      const kept = canvas.displays instanceof Map ? [...canvas.displays] : Object.entries(canvas.displays ?? {});
      const displays: Record<string, ElementParameters> = {};
      for (const [id, record] of kept as [string, ElementParameters][]) {
        const element = onCanvas.get(id);
        if (element) displays[id] = this.completeRecord(deepCopy(record), element, mode, values);
      }
      read[canvasId] = { mode, data: { ...deepCopy(this.defaultDeviceValues[mode] ?? {}), ...values }, displays };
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
    const canvases = Object.entries(this.data).map(([id, parameters]): [string, LeftCanvas] => {
      const looks = this.canvasManager?.getCanvas(id)?.getMultiDisplayConfig() ?? [];
      return [id, { parameters, material: this.officialMaterials.get(id), looks }];
    });
    return Object.fromEntries(canvases);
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
    const configs = new Map<string, Configs>();
    for (const { id, mode, data: values, displays } of canvases) {
      const own = left[id];
      const isKept =
        Boolean(mode && this.defaultDeviceValues[mode]) &&
        (!this.processingModes || this.processingModes.some(({ value }) => value === mode));
      const canvas = own
        ? { ...own.parameters, displays: {} }
        : this.setDefaultCanvasData(id, isKept ? { mode, data: values } : undefined);
      if (isChange) this.noteChange(id);
      this.data[id] = canvas;
      if (own) {
        this.officialMaterial = { id, value: own.material };
        this.pushModeConfig(id, canvas.mode);
      } else if (values?.material) {
        const material = this.convertMaterial(materialsById[values.material], canvas.mode, parameters);
        this.officialMaterial = { id, value: material };
      }
      const looks = new Map(own?.looks.map(look => [look.id, look]));
      const changed: Configs = [];
      for (const element of Object.values(displays)) {
        const before = own?.parameters.displays[element.id];
        const isSame = before && this.getImageType(before.type) === this.getImageType(element.type);
        const record = isSame ? deepCopy(before) : this.setDefaultDisplayData(id, element);
        canvas.displays[element.id] = record;
        const isOther = isSame && this.followDesign(record, element, canvas.mode);
        const look = isSame && !isOther && looks.get(element.id);
        if (look) changed.push(look);
        else if (isOther || this.looksOtherwise(record, element)) {
          changed.push({ id: element.id, config: displayConfigOf(this.findType(record.processingType)) });
        }
      }
      configs.set(id, changed);
    }
    for (const { id, data: values = {} } of canvases)
      if (left[id]) this.takeWorkpiece(id, values, materialsById[values.material], parameters);
    if (this.canvasId) this.setCanvas(this.canvasId);
    for (const [id, list] of configs) this.updateMultiDisplayConfig(list, id);
    this.emit(DATA_SOURCE_EVENTS.UPDATE_FORM_DATA);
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

  /** Values belong to a machine; how an element is processed, and whether it is, the user may have changed since. */
  private followDesign(record: ElementParameters, now: PreviousElement, mode: string): boolean {
    record.processIgnore = Boolean(now.processIgnore);
    const { processingType, isFill = false, setAside } = now;
    if (!processingType) return false;
    const wanted = wantedWay({ processingType, isFill, setAside });
    if (wanted.processingType === wantedWay(record).processingType) return false;
    record.setAside = { ...wanted, by: record.processingType };
    const imageType = this.getImageType(record.type);
    return chooseWay(record, this.getProcessingTypes({ mode, imageType })) !== undefined;
  }

  /** Lines became areas, or the element has no colour that says here how it is processed. */
  private looksOtherwise({ isFill, processingType }: ElementParameters, before: PreviousElement): boolean {
    if (Boolean(isFill) !== Boolean(before.isFill)) return true;
    const { processingType: former = processingType } = before;
    // Printers have no colours for that: elements keep those that they have.
    return former !== processingType && Boolean(this.findType(processingType)?.color);
  }

  // ---- asked by extensions

  checkProcessingType(): void {
    for (const [canvasId, { mode, displays }] of Object.entries(this.data)) {
      const configs: Configs = [];
      for (const [id, element] of Object.entries(displays)) {
        const imageType = this.getImageType(element.type);
        const offered = this.getProcessingTypes({ mode, imageType });
        if (offered.some(({ value }) => value === element.processingType)) continue;
        const type = chooseWay(element, offered);
        if (type) configs.push({ id, config: displayConfigOf(type) });
      }
      if (configs.length > 0) this.noteChange(canvasId);
      this.updateMultiDisplayConfig(configs, canvasId);
    }
  }

  // ---- the overview

  getProcessDataList(canvasId: string, ids: readonly string[]): ProcessDataGroup[] {
    logger.info('=> getProcessDataList');
    return groupByParameters(this.data[canvasId]?.displays ?? {}, ids, {
      types: this.getProcessingTypes({}),
      defaults: this.getDefaultElementValues(),
      deviceValues: this.getDeviceFormValues(canvasId),
    });
  }
  readonly parseProcessingOmitFields = parseProcessingOmitFields;
  readonly filterOmitFields = filterOmitFields;
  readonly deepValuesIterator = deepValuesIterator;
}
