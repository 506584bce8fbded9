/*
 * Runs the same steps on both kinds of multi-map, since they must behave alike, down to dropping a
 * repeated value.
 */
import { describe, expect, it } from 'vitest';
import { ListMultiMap, SetMultiMap } from './multi-map';

describe.each([
  ['list', () => new ListMultiMap<string, string>()],
  ['set', () => new SetMultiMap<string, string>()],
])('multi-map of a %s', (_name, make) => {
  it('holds one value as it is and more as a collection', () => {
    const map = make();
    map.add('k', 'a').add('k', 'b').add('k', 'b').add('l', 'c');
    expect([map.size, [...map], [...map.getKey('k')]]).toEqual([3, ['a', 'b', 'c'], ['a', 'b']]);
    // With 'b' gone the collection shrinks back to the bare 'a'; a value that isn't held changes
    // nothing.
    expect([map.delete('k', 'b'), map.map.get('k'), map.delete('k', 'x')]).toEqual([true, 'a', false]);
    expect([map.delete('k', 'a'), map.hasKey('k'), [...map.getKey('k')]]).toEqual([true, false, []]);
  });
});
