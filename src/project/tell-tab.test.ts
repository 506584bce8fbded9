import { expect, it } from 'vitest';
import { host, messages } from './testing/fake-host';
import { tellTab, tellTabAgain } from './tell-tab';

it('tells the tab bar again what it missed while it crashed, and nothing that is no longer true', async () => {
  let isDown = true;
  host.answer = () => {
    if (isDown) throw new Error('crashed');
  };
  const first = tellTab({ id: 'a', status: 'isProcessing' });
  const second = tellTab({ id: 'a', status: 'loaded' });
  isDown = false;
  messages.length = 0;
  await Promise.all([first, second]);
  expect(messages.map(({ data }) => data)).toEqual([
    { id: 'a', status: 'loaded' },
    { id: 'a', status: 'loaded' },
  ]);
});

it('tells a tab bar that has begun anew what is true now, and nothing else', async () => {
  host.answer = () => undefined;
  await tellTab({ id: 'a', name: 'Badge', status: 'isProcessing', isChanged: true });
  await tellTab({ id: 'a', status: 'loaded' });
  messages.length = 0;
  await tellTabAgain('a');
  expect(messages.map(({ data }) => data)).toEqual([{ id: 'a', status: 'loaded', isChanged: true }]);
});
