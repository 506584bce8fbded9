import { read, utils } from '@e965/xlsx';
import { expect, it, vi } from 'vitest';
import { varSourceType } from '../names';

const written = new Map<string, Uint8Array>();
vi.mock('@/platform/bridge', () => ({
  fileHelper: {
    exactWriteFile: async (path: string, data: Uint8Array) => void written.set(path, data),
    zipDir: async () => {},
    saveLargeFile: async () => {},
    removeProjectDirSync: () => {},
    removeFile: async () => {},
  },
}));
const { exportExcel } = await import('./export-table');

it('writes a sheet that others read as it was', async () => {
  const names = ['Name', 'Number'];
  const texts = [
    ['Käthe & <Söhne>', '007'],
    ['', '1/2'],
    ['two\nlines', ' =1+1'],
  ];
  const variables = names.map((name, at) => ({ id: String(at), name, type: varSourceType.TEXT }));
  const cells = (row: string[]) =>
    row.map((value, at) => ({
      id: `${value}${at}`,
      varID: String(at),
      name: names[at],
      type: varSourceType.TEXT,
      value,
    }));
  await exportExcel(
    'How to fill this in',
    variables as never,
    new Map(texts.map((row, at) => [String(at), { id: String(at), data: cells(row) }])) as never,
  );
  const sheet = [...written].find(([path]) => path.endsWith('.xlsx'))![1];
  const book = read(sheet, { type: 'array', cellText: true });
  const rows = utils.sheet_to_json<string[]>(book.Sheets[book.SheetNames[0]], { header: 1, raw: false, defval: '' });
  expect(rows[0][0]).toBe('How to fill this in');
  expect(rows.slice(1, 5).map(row => row.slice(0, 2))).toEqual([names, ...texts]);
});
