/** What no file name may hold on any system, and what this application's names leave out. */
const FORBIDDEN = /[~!@#$%^*|=?;:'",<>{}[\]/\\]/g;

export const filterName = (typed: string): string => typed.replace(FORBIDDEN, '');
