/*
 * Holds the drawings in `glyphs` against the source that names them and against the sprite code.
 * The first test scans the source text for icon names and looks each one up; the others run
 * `toSymbol` over every drawing and compare the ids that `symbolId` gives.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { expect, it } from 'vitest';
import { glyphs } from './glyphs';
import { symbolId, toSymbol } from './sprite';

const source = fileURLToPath(new URL('../../', import.meta.url));

/** What the source writes where an icon is named. */
function* namedIcons(): Generator<[icon: string, file: string]> {
  // The first pattern passes over a bound `:name`, whose value is code; the second takes a value
  // only with a hyphen in it, so `icon: 'close'` is not collected.
  const named = [
    /<SvgIcon(?:New)?\s[^>]*?(?<![:\w-])name="([\w-]+)"/g,
    /\b(?:icon|iconName|prefixIcon|headerIcon|descIcon)(?:=|:\s*)['"]([a-zA-Z]+-[\w-]+)['"]/g,
  ];
  for (const entry of readdirSync(source, { recursive: true, withFileTypes: true })) {
    if (!entry.isFile() || !/\.(vue|ts)$/.test(entry.name) || entry.name.endsWith('.test.ts')) continue;
    const file = `${entry.parentPath}/${entry.name}`;
    const text = readFileSync(file, 'utf8');
    for (const pattern of named) for (const [, icon] of text.matchAll(pattern)) yield [icon, file];
  }
}

it('has a drawing for every icon that the source names', () => {
  // As in `symbolId`, `new-common-close` is looked up as `common-close`. The file stays in the
  // pair, so a failure shows where the name stands.
  const missing = [...namedIcons()].filter(([icon]) => !(icon.replace(/^new-/, '') in glyphs));
  expect(missing).toEqual([]);
});

it('makes a symbol of every drawing', () => {
  for (const [name, svg] of Object.entries(glyphs)) {
    const symbol = toSymbol(name, svg);
    expect(symbol, name).toMatch(/^<symbol id="icon-new-[\w-]+" viewBox="[\d ]+" fill="[^"]+" .*><.+<\/symbol>$/s);
    expect(symbol.match(/<path stroke="none" d="M0 0h24/), name).toBeNull();
  }
  expect(() => toSymbol('none', '')).toThrow('"none"');
});

it('leads older names to the same symbol', () => {
  const id = 'icon-new-common-close';
  expect([symbolId('common-close'), symbolId('new-common-close', 'icon'), symbolId('new-common-close')]).toEqual([
    id,
    id,
    id,
  ]);
});
