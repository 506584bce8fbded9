import type { PopoverDOM } from 'driver.js';
import { translate } from '@/texts';
import type { GuideStep } from './guide-steps';

const PICTURE = { width: 448, height: 280 };

/** Only pictures of ours: packages may name others. */
const toPicture = (address: string | null | undefined): string | undefined => {
  if (!address) return undefined;
  const url = new URL(/^[\w-]+\.\w+$/.test(address) ? `/images/guide/${address}` : address, location.href);
  return url.hostname.endsWith('loomwork.localhost') || url.protocol === 'data:' ? url.href : undefined;
};

/** What a package wrote as markup, as the text and the picture that are in it. */
function readMarkup(markup: string): { text: string; picture?: string | null } {
  const { body } = new DOMParser().parseFromString(markup, 'text/html');
  return { text: body.textContent?.trim() ?? '', picture: body.querySelector('img')?.getAttribute('src') };
}

/** Fills a tour's popover with a step's text, never with markup. */
export function fillPopover(popover: PopoverDOM, { descKey, picture, popover: { description } = {} }: GuideStep): void {
  const given = description ? readMarkup(description) : undefined;
  const text = document.createElement('p');
  const wording = descKey ? translate(descKey) : '';
  text.textContent = given?.text ? given.text.replace('{descKey}', wording) : wording;
  const address = toPicture(picture ?? given?.picture);
  const image = address ? [Object.assign(new Image(PICTURE.width, PICTURE.height), { src: address, alt: '' })] : [];
  popover.description.replaceChildren(...image, text);
  popover.description.style.display = 'block';
}
