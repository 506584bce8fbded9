/*
 * Keeps the host's storage entries in one map and puts a face over it in place of the window's
 * `localStorage`. Reads are answered from the map at once; the page's writes go through `change`,
 * which updates the map and then sends the change. What the connection reports goes through
 * `hear`, which updates the same map and fires a `storage` event but sends nothing back. Code that
 * takes `localStorage` before `installPageStorage` runs gets the browser's own.
 */
import type { StorageChange } from '@/protocol/shell';
import { config } from './config';
import { onStorageChange, send } from './connection';

const entries = new Map(Object.entries(config.storage));

/** What the page itself has changed, later than anything that came while it was loading. */
const own = new Set<string | null>();

const change = (key: string | null, value: string | null) => {
  // A clear records null, which makes `hear` drop every earlier change, whatever its key.
  own.add(key);
  if (key === null) entries.clear();
  else if (value === null) entries.delete(key);
  else entries.set(key, value);
  send(['storage', { key, value }]);
};

const methods = {
  getItem: (key: string) => entries.get(String(key)) ?? null,
  setItem: (key: string, value: string) => {
    // Writing the value already held sends nothing: with '1' stored, `setItem('a', 1)` compares
    // '1' with '1'.
    if (entries.get(String(key)) !== String(value)) change(String(key), String(value));
  },
  removeItem: (key: string) => {
    if (entries.has(String(key))) change(String(key), null);
  },
  clear: () => {
    if (entries.size > 0) change(null, null);
  },
  key: (index: number) => [...entries.keys()][index] ?? null,
};

/** The standard face of page storage over the entries that the host keeps for all views. */
const storage = new Proxy(Object.create(Storage.prototype) as Storage, {
  get: (_, key) => {
    if (key === 'length') return entries.size;
    if (typeof key === 'symbol') return key === Symbol.toStringTag ? 'Storage' : undefined;
    return key in methods ? methods[key as keyof typeof methods] : entries.get(key);
  },
  set: (_, key, value) => {
    methods.setItem(String(key), value as string);
    return true;
  },
  has: (_, key) => key in methods || key === 'length' || entries.has(String(key)),
  deleteProperty: (_, key) => {
    methods.removeItem(String(key));
    return true;
  },
  ownKeys: () => [...entries.keys()],
  // `Object.keys` skips names without a descriptor here. `configurable` must stay true: the
  // proxy's target lacks these properties, and a proxy throws otherwise.
  getOwnPropertyDescriptor: (_, key) =>
    entries.has(String(key))
      ? { value: entries.get(String(key)), writable: true, enumerable: true, configurable: true }
      : undefined,
});

/** The browser's own event refuses any storage but its own. */
class PageStorageEvent extends StorageEvent {
  constructor(type: string, { storageArea, ...init }: StorageEventInit = {}) {
    super(type, init);
    // The inherited `storageArea` has only a getter, so plain assignment would throw.
    if (storageArea) Object.defineProperty(this, 'storageArea', { value: storageArea });
  }
}

const hear = ({ key, value }: StorageChange, isEarlier?: boolean) => {
  if (isEarlier && (own.has(key) || own.has(null))) return;
  // Read before the map changes, or the old value is lost.
  const oldValue = key === null ? null : (entries.get(key) ?? null);
  if (key === null) entries.clear();
  else if (value === null) entries.delete(key);
  else entries.set(key, value);
  const init = { key, oldValue, newValue: value, url: location.href, storageArea: storage };
  window.dispatchEvent(new PageStorageEvent('storage', init));
};

export const installPageStorage = (): void => {
  Object.defineProperty(window, 'localStorage', { configurable: true, value: storage });
  // Bindings of one page tell each other of changes with such events.
  Object.defineProperty(window, 'StorageEvent', { configurable: true, writable: true, value: PageStorageEvent });
  onStorageChange(hear);
};
