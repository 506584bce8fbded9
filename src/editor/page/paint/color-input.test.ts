// @vitest-environment happy-dom
import { expect, it } from 'vitest';
import { createApp, nextTick } from 'vue';
import ColorInput from './color-input.vue';

it('reads a short colour and one with its opacity, and leaves the colour for what is none', async () => {
  const chosen: string[] = [];
  const host = document.body.appendChild(document.createElement('div'));
  const app = createApp(ColorInput, { value: '#00ff00', onChange: (color: string) => chosen.push(color) });
  app.mount(host);
  const field = host.querySelector<HTMLInputElement>('.x-input-number input')!;
  const type = async (text: string) => {
    field.focus();
    field.value = text;
    field.dispatchEvent(new Event('input', { bubbles: true }));
    await nextTick();
    field.blur();
    await nextTick();
  };
  for (const text of ['#f00', '0000ff80', 'red!', '']) await type(text);
  expect(chosen).toEqual(['#ff0000', '#0000ff']);
  expect(field.value).toBe('#0000FF');
  app.unmount();
});
