// @vitest-environment happy-dom
import { BUSY, sync, draw, newProject, open, stored, told } from '../testing/cloud-projects';
import { expect, it, vi } from 'vitest';
import { BatchTemplateService } from '@/library/batch/batch-template-service';
import { createCell } from '@/library/batch/data/table';
import { addFeature } from '@/project/feature';
import { rectangle } from '@/project/testing/open-editor';
import { handleVersionOutDateUpdate } from './open-cloud-project';
import { firstUploadProject } from './first-upload';
import { processQueue } from './synchronise';

const series = { services: { batchTemplate: BatchTemplateService } };
/** For Anna, Ben and Cleo. */
async function newSeries(id: string): Promise<void> {
  await newProject(id);
  addFeature(series);
  draw(rectangle('guest'));
  const guest = { id: 'guest', name: 'Guest', type: 'TEXT', attr: { fitType: 'fit', align: 'center' } } as const;
  const data = BatchTemplateService.batchTemplateData!;
  data.addVar(guest);
  const cells = (value: string) => [{ ...createCell(guest), value }];
  data.recordTable(new Map(['Anna', 'Ben', 'Cleo'].map((name, order) => [name, { order, data: cells(name) }])));
  await firstUploadProject('upload');
}

it('makes no piece of a series twice because another computer has changed the project meanwhile', async () => {
  await newSeries('series');
  const make = (name: string) => BatchTemplateService.noteRowJob(name, { id: name, isFinished: true });
  const made = () => BatchTemplateService.getCompleteRows().map(({ job }) => Boolean(job?.isFinished));
  make('Anna');
  expect(await processQueue(true)).toBe('done');
  const [there] = stored();
  there.cloudSyncTime++;
  (there.project.canvasList as { title: string }[])[0].title = 'Lid';
  // All are wanted once more there.
  delete (there.canvasList[0] as any).extendInfo.batchData.ledger;
  make('Ben');
  const cloudProjectId = sync().cloudProjectId!;
  await handleVersionOutDateUpdate();
  BatchTemplateService.delBatchTemplateData();
  await open('series', 'cloud', { cloudProjectId }, series);
  await vi.waitFor(() => expect(made()).toEqual([false, true, false]), BUSY);
  await vi.waitFor(async () => {
    await processQueue();
    expect(JSON.stringify(stored()[0].canvasList)).toContain('"isFinished":true');
  }, BUSY);
});

it('lets only one of two computers make a row that both begin with, and asks nobody about that', async () => {
  await newSeries('shared');
  const list = ['Anna', 'Ben', 'Cleo'].map(guest => ({ guest }));
  const noteThere = (change: (jobs: Record<string, boolean>) => object) => {
    const [there] = stored();
    there.cloudSyncTime++;
    const { batchData } = (there.canvasList[0] as any).extendInfo;
    const known = Object.fromEntries(jobsThere().map(({ id, isFinished }) => [id, isFinished]));
    const pieces = Object.entries(change(known)).map(([id, isFinished]) => {
      const [guest, by] = id.split(' ');
      return { id, isFinished, made: { guest }, by };
    });
    batchData.ledger = { series: [{ list, pieces }], meanings: { guest: 'Guest' } };
  };
  const jobsThere = (): { id: string; isFinished: boolean }[] =>
    (stored()[0].canvasList[0] as any).extendInfo.batchData.ledger?.series[0]?.pieces ?? [];
  const idsThere = () => jobsThere().map(({ id }) => id);
  const begin = async (name: string) => {
    BatchTemplateService.noteRowJob(name, { id: `${name} here`, isFinished: false });
    await BatchTemplateService.shareRows();
    return BatchTemplateService.getCompleteRows().map(({ job, isElsewhere }) => job && [job.id, Boolean(isElsewhere)]);
  };
  noteThere(() => ({ 'Anna there': false }));
  const anna = ['Anna there', true];
  expect(await begin('Anna')).toEqual([anna, undefined, undefined]);
  expect(await begin('Ben')).toEqual([anna, ['Ben here', false], undefined]);
  expect(idsThere().sort()).toEqual(['Anna there', 'Ben here']);
  // All others are wanted once more there.
  noteThere(() => ({ 'Anna there': true }));
  expect(await begin('Cleo')).toEqual([anna, undefined, ['Cleo here', false]]);
  BatchTemplateService.finishRowJob('Cleo here');
  noteThere(known => ({ ...known, 'Ben there': false }));
  await BatchTemplateService.shareRows();
  expect(jobsThere()).toContainEqual(expect.objectContaining({ id: 'Cleo here', isFinished: true }));
  expect(idsThere().sort()).toEqual(['Anna there', 'Ben there', 'Cleo here']);
  expect([told(), sync().syncStatus]).toEqual([['editor.v1_0.uploaded_successfully'], 'sync_success']);
  // An earlier version has saved the project there, and knows nothing of pieces.
  stored()[0].cloudSyncTime++;
  delete (stored()[0].canvasList[0] as any).extendInfo.batchData.ledger;
  expect((await begin('Ben')).at(-1)).toEqual(['Cleo here', false]);
});
