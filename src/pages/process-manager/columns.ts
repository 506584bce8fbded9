/*
 * Describes the columns of a table of processes and sorts rows by them. A column has a `value` to
 * compare and a `show` text to display, so that numbers are sorted unrounded.
 */
import type { ProcessRow, ProcessSorting } from '@/protocol/shell-processes';

interface Column {
  path: string;
  title: string;
  value: (row: ProcessRow) => string | number;
  show: (row: ProcessRow) => string;
  number?: boolean;
}

const pageOf = ({ webContents }: ProcessRow) =>
  webContents?.map(({ URLDomain, URL }) => URLDomain || URL).join(', ') ?? '';
const memoryOf = ({ memory }: ProcessRow) => memory.workingSetSize ?? 0;

/**
 * `path` only names the column for sorting; it isn't used to read the row.
 */
export const columns: Column[] = [
  { path: 'pid', title: 'PID', value: row => row.pid, show: row => String(row.pid), number: true },
  { path: 'type', title: 'Type', value: row => row.type, show: row => row.type },
  { path: 'webContents.0.URLDomain', title: 'Page', value: pageOf, show: pageOf },
  {
    path: 'cpu.percentCPUUsage',
    title: 'CPU %',
    value: row => row.cpu.percentCPUUsage,
    show: row => row.cpu.percentCPUUsage.toFixed(1),
    number: true,
  },
  {
    path: 'memory.workingSetSize',
    title: 'Memory MB',
    value: memoryOf,
    // 204800 is shown as 200.0, while a size of 0 or none gives a dash.
    show: row => (memoryOf(row) ? (memoryOf(row) / 1024).toFixed(1) : '–'),
    number: true,
  },
];

export const sortRows = (rows: ProcessRow[], { path, how }: ProcessSorting): ProcessRow[] => {
  const column = columns.find(one => one.path === path);
  // Without a known column or a direction the same array comes back, otherwise a sorted copy.
  if (!column || !how) return rows;
  const sign = how === 'ascend' ? 1 : -1;
  return [...rows].sort((a, b) => {
    const [one, other] = [column.value(a), column.value(b)];
    return sign * (typeof one === 'number' ? one - Number(other) : one.localeCompare(String(other)));
  });
};
