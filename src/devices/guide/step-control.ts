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

/** Whether the user sees it: not hidden, nor below the job's screens or another dialog. */
export function isElementVisible(element?: Element | null): boolean {
  if (!element) return false;
  const { display, visibility, opacity } = getComputedStyle(element);
  const { left, top, width, height } = element.getBoundingClientRect();
  if (display === 'none' || visibility === 'hidden' || opacity === '0' || !(width > 0 && height > 0)) return false;
  const screens = document.getElementById('processing-container')?.parentElement;
  if (screens && getComputedStyle(screens).display !== 'none') return false;
  const above = document.elementFromPoint(left + width / 2, top + height / 2);
  return Boolean(above && (element.contains(above) || above.classList.contains('n-modal-mask')));
}
