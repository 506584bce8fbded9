import { expect, it, vi } from 'vitest';
import type { PageServer } from '../page-server';
import type { Shell } from '../shell/shell';
import { ViewManager } from './view-manager';

it.each([
  ['the next tab, when the one in front is closed', [], 'next'],
  ['the tab that was chosen while another one was closing', ['chosen'], 'chosen'],
])('shows %s', (_, chosen, expected) => {
  vi.spyOn(console, 'log').mockReturnValue();
  let focused = '';
  const shell = {
    size: { width: 1440, height: 900 },
    on() {},
    setFrame() {},
    removeFrame() {},
    focusFrame: (id: string) => (focused = id),
  };
  const server = { addView: ({ id }: { id: string }) => ({ host: id }), removeView() {} };
  const manager = new ViewManager(shell as unknown as Shell, server as unknown as PageServer);
  for (const id of ['chosen', 'next', 'closed']) manager.createView({ id, name: 'project', url: '/project' });
  for (const id of chosen) manager.changeCurrentView(id);
  manager.deleteView('closed', 'next');
  expect([manager.currentId, focused]).toEqual([expected, expected]);
});
