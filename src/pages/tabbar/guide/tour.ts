import { driver, type Config, type Driver } from 'driver.js';
import 'driver.js/dist/driver.css';
import './tour.css';
import { fillPopover } from './guide-popover';
import type { GuideStep } from './guide-steps';

export interface TourOptions extends Config {
  /** Of the button that leaves the tour before its end. */
  skipText?: string;
}

/** A press beside what it offers leaves the keyboard there. */
document.addEventListener('mousedown', event => {
  const isOffered = event.target instanceof Element && event.target.closest('button, [tabindex="0"]');
  if (document.body.matches('.driver-active') && !isOffered) event.preventDefault();
});

/** Leads over the places that stand for the controls of other pages. */
export function createTour(steps: GuideStep[], { skipText, ...options }: TourOptions): Driver {
  return driver({
    allowClose: true,
    overlayClickBehavior: 'none',
    stagePadding: 0,
    stageRadius: 2,
    animate: false,
    allowKeyboardControl: false,
    popoverOffset: 12,
    ...options,
    progressText: '{{current}}/{{total}}',
    steps: steps.map(({ element, alias, leadsOn, popover: { side, align, popoverClass } = {} }) => ({
      element: alias ?? element,
      ...(leadsOn && { disableActiveInteraction: false }),
      // The text comes when it is drawn.
      popover: { side, align, description: ' ', ...(popoverClass && { popoverClass }) },
    })),
    onPopoverRender(popover, { index = 0 }) {
      fillPopover(popover, steps[index]);
      popover.previousButton.style.display = index > 0 ? '' : 'none';
      if (!skipText) return;
      popover.closeButton.textContent = skipText;
      popover.closeButton.ariaLabel = skipText;
      popover.closeButton.id = 'skipGuide_editor';
      popover.footerButtons.prepend(popover.closeButton);
    },
  });
}
