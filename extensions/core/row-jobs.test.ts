import { afterEach, beforeEach, expect, it } from 'vitest';
import type { Contexts } from '@/devices/extension/contexts';
import { PROCESSING_EVENT } from '@/protocol/processing';
import { type JobRow, RowJobs } from './row-jobs';

interface Job {
  id: string;
  isFinished: boolean;
  made?: Record<string, string>;
}
let noted: string[];
let texts: Record<string, string>;
/** What another computer has begun with, which is heard of when jobs are shared. */
let elsewhere: Record<string, Job>;
let heard: Record<string, Job>;
/** What the list of jobs knows. */
let listed: Record<string, string>;
let contexts: Contexts;
let jobs: RowJobs;
beforeEach(() => {
  [noted, listed, texts, elsewhere, heard] = [[], {}, { a: 'Anna', b: 'Ben' }, {}, {}];
  let kept: Record<string, Job> = {};
  const batchTemplateService = {
    getCompleteRows: () =>
      Object.entries(texts).map(([templateId, name], order) => {
        const job = [kept[templateId], ...Object.values(kept)].find(known => known?.made?.name === name);
        return heard[templateId]
          ? { templateId, order, job: heard[templateId], isElsewhere: true }
          : { templateId, order, job };
      }),
    shareRows: async () => void (heard = { ...elsewhere }),
    readRow: (templateId: string) => ({ name: texts[templateId] }),
    noteRowJob(templateId: string, job: Job) {
      noted.push(`${templateId}: ${job.id}`);
      kept[templateId] = job;
    },
    finishRowJob(jobId: string) {
      for (const job of Object.values(kept)) job.isFinished ||= job.id === jobId;
    },
    restartRows() {
      const before = kept;
      kept = {};
      return () => (kept = { ...before, ...kept });
    },
  };
  const deviceContext = {
    commonEventNames: {},
    postMessageToMain: async (_: string, id: string) => ({ currentStatus: listed[id] }),
  };
  contexts = { appContext: { batchTemplateService, canvasId: 'c' }, deviceContext } as unknown as Contexts;
  jobs = new RowJobs(contexts, rowOf);
});
afterEach(() => jobs.follow(''));

let prepared: JobRow;
/** By job. */
const rows = new Map<string, JobRow>();
const rowOf = (id: string) => rows.get(id);
const prepare = (templateId: string) => void (prepared = jobs.describe(templateId, 'c'));

const send = (id: string, { repeated, meanwhile }: { repeated?: string; meanwhile?: () => void } = {}) => {
  rows.set(id, repeated ? rowOf(repeated)! : prepared);
  jobs.send(id, repeated !== undefined);
  meanwhile?.();
  jobs.endSending();
  jobs.begin(id);
};

it('makes a piece once more without taking the next one for made, also when that was called off', () => {
  prepare('a');
  send('first');
  prepare('b');
  send('once more', { repeated: 'first' });
  rows.set('called off', prepared);
  jobs.send('called off');
  jobs.endSending();
  send('again', { repeated: 'once more' });
  send('second');
  expect([...new Set(noted)]).toEqual(['a: first', 'a: once more', 'b: called off', 'a: again', 'b: second']);
});

it('keeps a piece made of which one more is called off', () => {
  prepare('a');
  send('first');
  jobs.finish('first');
  send('once more', { repeated: 'first' });
  expect(jobs.takeNext()).toBe('b');
});

it('leaves a piece to another computer that was quicker, and comes back to it when all others are made', async () => {
  prepare('a');
  elsewhere.a = { id: 'there', isFinished: false };
  send('here');
  expect(await jobs.isFree('here')).toBe(false);
  jobs.follow('');
  // Whoever presses again has still the same job.
  send('again');
  expect([await jobs.isFree('again'), jobs.takeNext()]).toEqual([false, 'b']);
  jobs.follow('');
  prepare('b');
  send('second');
  expect(await jobs.isFree('second')).toBe(true);
  jobs.finish('second');
  prepare(jobs.takeNext()!);
  send('instead');
  expect([await jobs.isFree('instead'), noted.at(-1)]).toEqual([true, 'a: instead']);
});

