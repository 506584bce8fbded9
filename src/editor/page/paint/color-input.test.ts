// @vitest-environment happy-dom
import { afterEach, expect, it } from 'vitest';
import { createApp, nextTick, type App } from 'vue';
import ColorInput from './color-input.vue';

let app: App;
afterEach(() => app.unmount());

function open(attrs: object) {
  const chosen: string[] = [];
  const host = document.body.appendChild(document.createElement('div'));
  app = createApp(ColorInput, { ...attrs, onChange: (color: string) => chosen.push(color) });
  app.mount(host);
  const fields = [...host.querySelectorAll<HTMLInputElement>('.x-input-number input')];
  const type = async (field: HTMLInputElement, text: string) => {
    field.focus();
    field.value = text;
    field.dispatchEvent(new Event('input', { bubbles: true }));
    await nextTick();
    field.blur();
    await nextTick();
  };
  return { chosen, fields, type };
}

it('reads a short colour and one with its opacity, and leaves the colour for what is none', async () => {
  const { chosen, fields, type } = open({ value: '#00ff00' });
  for (const text of ['#f00', '0000ff80', 'red!', '']) await type(fields[0], text);
  expect(chosen).toEqual(['#ff0000', '#0000ff']);
  expect(fields[0].value).toBe('#0000FF');
});

it('doesn’t hide what a field without a number paints', async () => {
  const { chosen, fields, type } = open({ value: '#00ff00', showAlpha: true });
  for (const text of ['', 'half', '50%']) await type(fields[1], text);
  expect(chosen).toEqual(['#00ff0080']);
});
