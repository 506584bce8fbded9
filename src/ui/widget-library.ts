import * as library from 'naive-ui';
import { create } from 'naive-ui';

/** Registers every component of the widget library, for templates that are compiled while the page runs. */
export const widgetLibrary = create({
  components: Object.entries(library)
    .filter(([name, entry]) => /^N[A-Z]/.test(name) && typeof entry === 'object' && entry && 'name' in entry)
    .map(([, component]) => component as never),
});
