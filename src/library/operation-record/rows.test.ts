/*
 * Checks that `recordRows` numbers the steps from 1, turns their order round and ends with row 0
 * for the beginning. The second record has no title, so its row must show the placeholder name.
 */
import { expect, it } from 'vitest';
import type { OperationRecord } from '@/project/history/history-manager';
import { recordRows } from './rows';

const record = (id: string, title?: string) =>
  ({
    id,
    opeName: `【${id}】`,
    canvasInfo: { id: 'c1', title },
    objectInfoList: [{ id: 'a' }, { id: 'b' }],
  }) as OperationRecord;

it('lists the steps, the newest first, above the beginning', () => {
  const rows = recordRows([record('one', 'Coaster'), record('two')], 7);
  expect(rows.map(({ step, opeName }) => `${step}. ${opeName}`)).toEqual(['2. 【two】', '1. 【one】', '0. 初始状态']);
  expect(rows.map(({ info }) => info.canvasInfo)).toEqual(['画布名称（c1）', 'Coaster（c1）', '']);
  expect(rows[0].info.objectInfoList).toBe('a, b');
  // Without steps the row of the beginning is left out, too.
  expect(recordRows([], 7)).toEqual([]);
});
