import { byGroupTag, GROUP_PREFIX } from '../grouping';
import type { ElementRecord } from '../model/record';

/** A build without a version: none of the rules for old files apply. */
export const UNKNOWN_VERSION = '0.0.0.0';

const BLUE = '#2366ff';
const RED = '#fe0002';
const BLACK = '#000000';
/** A layer of old files that has become the black one. */
const GREY = '#444444';

/** A group of one element is no group. */
export function ungroupSingleMemberTags({ displays = [] }: { displays?: ElementRecord[] }): void {
  const grouped = displays.filter((record): record is ElementRecord & { groupTag: string } => !!record.groupTag);
  for (const [tag, members] of byGroupTag(grouped))
    if (members.length === 1) members[0].groupTag = tag.replace(GROUP_PREFIX, '');
}

export function scaleTextSpacing({ style, scale }: ElementRecord): void {
  const factor = scale?.y ?? 1;
  if (style?.leading) style.leading *= factor;
  if (style?.letterSpacing) style.letterSpacing *= factor;
}

export function pickMigrationLayerColor(record: ElementRecord): void {
  if (record.layerTag && record.layerColor) return;
  let color = BLACK;
  if (record.type === 'BITMAP' || record.lineColor === 0xfa9228) color = BLUE;
  else if (record.lineColor === 0x9926ff || record.lineColor === 0x27a0f3) color = RED;
  record.layerTag = record.layerColor = color;
}

export function replaceGreyLayerTag(record: ElementRecord): void {
  if (record.layerTag === GREY) record.layerTag = record.layerColor = BLACK;
}

export function replaceGreyLayerData({ layerData }: { layerData?: Record<string, unknown> }): void {
  if (!layerData || !Object.hasOwn(layerData, GREY)) return;
  layerData[BLACK] = layerData[GREY];
  delete layerData[GREY];
}

export interface FontAttrs {
  fontFamily: string;
  fontSubfamily: string;
  fontSource: string;
  isUppercase: boolean;
}

export function getFontAttrs({ style }: ElementRecord): FontAttrs {
  const { fontFamily, fontSubfamily, fontSource, isUppercase } = style ?? {};
  return {
    fontFamily: (Array.isArray(fontFamily) ? fontFamily[0] : fontFamily) ?? '',
    fontSubfamily: fontSubfamily ?? '',
    fontSource: fontSource ?? '',
    isUppercase: isUppercase ?? false,
  };
}
