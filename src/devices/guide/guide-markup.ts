import DOMPurify from 'dompurify';
import { translate } from '@/texts';

/** Texts of packages may hold markup, and nothing that runs or loads. */
export const guideMarkup = (key = ''): string =>
  DOMPurify.sanitize(translate(key), { USE_PROFILES: { html: true }, FORBID_TAGS: ['form', 'input', 'style', 'img'] });
