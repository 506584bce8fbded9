import DOMPurify from 'dompurify';

/** A dialog's text may have form and pictures, and nothing that runs, asks or styles the page around it. */
export const cleanHtml = (html = ''): string =>
  DOMPurify.sanitize(html, { USE_PROFILES: { html: true }, FORBID_TAGS: ['form', 'input', 'button', 'style'] });
