// The records of elements that come to a canvas: new ones, those of a file, and what is brought from elsewhere.
import { deepCopy } from '@/canvas/model/deep-copy';
import { activeBlockOf, type ElementParameters, type TypeParameters } from '@/protocol/element-parameters';
import type { Material } from '@/protocol/materials';
import { MaterialType, PROCESSING_TYPE } from '@/protocol/processing';
import type { CopiedParameters } from '@/project/processing-data-source';
import type { ProcessingTypeDescriptor, Values } from '@/project/device-extension';
import type { MachineOffers } from './machine-offers';
import { imageTypeOf, pickKnown, pickUsable, type ElementSummary, type LiveCanvasParameters } from './records';
import { chooseWay, noteWanted, wantedWay } from './set-aside';
import { adopt, isOwnChoice, letGo, ownOf, takeAdvice } from './whose-value';

/** What the records of a canvas are made for. */
export interface Place {
  /** With its mode. */
  deviceValues: Values;
  material?: Material;
}

/** What is known of an element that gets its first record, or one for another machine. */
export type NewElement = Partial<ElementParameters> & Pick<ElementSummary, 'type' | 'isFill'>;

/** The record with which an element begins. */
export function makeRecord(machine: MachineOffers, place: Place, element: NewElement): ElementParameters {
  const { deviceValues, material } = place;
  const { mode } = deviceValues;
  const imageType = imageTypeOf(element.type);
  const { processingType: former = '', setAside } = element;
  const wanted = wantedWay({ processingType: former, isFill: Boolean(element.isFill), setAside });
  const own = machine
    .getProcessingTypes({ mode, imageType })
    .find(({ value, isFill }) => value === wanted.processingType && Boolean(isFill) === Boolean(wanted.isFill));
  const processingType =
    own?.value ?? machine.getDefaultProcessingType(mode, imageType, element.isFill, wanted.processingType);

  const defaults = machine.getDefaultElementValues();
  const data: Record<string, TypeParameters> = {};
  for (const { value: type } of machine.getProcessingTypes({ imageType })) {
    if (!defaults[type]) continue;
    data[type] = { ...machine.plainRecord(type), own: pickKnown(ownOf(element.data?.[type]), defaults[type]) };
    machine.follow(material, type, data[type], { mode });
  }

  const record: ElementParameters = {
    isFill: Boolean(machine.findType(processingType)?.isFill ?? element.isFill),
    type: element.type,
    processingType,
    data,
    processIgnore: Boolean(element.processIgnore),
  };
  noteWanted(record, wanted);
  machine.settle(record);
  machine.fit(deviceValues, record);
  return record;
}

/** Keeps the stored way of processing where the mode has it and it fits the element: lines, or areas. */
function keepWay(record: ElementParameters, { isFill }: ElementSummary, offered: ProcessingTypeDescriptor[]): void {
  const isAmong = (types: ProcessingTypeDescriptor[]) => types.some(({ value }) => value === record.processingType);
  if (!isAmong(offered)) chooseWay(record, offered);
  if (imageTypeOf(record.type) === 'BITMAP') return;
  const fitting = offered.filter(type => Boolean(type.isFill) === Boolean(isFill));
  if (fitting.length > 0 && !isAmong(fitting)) record.processingType = fitting[0].value;
  record.isFill = Boolean(isFill);
}

/** Earlier versions noted in each way of processing whether the element is left out. */
function readIgnored(record: ElementParameters): void {
  const parts = Object.values(record.data) as (TypeParameters & { processIgnore?: boolean })[];
  record.processIgnore ??= parts.some(({ processIgnore }) => processIgnore === true);
  for (const part of parts) delete part.processIgnore;
}

