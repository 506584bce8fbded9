// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import './testing/fake-host';
import './testing/database';
import { getProjectShot } from './canvas-pictures';
import { openEditor, rectangle } from './testing/open-editor';

// While the 4000 wide rectangle is visible, fitting it into 400 gives at most 0.1, so the shot is
// asked for by `scaleNum`. Once it is hidden, only the small one counts and `targetSize` is used.
it('shows a small drawing large, whatever lies hidden around it', async () => {
  const canvas = (await openEditor()).canvas!;
  const shoot = vi.spyOn(canvas, 'getDisplayLayerShot').mockResolvedValue(undefined as never);
  canvas.importDisplayJSON([rectangle('small'), rectangle('large', { width: 4000, height: 4000 })], {
    createNewID: false,
  });
  await getProjectShot();
  canvas.toggleVisibleStateByIds(['large']);
  await getProjectShot();
  expect(shoot.mock.calls.map(([options]) => Object.keys(options!))).toEqual([['scaleNum'], ['targetSize']]);
});
