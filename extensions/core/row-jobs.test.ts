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

const send = async (id: string, { isAgain = false, meanwhile = () => {} } = {}) => {
  await jobs.whileSending(isAgain, async () => meanwhile());
  jobs.begin(id);
};

it('makes a piece once more without taking the next one for made', async () => {
  prepare('a');
  await send('first');
  prepare('b');
  await send('once more', { isAgain: true });
  await send('second');
  expect(noted).toEqual(['a: first', 'a: once more', 'b: second']);
});

it('forgets which rows were passed over when all are made once more', () => {
  jobs.takeNext();
  jobs.pass(1);
  expect(jobs.passed).toEqual([1]);
  jobs.restart();
  expect(jobs.passed).toEqual([]);
});

it('prepares no piece again that is on its way to the machine', async () => {
  prepare(jobs.takeNext()!);
  await send('first', { meanwhile: () => prepare(jobs.takeNext()!) });
  await send('second');
  expect(noted).toEqual(['a: first', 'b: second']);
});
