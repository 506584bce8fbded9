/*
 * Checks a linked list with single letters as values, so that its contents can be compared as
 * text. A text of two or more letters that starts and ends alike is read as a ring, and a ring is
 * written with its first letter repeated.
 */
import { describe, expect, it } from 'vitest';
import { PathNodeList } from './path-node-list';

const same = (a: string, b: string) => a === b;
const list = (text: string) => PathNodeList.create([...text], same);
const at = (nodes: PathNodeList<string>, value: string) => nodes.search(other => other === value)!;
const backwards = (nodes: PathNodeList<string>) => {
  const values: string[] = [];
  // The comma expression answers false every time, so the search never stops early and follows the
  // `prev` links from the last node through to the first.
  nodes.search(value => (values.push(value), false));
  return values.reverse().join('');
};

describe('PathNodeList', () => {
  it.each([
    ['', false, 0, ''],
    ['a', false, 1, 'a'],
    ['aba', true, 2, 'aba'],
    ['aa', true, 1, 'aa'],
    ['abc', false, 3, 'abc'],
  ])('reads "%s"', (text, isClosed, length, written) => {
    const nodes = list(text);
    expect([nodes.isClosed, nodes.length, nodes.toJSON().join('')]).toEqual([isClosed, length, written]);
  });

  it.each([
    ['abca', 'insertNext', 'c', 'abcxa'],
    ['abca', 'insertPrev', 'a', 'xabcx'],
    ['abca', 'insertNext', 'a', 'axbca'],
    ['abc', 'insertNext', 'c', 'abcx'],
    ['abc', 'insertPrev', 'a', 'xabc'],
    ['abc', 'insertPrev', 'c', 'abxc'],
    ['aa', 'insertNext', 'a', 'axa'],
  ] as const)('%s: %s %s gives %s', (text, method, reference, written) => {
    const nodes = list(text);
    nodes[method](at(nodes, reference), PathNodeList.createNode('x'));
    expect(nodes.toJSON().join('')).toBe(written);
    // Going backwards meets the first node of a ring just once, so the repeated letter is cut off:
    // `abcxa` is compared as `abcx`.
    expect(backwards(nodes)).toBe(nodes.isClosed ? written.slice(0, -1) : written);
    expect(nodes.length).toBe([...nodes].length);
  });

  it.each([
    ['abca', 'c', true, 'aba'],
    ['abca', 'a', true, 'bcb'],
    ['abca', 'c', false, 'ab'],
    ['abc', 'b', true, 'ac'],
    ['abc', 'b', false, 'a'],
    ['aa', 'a', true, ''],
  ] as const)('%s without %s (linked again: %s) is %s', (text, value, relink, written) => {
    const nodes = list(text);
    // Without relinking, an open chain is written only up to the gap: `abc` without b gives `a`.
    nodes.delete(at(nodes, value), relink);
    expect(nodes.toJSON().join('')).toBe(written);
  });

  it('visits the first node of a ring once more', () => {
    const visits: string[] = [];
    list('abca').forEach((node, index) => visits.push(`${node!.value}${index}`));
    expect(visits).toEqual(['a0', 'b1', 'c2', 'a3']);
  });
});
