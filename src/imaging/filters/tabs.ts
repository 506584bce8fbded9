/*
 * Gives the keys of the basic and the AI filter tab and lists both with their labels.
 */
import type { TextKey } from '@/texts';

export const ImageProcessTab = { BASIC_FILTER: 'basicFilter', AI_FILTER: 'aiFilter' } as const;

export const IMAGE_PROCESS_TABS: readonly { key: string; label: TextKey }[] = [
  { key: ImageProcessTab.BASIC_FILTER, label: 'editor.image_filter.filter' },
  { key: ImageProcessTab.AI_FILTER, label: 'editor.v1_0.aiFilter.aiFilter' },
];
