import { translate } from '@/texts';
import type { BatchVariable } from '../data/table';
import { varSourceType } from '../names';

/** The longest name that can be typed. */
export const MAX_LENGTH = 10;

const WORDS: Record<varSourceType, string> = {
  [varSourceType.TEXT]: 'device.element_container.text',
  [varSourceType.BITMAP]: 'device.element_container.image',
  [varSourceType.VECTOR]: 'device.element_container.vector',
};

/** The kind's word, and a number that no variable of this kind has yet. */
export function nextVariableName(variables: readonly BatchVariable[], type: varSourceType): string {
  const numbers = variables
    .filter(variable => variable.type === type)
    .map(({ name }) => Number(/^[^_]*_(\d+)$/.exec(name)?.[1] ?? 0));
  return `${translate(WORDS[type])}_${Math.max(0, ...numbers) + 1}`;
}
