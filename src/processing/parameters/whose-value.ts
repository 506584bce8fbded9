// Whose value counts: the user's, else what a material has recommended last, else the machine's. A record keeps the first
// two, and its blocks are made of all three. Whoever changes one of them has the blocks made anew.
import { isEqual, omit } from 'lodash-es';
import { deepCopy } from '@/canvas/model/deep-copy';
import { activeBlockOf, blockNameOf, type TypeParameters } from '@/protocol/element-parameters';
import { MaterialType } from '@/protocol/processing';
import type { Values } from '@/project/device-extension';

/** What a material says about one way of processing. */
export interface Advice extends Pick<TypeParameters, 'materialType' | 'planType'> {
  values: Values;
}

/** Makes the block that counts. */
export function settle(record: TypeParameters, defaults?: Values): Values {
  const block = deepCopy({ ...defaults, ...record.advised, ...record.own });
  record.parameter[record.materialType === MaterialType.OFFICIAL ? 'official' : 'customize'] = block;
  return block;
}

/** What the user has set stays only where the material says nothing. */
export function takeAdvice(record: TypeParameters, { values, ...source }: Advice): void {
  Object.assign(record, source, { advised: values, own: omit(record.own, Object.keys(values)) });
}

/** Whether the user has changed something since that the material would say. */
export function isOwnChoice({ materialType, advised, own = {} }: TypeParameters, { values }: Advice): boolean {
  const isFollowed = materialType !== MaterialType.CUSTOMIZE && advised !== undefined;
  return !isFollowed && Object.keys(values).some(name => name in own);
}

/** Nobody recommends any more what was recommended. It stays all the same. */
export function letGo(record: TypeParameters): void {
  record.materialType = MaterialType.CUSTOMIZE;
  delete record.parameter.official;
}

/** What the user sets in the block that counts. */
export function setOwn(record: TypeParameters, values: Values): void {
  record.own = { ...record.own, ...deepCopy(values) };
  Object.assign((record.parameter[blockNameOf(record)] ??= {}), deepCopy(values));
}

/** Whoever changes a recommendation has values of their own from then on. */
export function makeOwn(record: TypeParameters, values: Values): void {
  if (record.materialType !== MaterialType.CUSTOMIZE) record.parameter.customize = deepCopy(activeBlockOf(record));
  record.materialType = MaterialType.CUSTOMIZE;
  setOwn(record, values);
}

/** What a file holds counts, also if the version that wrote it didn't say whose it is. False where it did. */
export function adopt(record: TypeParameters, stored: Values): boolean {
  const block = activeBlockOf(record);
  const others = Object.fromEntries(Object.entries(stored).filter(([name, value]) => !isEqual(value, block[name])));
  if (Object.keys(others).length === 0) return false;
  const layer = record.materialType === MaterialType.CUSTOMIZE ? 'own' : 'advised';
  record[layer] = { ...record[layer], ...others };
  Object.assign(block, deepCopy(others));
  return true;
}

/** What goes along to another machine: what the user has set, but no set that was saved for the one before. */
export function ownOf(record?: TypeParameters): Values | undefined {
  const { materialType, parameter, advised, own } = record ?? {};
  if (materialType !== MaterialType.CUSTOMIZE) return advised && own;
  // It may have been copied by a version that didn't tell whose it is.
  return own ?? parameter?.customize;
}
