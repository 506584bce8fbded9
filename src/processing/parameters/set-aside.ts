import type { ElementParameters } from '@/protocol/element-parameters';
import { PROCESSING_TYPE } from '@/protocol/processing';
import type { ProcessingTypeDescriptor } from '@/project/device-extension';

// What a mode or a machine can't do is kept for the next one that can. It lies in the records themselves, since undo,
// copying and files put others in their place.

type Way = Pick<ElementParameters, 'processingType' | 'isFill'>;

/** How an element is to be processed wherever that can be done. */
export const wantedWay = ({ processingType, isFill, setAside }: Way & Pick<ElementParameters, 'setAside'>): Way =>
  // Whoever has chosen another way meanwhile means that one.
  setAside && setAside.by === processingType ? setAside : { processingType, isFill };

/** The record is processed in another way than it was meant to be, or in that way again. */
export function noteWanted(record: ElementParameters, { processingType, isFill }: Way): void {
  if (!processingType || processingType === record.processingType) delete record.setAside;
  else record.setAside = { processingType, isFill, by: record.processingType };
}

const isCut = (type: string) => type === PROCESSING_TYPE.VECTOR_CUTTING;

/**
 * The first that fills areas, or the first that doesn't, if there is one. What was only engraved in its former way doesn't
 * fall out of the sheet.
 */
export function alike(offered: readonly ProcessingTypeDescriptor[], isArea = false, former = '') {
  const harmless = offered.filter(({ value }) => !isCut(value));
  const ways = former && !isCut(former) && harmless.length > 0 ? harmless : offered;
  return ways.find(({ isFill }) => Boolean(isFill) === Boolean(isArea)) ?? ways[0];
}

/** Chooses among the ways that are offered. Gives the new one if that changes anything. */
export function chooseWay(
  record: ElementParameters,
  offered: readonly ProcessingTypeDescriptor[],
): ProcessingTypeDescriptor | undefined {
  const wanted = wantedWay(record);
  const find = (type: string) => offered.find(({ value }) => value === type);
  const next =
    find(wanted.processingType) ?? find(record.processingType) ?? alike(offered, wanted.isFill, wanted.processingType);
  const isOther = next !== undefined && next.value !== record.processingType;
  if (isOther) {
    record.processingType = next.value;
    record.isFill = next.value === wanted.processingType ? wanted.isFill : (next.isFill ?? record.isFill);
  }
  noteWanted(record, wanted);
  return isOther ? next : undefined;
}
