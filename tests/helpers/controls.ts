import type { ElementHandle, Frame, JSHandle } from 'puppeteer-core';
import type { Place } from './hand';

/** Runs in a page: the control with this text or label that can be pressed. */
function findControl(wanted: string): Element | undefined {
  const isMeant = (one: HTMLElement) =>
    one.innerText.trim() === wanted ||
    one.getAttribute('aria-label') === wanted ||
    (one.matches('.machine-row') && one.innerText.includes(wanted));
  const controls = document.querySelectorAll<HTMLButtonElement>(
    'button, [role=tab], .n-base-select-option, .n-dropdown-option-body, .n-radio, .scheme-option',
  );
  return [...controls].findLast(one => isMeant(one) && one.getClientRects().length > 0 && !one.disabled);
}

const findElement = (selector: string) =>
  [...document.querySelectorAll(selector)].find(one => one.getClientRects().length > 0);

export type Wanted = { control: string } | { selector: string };

export async function find(frame: Frame, wanted: Wanted): Promise<ElementHandle<Element> | undefined> {
  const found: JSHandle<Element | undefined> =
    'control' in wanted
      ? await frame.evaluateHandle(findControl, wanted.control)
      : await frame.evaluateHandle(findElement, wanted.selector);
  return (found.asElement() as ElementHandle<Element> | null) ?? undefined;
}

interface Spot {
  place: Place;
  /** It is still coming, or goes already. */
  isOnItsWay?: boolean;
  /** What lies over it there. */
  cover?: string;
}

/** Runs in a page: the middle of an element, or another place in it, when the page is next drawn. */
async function spotOf(element: Element, inside?: Place): Promise<Spot> {
  const isDrawn = await Promise.race([
    new Promise(requestAnimationFrame),
    new Promise<false>(done => setTimeout(() => done(false), 1000)),
  ]);
  const find = () => {
    const { left, top, width, height } = element.getBoundingClientRect();
    const [x, y] = inside ?? [width / 2, height / 2];
    return [left + x, top + y] as const;
  };
  const isHit = ([x, y]: Place) => element.contains(document.elementFromPoint(x, y));
  if (!isHit(find()) && !inside) element.scrollIntoView({ block: 'nearest', inline: 'nearest' });
  const place = find();
  if (isDrawn === false) return { place, cover: 'a page that isn’t drawn' };
  // A hand is slower than what comes up, and what goes hears nothing any more.
  if (element.closest('[class*="-enter-active"], [class*="-leave-active"]')) return { place, isOnItsWay: true };
  if (isHit(place)) return { place };
  const cover = document.elementFromPoint(...place);
  const name = cover && [cover.localName, cover.id && `#${cover.id}`, ...[...cover.classList].map(one => `.${one}`)];
  return { place, cover: name?.join('') ?? 'the window’s edge' };
}

/** Where an element lies in the window. */
export async function spotInWindow(element: ElementHandle): Promise<Spot> {
  let spot = await element.evaluate(spotOf);
  for (let frame = element.frame; frame.parentFrame(); frame = frame.parentFrame()!) {
    const holder = await frame.frameElement();
    if (!holder) return { ...spot, cover: 'nothing: its page has gone' };
    const outside = await holder.evaluate(spotOf, spot.place);
    spot = { ...spot, place: outside.place, cover: spot.cover ?? outside.cover };
  }
  return spot;
}

/**
 * Whether a press reaches the element's page. For a moment after views have changed their places, the browser still gives it
 * to the one that lay there before; no hand is so quick.
 */
export async function isHeard(element: ElementHandle, press: () => unknown): Promise<boolean> {
  const page = await element.evaluateHandle(() => {
    const heard = new Promise<true>(resolve => {
      window.addEventListener('pointerdown', () => resolve(true), { capture: true, once: true });
    });
    return { heard };
  });
  await press();
  const isInTime = page.evaluate(({ heard }) =>
    Promise.race([heard, new Promise<false>(done => setTimeout(() => done(false), 2000))]),
  );
  // A page that goes with the press has heard it.
  return isInTime.catch(() => true);
}
