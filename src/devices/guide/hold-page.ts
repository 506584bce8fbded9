import { waitForElement } from '@/platform/dom';
import type { GuideStep } from './guide-types';
import { findControl } from './step-control';

const swallow = (event: Event) => event.stopPropagation();

/** The choice that a step asks for stays open. */
async function holdMenu({ elementType, guideHighLight }: GuideStep, signal: AbortSignal): Promise<void> {
  if (elementType !== 'selectOption' || !guideHighLight) return;
  const menu = await waitForElement({ selector: '.n-base-select-menu' });
  if (!menu || signal.aborted) return;
  const container = menu.closest('.v-binder-follower-container');
  container?.classList.add('guide-menu');
  menu.addEventListener('wheel', swallow, { capture: true, signal });
  signal.addEventListener('abort', () => container?.classList.remove('guide-menu'));
}

/** The control doesn't scroll away from under its hole. */
async function holdScroller(step: GuideStep, signal: AbortSignal): Promise<void> {
  const control = await findControl(step);
  if (signal.aborted) return;
  for (let element = control?.parentElement; element; element = element.parentElement) {
    if (!/auto|scroll/.test(getComputedStyle(element).overflowY)) continue;
    const { style } = element;
    const { overflow } = style;
    style.overflow = 'hidden';
    signal.addEventListener('abort', () => (style.overflow = overflow));
    return;
  }
}

/** Keeps the page as a step needs it. Gives the function that lets go. */
export function holdPage(step: GuideStep): () => void {
  const held = new AbortController();
  void holdMenu(step, held.signal);
  void holdScroller(step, held.signal);
  return () => held.abort();
}
