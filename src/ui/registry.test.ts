// @vitest-environment happy-dom
import { expect, it } from 'vitest';
import { createApp } from 'vue';
import { createInstaller } from './install';
import { kvxUI, registry } from './registry';

// An application's own component wins if it was registered under the name before. The registry
// also holds constants, functions and a group of widgets, which are there to be looked up and must
// not become components.
it('registers the components of the kit, and nothing else of it', () => {
  const app = createApp({});
  const own = { render: () => null };
  app.component('XForm', own);
  app.use(kvxUI);
  expect(app.component('XForm')).toBe(own);
  expect(app.component('tooltipsGroup')).toBe(registry.tooltipsGroup);
  const others = ['MODAL_TYPE', 'MODAL_FOOTER_TYPE', 'HEADER_TITLE_ALIGN', 'ModalApiInjectionKey', 'widgets'];
  for (const name of [...others, 'useKvxModal', 'useKvxDialog', 'createDiscreteModalApi'])
    expect(app.component(name), name).toBeUndefined();
  // A new entry needs this number raised as well.
  expect(Object.keys(registry), 'Packages rely on these names: none may go.').toHaveLength(61);
});

// The second component is added between two installs. The first application doesn't get it, as it
// has been served already, while another one does, because the list is read at each install.
it('registers once in each application', () => {
  const components: Record<string, unknown> = { First: { render: () => null } };
  const installer = createInstaller({ componentPrefix: 'X', components });
  const app = createApp({});
  installer.install(app);
  components.Second = { render: () => null };
  installer.install(app);
  expect([app.component('XFirst'), app.component('XSecond')]).toEqual([components.First, undefined]);
  const other = createApp({});
  installer.install(other);
  expect(other.component('XSecond')).toBe(components.Second);
});
