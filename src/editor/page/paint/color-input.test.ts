// @vitest-environment happy-dom
import { afterEach, expect, it } from 'vitest';
import { createApp, type App } from 'vue';
import { enter } from '@/ui/testing/enter';
import ColorInput from './color-input.vue';

/**
 * Shared by `open`, which sets it, and the hook below, which unmounts it, so a test must call
 * `open` once.
 */
let app: App;
afterEach(() => app.unmount());

/**
 * `chosen` gathers the colours that the component emits, in order. The first field takes the
 * colour, the second the opacity when `showAlpha` is set.
 */
function open(attrs: object) {
  const chosen: string[] = [];
  const host = document.body.appendChild(document.createElement('div'));
  app = createApp(ColorInput, { ...attrs, onChange: (color: string) => chosen.push(color) });
  app.mount(host);
  const fields = [...host.querySelectorAll<HTMLInputElement>('.x-input-number input')];
  return { chosen, fields };
}

it('reads a short colour and one with its opacity, and leaves the colour for what is none', async () => {
  const { chosen, fields } = open({ value: '#00ff00' });
  for (const text of ['#f00', '0000ff80', 'red!', '']) await enter(fields[0], text);
  expect(chosen).toEqual(['#ff0000', '#0000ff']);
  expect(fields[0].value).toBe('#0000FF');
});

it('doesn’t hide what a field without a number paints', async () => {
  const { chosen, fields } = open({ value: '#00ff00', showAlpha: true });
  // The first two texts emit nothing. Half of 255 rounds to 128, which is 80 in hexadecimal.
  for (const text of ['', 'half', '50%']) await enter(fields[1], text);
  expect(chosen).toEqual(['#00ff0080']);
});