it('forgets which rows were passed over when they are mended, or all are made once more', () => {
  jobs.takeNext();
  jobs.pass(1);
  expect(jobs.passed).toEqual([1]);
  texts.b = 'Benno';
  jobs.takeNext();
  expect(jobs.passed).toEqual([]);
  jobs.pass(1);
  jobs.restart();
  expect(jobs.passed).toEqual([]);
});

it('takes back a row that was passed over, and a new beginning, until a piece is made', () => {
  prepare(jobs.takeNext()!);
  send('first');
  jobs.finish('first');
  jobs.pass(1);
  expect([jobs.passed, jobs.canTakeBack]).toEqual([[1], true]);
  jobs.restart();
  expect(jobs.finished).toBe(0);
  jobs.takeBack();
  expect([jobs.finished, jobs.passed]).toEqual([2, [1]]);
  jobs.takeBack();
  expect([jobs.finished, jobs.passed, jobs.canTakeBack, jobs.takeNext()]).toEqual([1, [], false, 'b']);
  jobs.restart();
  prepare(jobs.takeNext()!);
  send('anew');
  expect(jobs.canTakeBack).toBe(false);
});

it('lists what is left, and the row at work also when its list was mended meanwhile', () => {
  prepare('a');
  send('first');
  texts = { ...texts, c: 'Cleo' };
  jobs.takeNext();
  const shown = () => [jobs.left.map(({ order }) => order), jobs.status.processing];
  expect(shown()).toEqual([[0, 1, 2], [0]]);
  texts = { 'a anew': 'Anna', b: 'Ben', c: 'Cleo' };
  jobs.takeNext();
  expect(shown()).toEqual([[0, 1, 2], [0]]);
  jobs.finish('first');
  expect(shown()).toEqual([[1, 2], []]);
});

it('shows a piece at work that is made once more, until that is called off', () => {
  prepare('a');
  send('first');
  jobs.finish('first');
  send('once more', { repeated: 'first' });
  const shown = () => [jobs.left.map(({ order }) => order), jobs.status.processing];
  expect(shown()).toEqual([[0, 1], [0]]);
  jobs.follow('');
  expect(shown()).toEqual([[1], []]);
});

it('prepares no piece again that is on its way to the machine', () => {
  prepare(jobs.takeNext()!);
  send('first', { meanwhile: () => prepare(jobs.takeNext()!) });
  send('second');
  expect(noted).toEqual(['a: first', 'b: second']);
});

it('prepares no piece for a machine that another one of the project makes or gets', async () => {
  const other = new RowJobs(contexts, rowOf);
  prepare(jobs.takeNext()!);
  send('first', { meanwhile: () => expect(other.takeNext()).toBe('b') });
  expect(other.takeNext()).toBe('b');
  // It goes on by itself, and perhaps never comes back.
  listed.first = PROCESSING_EVENT.DISCONNECT;
  await other.refresh();
  expect(other.takeNext()).toBe('b');
  other.pass(1);
  expect(other.takeNext()).toBe('a');
});

it('prepares no piece again while its machine is out of reach, or was when the page began', async () => {
  prepare(jobs.takeNext()!);
  send('first');
  listed.first = PROCESSING_EVENT.DISCONNECT;
  await jobs.refresh();
  expect(jobs.takeNext()).toBe('b');
  // The machine has been switched off meanwhile.
  jobs.follow('');
  await jobs.refresh();
  expect(jobs.takeNext()).toBe('a');
  jobs.follow('first');
  expect(jobs.takeNext()).toBe('b');
});

it('prepares no piece of an earlier run before the list has told what became of it', async () => {
  const { noteRowJob } = contexts.appContext.batchTemplateService;
  noteRowJob!('a', { id: 'yesterday', isFinished: false, made: { name: 'Anna' } });
  noteRowJob!('b', { id: 'yesterday, in vain', isFinished: false, made: { name: 'Ben' } });
  listed = { yesterday: PROCESSING_EVENT.FINISH_PROCESS, 'yesterday, in vain': PROCESSING_EVENT.CANCEL_PROCESS };
  expect(jobs.takeNext()).toBeUndefined();
  await jobs.refresh();
  expect(jobs.takeNext()).toBe('b');
});
