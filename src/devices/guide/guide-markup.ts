import DOMPurify from 'dompurify';
import { translate } from '@/texts';

const FORBIDDEN = ['form', 'input', 'style', 'img'];

/** Texts of packages may hold markup, and nothing that runs or loads. */
export function guideMarkup(key = ''): string {
  const rules = { USE_PROFILES: { html: true }, FORBID_TAGS: FORBIDDEN, RETURN_DOM_FRAGMENT: true as const };
  const box = document.createElement('div');
  box.append(DOMPurify.sanitize(translate(key), rules) ?? '');
  // A link must not take the project's page away.
  for (const link of box.querySelectorAll('a')) Object.assign(link, { target: '_blank', rel: 'noopener' });
  return box.innerHTML;
}
