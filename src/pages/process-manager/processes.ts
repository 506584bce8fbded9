import { get } from 'lodash-es';
import type { ProcessRow, ProcessSorting } from '@/protocol/shell-processes';

export interface NamedRow extends ProcessRow {
  /** What the table shows of the first page. */
  url: string;
}

const oneDecimal = new Intl.NumberFormat('en-US', { minimumFractionDigits: 1, maximumFractionDigits: 1 });
export const formatCpu = (percent: number): string => oneDecimal.format(percent);

const twoDecimals = new Intl.NumberFormat('en-US', { maximumFractionDigits: 2, useGrouping: false });
export const toMegabytes = (kilobytes: number | undefined): string =>
  kilobytes === undefined ? 'N/A' : `${twoDecimals.format(kilobytes / 1024)} MB`;
export const toGigabytes = (kilobytes: number): string => `${twoDecimals.format(kilobytes / 1024 ** 2)} GB`;

const pageOf = ({ webContents }: ProcessRow) => webContents?.[0];

/** Projects and embedded web pages. The application's other pages aren't tabs. */
const isTab = (row: ProcessRow): boolean => {
  const { type, URL: url = '' } = pageOf(row) ?? {};
  return type === 'browserView' && (!url.includes('/pages/') || url.includes('/pages/embed-page/'));
};

const shorten = (url: string): string => {
  if (url.startsWith('file://')) return url.split('/').filter(Boolean).slice(-3).join('/');
  const { pathname, search } = URL.canParse(url) ? new URL(url) : { pathname: url, search: '' };
  return (pathname + search).slice(0, 30);
};

/** Gives each row the name of its page; tabs are numbered in the host's order. */
export function nameRows(rows: ProcessRow[]): NamedRow[] {
  const tabs = rows.filter(isTab);
  return rows.map(row => {
    const address = pageOf(row)?.URL ?? '';
    const place = tabs.indexOf(row);
    const own = address.indexOf('/pages/');
    const url = own < 0 ? '' : address.slice(own);
    return { ...row, url: place < 0 ? url : `标签页 #${place + 1} — ${shorten(address)}` };
  });
}

/** Rows without the value come last. */
export function sortRows<Row extends ProcessRow>(rows: Row[], { path, how }: ProcessSorting): Row[] {
  if (!path || !how) return rows;
  const sign = how === 'ascending' ? 1 : -1;
  const valueOf = (row: Row) => get(row, path) as string | number | undefined;
  return [...rows].sort((one, other) => {
    const [a, b] = [valueOf(one), valueOf(other)];
    if (a === undefined || b === undefined) return Number(a === undefined) - Number(b === undefined);
    return a === b ? 0 : sign * (a < b ? -1 : 1);
  });
}

/** The order after a click on a column's head. */
export const nextSorting = ({ path: last, how }: ProcessSorting, path: string): ProcessSorting => ({
  path,
  how: last === path && how === 'ascending' ? 'descending' : 'ascending',
});