/** A stored record with all that has come since it was written. */
export function completeRecord(
  machine: MachineOffers,
  { deviceValues }: Place,
  element: ElementSummary,
  record: ElementParameters,
): ElementParameters {
  const defaults = machine.getDefaultElementValues();
  const isEmpty = Object.keys(record.data ?? {}).length === 0;
  record.type ??= element.type;
  record.data ??= {};
  const imageType = imageTypeOf(record.type);
  keepWay(record, element, machine.getProcessingTypes({ mode: deviceValues.mode, imageType }));
  readIgnored(record);

  for (const { value: name } of machine.getProcessingTypes({ imageType }))
    if (defaults[name] && !record.data[name]) {
      record.data[name] = machine.plainRecord(name);
      if (isEmpty && deviceValues.material) record.data[name].materialType = MaterialType.OFFICIAL;
    }
  const stored = Object.entries(record.data).map(([name, part]) => {
    part.materialType ||= MaterialType.CUSTOMIZE;
    part.parameter ??= {};
    part.own = pickUsable(part.own, defaults[name]);
    if (part.advised) part.advised = pickUsable(part.advised, defaults[name]);
    return { part, block: pickUsable(activeBlockOf(part), defaults[name]) };
  });
  machine.settle(record);
  machine.fit(deviceValues, record);
  const differing = stored.filter(({ part, block }) => adopt(part, block));
  if (differing.length > 0) machine.fit(deviceValues, record);
  return record;
}

/** Fits a copied record to the mode and the material of another canvas. */
export function moveRecord(
  machine: MachineOffers,
  from: Partial<Pick<CopiedParameters, 'material' | 'mode'>>,
  { deviceValues, material }: Place,
  element: ElementSummary,
  record: ElementParameters,
): void {
  const { mode } = deviceValues;
  record.processingType ||= PROCESSING_TYPE.VECTOR_ENGRAVING;
  chooseWay(record, machine.getProcessingTypes({ mode, imageType: imageTypeOf(element.type) }));
  const isSame = (deviceValues.material ?? 0) === (from.material ?? 0);
  const isAsBefore = isSame && (!material || mode === from.mode);
  if (!isAsBefore)
    for (const [type, part] of Object.entries(record.data)) {
      const advice = machine.recommend(material, type, part, { mode });
      if (!advice) {
        letGo(part);
        // What was meant for something else isn't for this.
        if (!isSame && deviceValues.material) delete part.advised;
      } else if (!isSame || !isOwnChoice(part, advice)) takeAdvice(part, advice);
    }
  machine.settle(record);
}

/** For an element whose original is in another project, or that has none. */
export function recordFromElsewhere(
  machine: MachineOffers,
  place: Place,
  element: ElementSummary,
  copied: CopiedParameters | undefined,
  isOwnMachine: boolean,
): ElementParameters {
  const { type, isFill, sourceId = '' } = element;
  const known = copied?.displays[sourceId];
  const usual = makeRecord(machine, place, { ...known, type, isFill });
  if (!known || !isOwnMachine) return usual;
  const record = deepCopy({ ...known, data: { ...usual.data, ...known.data } });
  // They were made within what another mode can do.
  for (const part of Object.values(record.data)) if (part.own) part.parameter = { customize: {} };
  completeRecord(machine, place, element, record);
  moveRecord(machine, copied, place, element, record);
  return record;
}

/** What several elements become is processed like the first of them, and only cut if they all were. */
export function likenessOf({ displays }: LiveCanvasParameters, { madeOf = [], isFill }: ElementSummary): string {
  const known = madeOf.filter(id => displays[id]);
  const among = (ids: string[], fits: (record: ElementParameters) => boolean) => {
    const found = ids.filter(id => fits(displays[id]));
    return found.length > 0 ? found : ids;
  };
  const processed = among(known, ({ processIgnore }) => !processIgnore);
  const harmless = among(processed, record => wantedWay(record).processingType !== PROCESSING_TYPE.VECTOR_CUTTING);
  return among(harmless, record => Boolean(record.isFill) === Boolean(isFill))[0] ?? '';
}
