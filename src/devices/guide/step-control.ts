import { waitForElement } from '@/platform/dom';
import type { GuideStep } from './guide-types';

export interface Padding {
  top: number;
  right: number;
  bottom: number;
  left: number;
}

/** As in a style sheet: one to four values. */
export function paddingOf({ elementPadding = '' }: GuideStep): Padding {
  const given = elementPadding
    .trim()
    .split(/\s+/)
    .map(text => parseInt(text, 10) || 0);
  const [top = 0, right = top, bottom = top, left = right] = given;
  return { top, right, bottom, left };
}

/** The control that a step is about, as soon as it is there. */
export async function findControl({
  element,
  elementItemId,
  elementItemDom,
}: GuideStep): Promise<HTMLElement | undefined> {
  if (!element) return undefined;
  const control = await waitForElement({ selector: element, targetId: elementItemId });
  if (!elementItemDom) return control;
  return control?.querySelector<HTMLElement>(elementItemDom) ?? undefined;
}

/** Controls go with what they belong to; some are only hidden. */
export const isShown = (control: HTMLElement): boolean => control.getClientRects().length > 0;
