/*
 * Checks the pure functions behind the process table with made-up rows: page names, the sort order
 * over several clicks, and the text of figures. The rows carry only the fields those functions
 * read.
 */
import { expect, it } from 'vitest';
import type { ProcessRow } from '@/protocol/shell-processes';
import { formatCpu, nameRows, nextSorting, sortRows, toMegabytes } from './processes';

/**
 * An empty type leaves out webContents altogether, so such a row stands for a process without a
 * page.
 */
const row = (pid: number, type = '', URL = '', workingSetSize?: number): ProcessRow => ({
  pid,
  type: 'renderer',
  cpu: { percentCPUUsage: 0 },
  memory: { workingSetSize },
  ...(type && { webContents: [{ type, id: String(pid), pid, URL, URLDomain: '' }] }),
});
const host = 'http://v.loomwork.localhost';

it('numbers the tabs and names the other pages', () => {
  const rows = [
    row(1),
    row(2, 'browserView', `${host}/?a=1`),
    row(3, 'browserView', `${host}/pages/home/`),
    row(4, 'browserView', `${host}/pages/embed-page/?u=https%3A%2F%2Fdesigns.example`),
    row(5, 'browserView', 'file:///a/b/c/d.html'),
    row(6, 'frame', 'https://designs.example/all'),
  ];
  // Only browserView rows outside /pages/, or on the embed page, take a number, so #2 follows #1
  // although a home page lies between them. The embed address is cut to 30 characters, in the
  // middle of an escape.
  expect(nameRows(rows).map(({ url }) => url)).toEqual([
    '',
    '标签页 #1 — /?a=1',
    '/pages/home/',
    '标签页 #2 — /pages/embed-page/?u=https%3A%',
    '标签页 #3 — b/c/d.html',
    '',
  ]);
});

it('sorts up first, then down and up again, and leaves what is unknown at the end', () => {
  const rows = [row(1, '', '', 5), row(2), row(3, '', '', 9), row(4, '', '', 1)];
  const path = 'memory.workingSetSize';
  const orders: number[][] = [];
  let sorting = { path: null, how: null } as Parameters<typeof nextSorting>[0];
  for (let click = 0; click < 3; click++) {
    sorting = nextSorting(sorting, path);
    // Each click sorts the untouched rows again, so row 2, which has no value, stays last even
    // when the sign turns.
    orders.push(sortRows(rows, sorting).map(({ pid }) => pid));
  }
  expect(orders).toEqual([
    [4, 1, 3, 2],
    [3, 1, 4, 2],
    [4, 1, 3, 2],
  ]);
});

it('writes figures with a fixed number of places', () => {
  expect([0, 12.345, 99.96, 1234.56].map(formatCpu)).toEqual(['0.0', '12.3', '100.0', '1,234.6']);
  expect([toMegabytes(undefined), toMegabytes(2048)]).toEqual(['N/A', '2 MB']);
});
