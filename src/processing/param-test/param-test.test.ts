// @vitest-environment happy-dom
import '@/project/testing/fake-host';
import '@/project/testing/database';
import { expect, it, vi } from 'vitest';
import { createApp, nextTick } from 'vue';
import { elementValues } from '@/project/device-values';
import { ExtraApp, useExtraAppStore } from '@/project/stores/extra-app-store';
import { openEditor, rectangle } from '@/project/testing/open-editor';
import ParamTest from './param-test.vue';

const letters = vi.hoisted(() => ({ come: () => {} }));
vi.mock('@/project/fonts', async load => ({
  ...(await load<object>()),
  fontManager: () => ({ preloadFontAndGlyphs: () => new Promise<void>(resolve => (letters.come = resolve)) }),
}));

it('hides nothing when its letters come after it was closed', async () => {
  const { canvas } = await openEditor();
  canvas!.importDisplayJSON([rectangle('a')]);
  canvas!.selectSpecDisplays(['a']);
  Object.assign(elementValues, { power: 20, speed: 50 });
  const show = vi.spyOn(canvas!, 'batchCreateOnTemp').mockImplementation(() => {});
  const tools = useExtraAppStore();
  tools.updateCurrentPanel(ExtraApp.ParamTest);
  const app = createApp(ParamTest);
  app.mount(document.createElement('div'));
  tools.closePanel();
  letters.come();
  await new Promise(resolve => setTimeout(resolve));
  await nextTick();
  expect(show).not.toHaveBeenCalled();
  app.unmount();
});
