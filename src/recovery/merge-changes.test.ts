import { describe, expect, it } from 'vitest';
import { fetchCloudSyncUpdateInfo } from './merge-changes';

const display = (action: string, id: string, options?: object, canvasId = 'c') => ({
  eventName: 'CANVAS_DISPLAY_CHANGED',
  data: { canvasId, data: [{ action, data: { id, by: action }, options }] },
});

describe('merging changes', () => {
  it.each([
    ['an addition stays one', ['add', 'update'], 'add'],
    ['what was removed is gone', ['add', 'remove'], 'remove'],
    ['what came back is an addition', ['remove', 'add'], 'add'],
    ['changes are one change', ['update', 'update'], 'update'],
  ])('%s', (_what, actions, expected) => {
    const merged = fetchCloudSyncUpdateInfo(actions.map(action => display(action, 'a')));
    expect(merged.get('CANVAS_DISPLAY_CHANGED')!.get('c')!.get('a')).toMatchObject({ action: expected });
  });

  it('takes an opened element that the user has changed for a change', () => {
    const merged = fetchCloudSyncUpdateInfo([display('add', 'a', { fromProjectInit: true }), display('update', 'a')]);
    expect(merged.get('CANVAS_DISPLAY_CHANGED')!.get('c')!.get('a')!.options!.fromProjectInit).toBeFalsy();
  });

  it('keeps the newest of each canvas for everything else', () => {
    const layer = (id: string, at: number) => ({
      eventName: 'LAYER_CHANGED',
      data: { action: 'update', data: { id, at } },
    });
    const merged = fetchCloudSyncUpdateInfo([layer('a', 1), layer('b', 2), layer('a', 3)]);
    expect(merged.get('LAYER_CHANGED')).toEqual([
      { id: 'a', at: 3 },
      { id: 'b', at: 2 },
    ]);
  });
});
