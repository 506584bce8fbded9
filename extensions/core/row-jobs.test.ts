import { expect, it } from 'vitest';
import type { Contexts } from '@/devices/extension/contexts';
import { RowJobs } from './row-jobs';

it('makes a piece once more without taking the next one for made', () => {
  const noted: string[] = [];
  const rows = ['a', 'b'].map((templateId, order) => ({ templateId, order }));
  const batchTemplateService = {
    getCompleteRows: () => rows,
    noteRowJob: (templateId: string, { id }: { id: string }) => noted.push(`${templateId}: ${id}`),
  };
  const jobs = new RowJobs({ appContext: { batchTemplateService, canvasId: 'c' } } as unknown as Contexts);
  const prepare = (templateId: string) => jobs.prepare(jobs.describe(templateId, 'c'));
  prepare('a');
  jobs.begin('first');
  prepare('b');
  jobs.begin('once more', true);
  jobs.begin('second');
  expect(noted).toEqual(['a: first', 'a: once more', 'b: second']);
});
