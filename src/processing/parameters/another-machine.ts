// What becomes of the elements' records when another machine is made the current one.
import { deepCopy } from '@/canvas/model/deep-copy';
import type { ElementParameters } from '@/protocol/element-parameters';
import type { Material } from '@/protocol/materials';
import type { Values } from '@/project/device-extension';
import { displayConfigOf } from './display-config';
import { makeRecord, type Place } from './element-records';
import type { MachineOffers } from './machine-offers';
import { imageTypeOf, type DisplayConfig, type ElementSummary, type LiveCanvasParameters } from './records';
import { chooseWay, wantedWay } from './set-aside';

type PreviousElement = Partial<ElementParameters> & ElementSummary;

/** A canvas before the machine changed. */
export interface PreviousCanvas {
  id: string;
  mode?: string;
  data?: Values;
  /** A list, or a record by id. */
  displays: ArrayLike<PreviousElement> | Record<string, PreviousElement>;
}

/** A canvas as it was left with another machine. */
export interface LeftCanvas {
  parameters: LiveCanvasParameters;
  material?: Material;
  /** By element. */
  looks: Map<string, DisplayConfig>;
}

/**
 * Values belong to a machine; how an element is processed, and whether it is, the user may have changed since. True when
 * it is processed in another way than it was left.
 */
function followDesign(machine: MachineOffers, record: ElementParameters, now: PreviousElement, mode: string): boolean {
  record.processIgnore = Boolean(now.processIgnore);
  const { processingType, isFill = false, setAside } = now;
  if (!processingType) return false;
  const wanted = wantedWay({ processingType, isFill, setAside });
  if (wanted.processingType === wantedWay(record).processingType) return false;
  record.setAside = { ...wanted, by: record.processingType };
  const imageType = imageTypeOf(record.type);
  return chooseWay(record, machine.getProcessingTypes({ mode, imageType })) !== undefined;
}

/** Lines became areas, or the element has no colour that says here how it is processed. */
function looksOtherwise(
  machine: MachineOffers,
  { isFill, processingType }: ElementParameters,
  before: PreviousElement,
): boolean {
  if (Boolean(isFill) !== Boolean(before.isFill)) return true;
  const { processingType: former = processingType } = before;
  // Printers have no colours for that: elements keep those that they have.
  return former !== processingType && Boolean(machine.findType(processingType)?.color);
}

/** The element's record for the machine, as it was `left` with that if it was; and its look, if that is another one. */
export function recordForMachine(
  machine: MachineOffers,
  place: Place,
  element: PreviousElement,
  left?: LeftCanvas,
): { record: ElementParameters; look?: DisplayConfig } {
  const before = left?.parameters.displays[element.id];
  const isKnown = before !== undefined && imageTypeOf(before.type) === imageTypeOf(element.type);
  const record = isKnown ? deepCopy(before) : makeRecord(machine, place, element);
  const isOtherWay = isKnown && followDesign(machine, record, element, place.deviceValues.mode);
  const known = isKnown && !isOtherWay ? left?.looks.get(element.id) : undefined;
  if (known) return { record, look: known };
  const isOtherLook = isOtherWay || looksOtherwise(machine, record, element);
  return { record, look: isOtherLook ? displayConfigOf(machine.findType(record.processingType)) : undefined };
}
