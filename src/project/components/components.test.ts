// @vitest-environment happy-dom
import '../testing/fake-host';
import { expect, it, vi } from 'vitest';
import { h } from 'vue';
import { mount } from '@/ui/testing/mount';
import MessageEnhanceContent from './message-enhance-content.vue';
import TooltipIcon from './tooltip-icon.vue';

it('closes a message when one of its links has been followed, also in vain', async () => {
  const onClose = vi.fn();
  // The rejection stands for a link that fails: the message must close all the same.
  const onclick = vi.fn(() => Promise.reject(new Error('offline')));
  const links = [{ text: 'Try again', onclick, style: { color: 'red' } }];
  const { root } = await mount(MessageEnhanceContent, { text: 'It failed.', links, onClose });
  expect(root.textContent).toContain('It failed.');
  root.querySelector('button')!.click();
  // The click only starts the handler; closing may come after its promise has settled, hence the
  // wait.
  await vi.waitFor(() => expect(onClose).toHaveBeenCalledOnce());
  expect(onclick).toHaveBeenCalledOnce();
});

it('explains an icon after a second', async () => {
  const tips = () => h('b', 'Welds the letters');
  const { root } = await mount(TooltipIcon, { name: 'common-close', tips });
  // Looks through the whole body, because a tip may be rendered outside the mounted root.
  const isExplained = () => document.body.textContent.includes('Welds the letters');
  root.querySelector('svg')!.dispatchEvent(new MouseEvent('mouseenter'));
  // Real time passes here: at 700 ms the tip must still be absent, then it has up to 3000 ms more
  // to appear.
  await new Promise(done => setTimeout(done, 700));
  expect(isExplained()).toBe(false);
  await vi.waitFor(() => expect(isExplained()).toBe(true), 3000);
});
