import { isSmallPicture } from '@/platform/files/small-picture';
import { getServiceSettings } from '@/platform/services/service-settings';
import type { Material } from '@/protocol/materials';

function originOf(address: unknown): string {
  try {
    return new URL(String(address), location.href).origin;
  } catch {
    return '';
  }
}

/** Where the services keep their pictures: below their own addresses, and beside those of the materials that are known. */
function trustedOrigins(known: readonly Material[]): Set<string> {
  const { environments = {}, storage = {} } = getServiceSettings();
  const addresses = [...Object.values(environments).flatMap(Object.values), ...Object.values(storage)];
  const pictures = known.flatMap(({ image, images }) => [image, images].flat());
  return new Set([location.origin, ...[...addresses, ...pictures].filter(Boolean).map(originOf)]);
}

/**
 * A material is shown in many places, for as long as it is in the list. One that came with a file, from whomever, must
 * not tell an address of theirs each time: such pictures are taken out, wherever in the record they are named.
 */
export function withoutForeignPictures(materials: readonly Material[], known: readonly Material[]): Material[] {
  const trusted = trustedOrigins(known);
  const isKept = (address: unknown) =>
    isSmallPicture(address) || (typeof address === 'string' && trusted.has(originOf(address)));
  const clean = (name: string, value: unknown) => {
    if (!/im(age|g)s?$/i.test(name)) return value;
    if (Array.isArray(value)) return value.filter(isKept);
    return isKept(value) ? value : '';
  };
  const records = materials.filter(material => material instanceof Object);
  return JSON.parse(JSON.stringify(records), clean) as Material[];
}
