import type { App } from 'vue';

const isComponent = (entry: any) =>
  typeof entry === 'object' && entry !== null && Boolean(entry.setup || entry.props || entry.render);

/** Registers the components of a record once in each application; a name that it already knows stays as it is. */
export function createInstaller({ componentPrefix = '', components = {} as Readonly<Record<string, unknown>> } = {}) {
  const installed: App[] = [];
  return {
    install(app: App): void {
      if (installed.includes(app)) return;
      installed.push(app);
      for (const [key, entry] of Object.entries(components)) {
        const name = componentPrefix + key;
        if (isComponent(entry) && !app.component(name)) app.component(name, entry as never);
      }
    },
  };
}
