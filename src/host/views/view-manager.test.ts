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

it('brings the tab bar back, however soon it dies again', () => {
  vi.useFakeTimers();
  vi.spyOn(console, 'warn').mockReturnValue();
  let die = (_id: string, _details: object): void => {};
  const reloadFrame = vi.fn();
  const shell = {
    size: { width: 1440, height: 900 },
    on: (name: string, hear: typeof die) => name === 'page-gone' && (die = hear),
    setFrame() {},
    focusFrame() {},
    reloadFrame,
  };
  const server = { addView: ({ id }: { id: string }) => ({ host: id }) };
  const manager = new ViewManager(shell as unknown as Shell, server as unknown as PageServer);
  manager.createView({ id: 'common', name: 'common', url: '/common' });
  die('common', {});
  expect(reloadFrame).toHaveBeenCalledTimes(1);
  // As when the clock of the computer is put right.
  vi.setSystemTime(0);
  die('common', {});
  expect(reloadFrame).toHaveBeenCalledTimes(1);
  vi.advanceTimersByTime(5000);
  expect(reloadFrame).toHaveBeenCalledTimes(2);
  vi.useRealTimers();
});
