/** A map from a key to one value or several; a single value is held as it is, more as a collection. */
export abstract class MultiMap<K, V, C extends Iterable<V> = Iterable<V>> implements Iterable<V> {
  /**
   * Holds bare values and collections side by side, so whoever reads it directly must tell them
   * apart with `_isList`.
   */
  readonly map = new Map<K, V | C>();

  constructor(
    items?: Iterable<V> | null,
    keyOf?: (item: V, index: number, items: Iterable<V>) => K | undefined | null,
  ) {
    // Without `keyOf`, or where it gives null or undefined, the item is its own key; 0 and ''
    // count as keys.
    let index = 0;
    for (const item of items ?? []) this.add(keyOf?.(item, index++, items!) ?? (item as unknown as K), item);
  }

  abstract _listHasValue(list: C, value: V): boolean;
  abstract _listAddValue(list: C, value: V): void;
  abstract _listDeleteValue(list: C, value: V): void;
  abstract _listSize(list: C): number;
  /**
   * Goes by the runtime type alone, so values must not themselves be arrays in the list map or
   * Sets in the set map: one such value would be read as several.
   */
  abstract _isList(value: V | C): value is C;
  /** A new collection: a copy, one of a single value, or an empty one. */
  abstract _toList(value?: V | C): C;

  add(key: K, value: V): this {
    const held = this.map.get(key);
    if (!this.map.has(key)) this.map.set(key, value);
    else {
      const list = this._isList(held!) ? held : this._toList(held);
      if (!this._listHasValue(list, value)) this._listAddValue(list, value);
      // Needed when a bare value has just become a collection; otherwise it stores the same object
      // again.
      this.map.set(key, list);
    }
    return this;
  }

  has(key: K, value: V): boolean {
    const held = this.map.get(key);
    if (!this.map.has(key)) return false;
    return this._isList(held!) ? this._listHasValue(held, value) : held === value;
  }

  delete(key: K, value: V): boolean {
    if (!this.has(key, value)) return false;
    const held = this.map.get(key)!;
    if (!this._isList(held)) return this.map.delete(key);
    this._listDeleteValue(held, value);
    // Read after the deletion, so this is the remaining value when the size is 1, and it goes back
    // to being held bare.
    const [first] = held;
    const size = this._listSize(held);
    if (size === 1) this.map.set(key, first);
    else if (!size) this.map.delete(key);
    return true;
  }

  hasValue(value: V): boolean {
    return [...this.map.keys()].some(key => this.has(key, value));
  }

  /**
   * Stops at the first key that held the value; the same value under later keys stays. The keys
   * are copied first because `delete` changes the map.
   */
  deleteValue(value: V): boolean {
    return [...this.map.keys()].some(key => this.delete(key, value));
  }

  hasKey(key: K): boolean {
    return this.map.has(key);
  }

  deleteKey(key: K): boolean {
    return this.map.delete(key);
  }

  /**
   * Gives a copy, empty for an unknown key, so changing the result doesn't change the map.
   */
  getKey(key: K): C {
    return this._toList(this.map.get(key));
  }

  *iterateKeyList(): Generator<{ key: K; list: C }> {
    for (const key of this.map.keys()) yield { key, list: this.getKey(key) };
  }

  keys(): IterableIterator<K> {
    return this.map.keys();
  }

  *values(): Generator<V> {
    for (const [, value] of this.entries()) yield value;
  }

  /**
   * Walks the live collections lazily, key by key in the order in which the keys were first added;
   * `values`, `forEach` and plain iteration all run through here.
   */
  *entries(): Generator<[K, V]> {
    for (const [key, held] of this.map)
      if (this._isList(held)) for (const value of held) yield [key, value];
      else yield [key, held];
  }

  [Symbol.iterator](): Iterator<V> {
    return this.values();
  }

  /**
   * Counts values, not keys, by walking the map: two under one key and one under another give 3.
   */
  get size(): number {
    let size = 0;
    for (const held of this.map.values()) size += this._isList(held) ? this._listSize(held) : 1;
    return size;
  }

  forEach(callback: (value: V, key: K, map: this) => void, receiver?: unknown): void {
    for (const [key, value] of this.entries()) callback.call(receiver, value, key, this);
  }
}

export class ListMultiMap<K, V> extends MultiMap<K, V, V[]> {
  _listHasValue(list: V[], value: V) {
    return list.includes(value);
  }
  _listAddValue(list: V[], value: V) {
    list.push(value);
  }
  _listDeleteValue(list: V[], value: V) {
    // The value must be in the list: for a missing one `indexOf` gives -1, and `splice` would cut
    // off the last item. `delete` therefore asks `has` first.
    list.splice(list.indexOf(value), 1);
  }
  _listSize(list: V[]) {
    return list.length;
  }
  _isList(value: V | V[]): value is V[] {
    return Array.isArray(value);
  }
  _toList(value?: V | V[]): V[] {
    if (value === undefined) return [];
    return Array.isArray(value) ? [...value] : [value];
  }
}

/**
 * Finds a value without scanning, unlike the list, which matters for keys with many values.
 */
export class SetMultiMap<K, V> extends MultiMap<K, V, Set<V>> {
  _listHasValue(list: Set<V>, value: V) {
    return list.has(value);
  }
  _listAddValue(list: Set<V>, value: V) {
    list.add(value);
  }
  _listDeleteValue(list: Set<V>, value: V) {
    list.delete(value);
  }
  _listSize(list: Set<V>) {
    return list.size;
  }
  _isList(value: V | Set<V>): value is Set<V> {
    return value instanceof Set;
  }
  _toList(value?: V | Set<V>): Set<V> {
    if (value === undefined) return new Set();
    return new Set(value instanceof Set ? value : [value]);
  }
}
