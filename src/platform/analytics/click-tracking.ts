/*
 * Records clicks with a single listener on the document: it looks for the nearest control around
 * the target, drops the ignored ones and sends the rest with their own properties.
 */
import { sensorsTrack } from './usage-client';

const IGNORED = new Set([
  'app',
  'objectAttPanel',
  'editorContainer',
  'layerOperator',
  'parameter-panel',
  'objectScrollbarWrapper',
  'deviceConnectContainer',
  'deviceExtVersionGroup',
  'material-modal',
]);
const CONTROLS = 'a, button, div[id], section[id], li[id]';
const PREFIX = 'sensor';

/** The event properties that an element carries as `data-sensor-*`. */
const readProperties = (element: HTMLElement) =>
  Object.fromEntries(
    Object.entries(element.dataset)
      .filter(([name]) => name.startsWith(PREFIX) && name !== PREFIX)
      .map(([name, value]) => [name.charAt(PREFIX.length).toLowerCase() + name.slice(PREFIX.length + 1), value]),
  );

/** Records clicks on whatever has an id. */
export function trackClicks(): void {
  // Capturing sees a click even if a handler further down stops it.
  document.addEventListener(
    'click',
    ({ target }) => {
      const control = target instanceof Element ? target.closest<HTMLElement>(CONTROLS) : null;
      // The nearest match decides: a button without an id isn't recorded, even inside a section
      // that has one.
      if (!control?.id || IGNORED.has(control.id) || control.dataset.ignoresensor !== undefined) return;
      sensorsTrack('buttonClick', { elementId: control.id, ...readProperties(control) });
    },
    { capture: true, passive: true },
  );
}
