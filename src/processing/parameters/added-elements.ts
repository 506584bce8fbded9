import { deepCopy } from '@/canvas/model/deep-copy';
import { activeBlockOf, type ElementParameters, type TypeParameters } from '@/protocol/element-parameters';
import { MaterialType, PROCESSING_TYPE } from '@/protocol/processing';
import type { Values } from '@/project/device-extension';
import type { CopiedParameters } from '@/project/processing-data-source';
import { displayConfigOf } from './display-config';
import { MaterialValues } from './material-values';
import { pickUsable, type ElementSummary, type LiveCanvasParameters, type DisplayConfig } from './records';
import { chooseWay, wantedWay } from './set-aside';
import { adopt, isOwnChoice, letGo, takeAdvice } from './whose-value';

export type Configs = { id: string; config: DisplayConfig }[];

/** Parameters of elements that come: new ones, copies, and what is pasted from another project. */
export abstract class AddedElements extends MaterialValues {
  /** A stored record with all that has come since it was written. */
  protected completeRecord(
    record: ElementParameters,
    element: ElementSummary,
    mode: string,
    values: Values,
  ): ElementParameters {
    const imageType = this.getImageType(record.type ?? element.type);
    const offered = this.getProcessingTypes({ mode, imageType });
    const defaults = this.getDefaultElementValues();
    const isEmpty = Object.keys(record.data ?? {}).length === 0;
    record.type ??= element.type;
    record.data ??= {};

    if (!offered.some(({ value }) => value === record.processingType)) chooseWay(record, offered);
    if (imageType === 'VECTOR') {
      const isFill = Boolean(element.isFill);
      const fitting = offered.filter(candidate => Boolean(candidate.isFill) === isFill);
      if (fitting.length > 0 && !fitting.some(({ value }) => value === record.processingType))
        record.processingType = fitting[0].value;
      record.isFill = isFill;
    }

    const parts = Object.values(record.data) as (TypeParameters & { processIgnore?: boolean })[];
    record.processIgnore ??= parts.some(({ processIgnore }) => processIgnore === true);
    for (const part of parts) delete part.processIgnore;

    for (const { value: name } of this.getProcessingTypes({ imageType }))
      if (defaults[name] && !record.data[name]) {
        record.data[name] = this.plainRecord(name);
        if (isEmpty && values.material) record.data[name].materialType = MaterialType.OFFICIAL;
      }
    const stored = Object.entries(record.data).map(([name, part]): [TypeParameters, Values] => {
      part.materialType ||= MaterialType.CUSTOMIZE;
      part.parameter ??= {};
      part.own = pickUsable(part.own, defaults[name]);
      if (part.advised) part.advised = pickUsable(part.advised, defaults[name]);
      return [part, pickUsable(activeBlockOf(part), defaults[name])];
    });
    this.settle(record);
    this.fit({ mode, ...values }, record);
    if (stored.filter(([part, block]) => adopt(part, block)).length > 0) this.fit({ mode, ...values }, record);
    return record;
  }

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
    const deviceValues = this.getDeviceFormValues(targetCanvasId);
    const types = new Map(this.getProcessingTypes({}).map(type => [type.value, type]));
    const configs: Configs = [];
    for (const element of displayJSONs) {
      const { id, type, isFill } = element;
      if (target.displays[id]) continue;
      const sourceId = element.sourceId || this.likenessOf(target, element);
      const isOther = isFromElsewhere && Boolean(copied?.displays[sourceId]);
      const find = (canvasId: string) => (isOther ? undefined : this.data[canvasId]?.displays[sourceId]);
      // Something was copied from another canvas last, but this element was made from one beside it.
      const own = find(targetCanvasId);
      const source = own ?? find(sourceCanvasId);
      const record = source
        ? deepCopy(source)
        : this.recordFromElsewhere(targetCanvasId, element, isOwnMachine, copied);
      if (source && !own) this.moveRecord(record, element, this.getDeviceFormValues(sourceCanvasId), targetCanvasId);
      else if (source) record.type = type;
      const descriptor = types.get(record.processingType);
      configs.push({ id, config: displayConfigOf(descriptor) });
      this.fit(deviceValues, record);
      if (descriptor?.isFill && !isFill) record.isFill = true;
      target.displays[id] = record;
    }
    this.updateMultiDisplayConfig(configs, targetCanvasId);
    if (!target.data.material) return;
    this.materialExtHook.afterApplyMaterial?.({
      mode: target.mode,
      deviceValues: target.data,
      displays: target.displays,
      createDisplayIds: displayJSONs.map(({ id }) => id),
    });
  }

  /** What several elements become is processed like the first of them, and only cut if they all were. */
  private likenessOf({ displays }: LiveCanvasParameters, { madeOf = [], isFill }: ElementSummary): string {
    const known = madeOf.filter(id => displays[id]);
    const among = (ids: string[], fits: (record: ElementParameters) => boolean) => {
      const found = ids.filter(id => fits(displays[id]));
      return found.length > 0 ? found : ids;
    };
    const processed = among(known, ({ processIgnore }) => !processIgnore);
    const harmless = among(processed, record => wantedWay(record).processingType !== PROCESSING_TYPE.VECTOR_CUTTING);
    return among(harmless, record => Boolean(record.isFill) === Boolean(isFill))[0] ?? '';
  }

  /** Of an element whose original is in another project, or that has none. */
  private recordFromElsewhere(
    canvasId: string,
    element: ElementSummary,
    isOwnMachine: boolean,
    copied?: CopiedParameters,
  ): ElementParameters {
    const { type, isFill, sourceId = '' } = element;
    const known = copied?.displays[sourceId];
    const usual = this.setDefaultDisplayData(canvasId, { ...known, type, isFill });
    if (!known || !isOwnMachine) return usual;
    const { mode, data } = this.data[canvasId];
    const record = deepCopy({ ...known, data: { ...usual.data, ...known.data } });
    // They were made within what another mode can do.
    for (const part of Object.values(record.data)) if (part.own) part.parameter = { customize: {} };
    this.completeRecord(record, element, mode, data);
    this.moveRecord(record, element, copied, canvasId);
    return record;
  }

  /** Fits a copied record to the mode and the material of another canvas. */
  private moveRecord(
    record: ElementParameters,
    element: ElementSummary,
    from: Partial<Pick<CopiedParameters, 'material' | 'mode'>>,
    to: string,
  ): void {
    const { mode, data } = this.data[to];
    const imageType = this.getImageType(element.type);
    record.processingType ||= PROCESSING_TYPE.VECTOR_ENGRAVING;
    const offered = this.getProcessingTypes({ mode, imageType });
    chooseWay(record, offered);
    const material = this.getOfficialMaterial(to);
    const isSame = (data.material ?? 0) === (from.material ?? 0);
    const isAsBefore = isSame && (!material || mode === from.mode);
    for (const [type, part] of isAsBefore ? [] : Object.entries(record.data)) {
      const advice = this.recommend(material, type, part, { mode });
      if (advice && isSame && isOwnChoice(part, advice)) continue;
      if (advice) takeAdvice(part, advice);
      else letGo(part);
      // What was meant for something else isn't for this.
      if (!advice && !isSame && data.material) delete part.advised;
    }
    this.settle(record);
  }
}
