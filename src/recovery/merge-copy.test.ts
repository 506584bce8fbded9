import { describe, expect, it } from 'vitest';
import { fetchProjectCacheUpdateInfo, type CopyTask } from './merge-copy';

const project = JSON.stringify({ canvas: [{ id: 'c', displays: [{ id: 'old', type: 'RECT' }, { id: 'a' }] }] });
const task = (action: 'ADD' | 'UPDATE' | 'DELETE', display: { id: string; [field: string]: unknown }): CopyTask => ({
  canvasId: 'c',
  data: [{ action, display }],
});
const bitmap = (base64: string, more = {}) => ({ id: 'a', type: 'BITMAP', base64, ...more });
const run = (tasks: CopyTask[], files: string[] = []) => {
  const { projectData, waitingStableResources } = fetchProjectCacheUpdateInfo(tasks, project, files)!;
  return { displays: projectData.canvas[0].displays, waiting: waitingStableResources };
};

describe('the stored project', () => {
  it('gets one record of an element that was added and then changed, with the picture in a file', () => {
    const { displays, waiting } = run([task('ADD', bitmap('data:1')), task('UPDATE', bitmap('', { x: 5 }))]);
    expect(displays).toEqual([bitmap('a.akvx', { x: 5 }), { id: 'old', type: 'RECT' }]);
    expect(waiting).toEqual([{ fileName: 'a', fileContent: 'data:1' }]);
  });

  it('keeps a picture that replaced the added one', () => {
    const { waiting } = run([task('ADD', bitmap('data:1')), task('UPDATE', bitmap('data:2'))]);
    expect(waiting).toEqual([{ fileName: 'a', fileContent: 'data:2' }]);
  });

  it('writes no file again that is there', () => {
    expect(run([task('UPDATE', bitmap('data:1'))], ['a.akvx'])).toMatchObject({
      displays: [{ base64: 'a.akvx' }, {}],
      waiting: [],
    });
  });

  it.each([
    [100_000, 0],
    [100_001, 1],
  ])('moves paths of more than 100000 characters: %i', (length, files) => {
    const { waiting } = run([task('ADD', { id: 'p', type: 'PATH', dPath: 'M'.repeat(length) })]);
    expect(waiting).toHaveLength(files);
  });

  it('loses what was deleted, and gives nothing for a canvas that isn’t there', () => {
    expect(run([task('ADD', bitmap('data:1')), task('DELETE', { id: 'a' })]).displays).toEqual([
      { id: 'old', type: 'RECT' },
    ]);
    expect(fetchProjectCacheUpdateInfo([{ canvasId: 'other', data: [] }], project, [])).toBeUndefined();
  });
});
