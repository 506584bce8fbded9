import { beforeEach, expect, it } from 'vitest';
import type { Contexts } from '@/devices/extension/contexts';
import { RowJobs } from './row-jobs';

let noted: string[];
let jobs: RowJobs;
beforeEach(() => {
  noted = [];
  let kept: Record<string, { id: string; isFinished: boolean }> = {};
  const batchTemplateService = {
    getCompleteRows: () => ['a', 'b'].map((templateId, order) => ({ templateId, order, job: kept[templateId] })),
    noteRowJob(templateId: string, job: (typeof kept)[string]) {
      noted.push(`${templateId}: ${job.id}`);
      kept[templateId] = job;
    },
    restartRows: () => (kept = {}),
  };
  jobs = new RowJobs({ appContext: { batchTemplateService, canvasId: 'c' } } as unknown as Contexts);
});
const prepare = (templateId: string) => jobs.prepare(jobs.describe(templateId, 'c'));

it('makes a piece once more without taking the next one for made', () => {
  prepare('a');
  jobs.begin('first');
  prepare('b');
  jobs.begin('once more', true);
  jobs.begin('second');
  expect(noted).toEqual(['a: first', 'a: once more', 'b: second']);
});

it('forgets which rows were passed over when all are made once more', () => {
  jobs.takeNext();
  jobs.pass(1);
  expect(jobs.passed).toEqual([1]);
  jobs.restart();
  expect(jobs.passed).toEqual([]);
});
