import { Reply } from './server';

/** Text that stands between tags, or in an attribute. */
export const asText = (text: unknown): string => String(text).replace(/[&<>"]/g, sign => `&#${sign.charCodeAt(0)};`);

/** A value that stands in a script of a page. */
export const asScript = (value: unknown): string => JSON.stringify(value).replaceAll('<', '\\u003c');

export const htmlPage = (html: string): Reply => new Reply(html, 'text/html; charset=utf-8');
