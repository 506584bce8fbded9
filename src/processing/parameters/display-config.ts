import type { ProcessingTypeDescriptor } from '@/project/device-extension';
import type { DisplayConfig } from './records';

const toColour = (text?: string): number | undefined => {
  const colour = text?.trim() ? Number(text.trim().replace(/^#/, '0x')) : Number.NaN;
  return Number.isFinite(colour) ? colour : undefined;
};

/** The look of elements that are processed in this way. */
export function displayConfigOf(type?: ProcessingTypeDescriptor): DisplayConfig {
  const config = { isFill: type?.isFill, lineColor: toColour(type?.color), fillColor: toColour(type?.fillColor) };
  return Object.fromEntries(Object.entries(config).filter(([, value]) => value !== undefined));
}
