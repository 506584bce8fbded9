import path from 'node:path';
import { describe, expect, it } from 'vitest';
import { createPathRules } from './paths';

const posix = ['/a/b/c.txt', 'a/b/', '/a//b/../c', '..', '../x', '/..', '.profile', 'a.tar.gz', '/', '', 'a/./b', 'x.'];
const windows = [
  'C:\\a\\b.txt',
  'C:\\a/../b/',
  '\\\\server\\share\\x\\y.png',
  '..\\x',
  'C:\\',
  '\\a',
  'a\\b/c.d',
  'C:\\..\\z',
];

describe.each([
  { system: 'posix', rules: createPathRules(false), reference: path.posix, samples: posix },
  { system: 'windows', rules: createPathRules(true), reference: path.win32, samples: windows },
])('$system paths', ({ rules, reference, samples }) => {
  it.each(samples)('reads %j as the system does', sample => {
    expect(rules.basename(sample)).toBe(reference.basename(sample));
    expect(rules.extname(sample)).toBe(reference.extname(sample));
    expect(rules.dirname(sample)).toBe(reference.dirname(sample));
    expect(rules.join(sample, 'in', '..', 'n.svg')).toBe(reference.join(sample, 'in', '..', 'n.svg'));
  });

  it('joins below a folder and never leaves it', () => {
    const folder = reference.join(samples[0], 'data');
    expect(rules.resolveBelow(folder, 'task/../x.txt')).toBe(reference.join(folder, 'x.txt'));
    expect(rules.resolveBelow(folder, '/x.txt')).toBe(reference.join(folder, 'x.txt'));
    expect(rules.resolveBelow(folder, '')).toBe(folder);
    expect(() => rules.resolveBelow(folder, '../database')).toThrow('leaves its folder');
    expect(() => rules.resolveBelow(folder, 'a/../../x')).toThrow('leaves its folder');
  });
});
