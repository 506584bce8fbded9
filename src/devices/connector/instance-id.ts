/** Of a machine that reports none. Machines of one model that all report none are taken for one. */
export const FakeSnCode = 'fake_sn_code';

const isGiven = (power: unknown) => (Array.isArray(power) ? power.length > 0 : Boolean(power));

/** Extension id, serial number and power, as far as they are known. */
export function calcInstanceId(device: { extId: string; snCode?: string; power?: unknown }): string {
  const { extId, snCode, power } = device;
  if (!snCode) return extId;
  return isGiven(power) ? [extId, snCode, String(power)].join(':') : `${extId}:${snCode}`;
}

/** The first two parts of an instance id, under which the used machines are kept. */
export const usedKeyOf = (instanceId: string): string => instanceId.split(':').slice(0, 2).join(':');

/**
 * Factories give all machines of a model one name. Where another one has the same, the end of the serial number tells
 * which is meant.
 */
export function distinctName(
  instanceId: string,
  name: string,
  known: readonly { id: string; name?: unknown }[],
): string {
  const key = usedKeyOf(instanceId);
  const serialNumber = key.split(':')[1];
  const hasNamesake = known.some(other => other.name === name && usedKeyOf(other.id) !== key);
  return hasNamesake && serialNumber ? `${name} (${serialNumber.slice(-4)})` : name;
}

/** Whether two powers let the same parameters stand. A power that isn't known fits any. */
export function isEqualPower(one: unknown, other: unknown): boolean {
  if (Array.isArray(one) && Array.isArray(other))
    return one.length === other.length && one.every(watts => other.includes(watts));
  return one === other || !Number(one) || !Number(other);
}
