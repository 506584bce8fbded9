/*
 * Checks how font rows are filtered by a search and how stepping moves between families, on two
 * small groups.
 */
import { expect, it } from 'vitest';
import type { FontGroupOption } from '@/fonts';
import { listFontRows, stepInRows } from './font-rows';

const group = (key: string, ...names: string[]) =>
  ({
    key,
    label: `= ${key}`,
    children: names.map(label => ({ label, value: label, names: { en: label } })),
  }) as unknown as FontGroupOption;
const groups = [group('build-in', 'Lato', 'Lobster'), group('system', 'Arial', 'Latin Modern')];

// Blank search text finds everything, case and outer spaces don't count, and a group without a
// match loses its title too.
it.each([
  ['  ', '= build-in, Lato, Lobster, = system, Arial, Latin Modern'],
  [' LAT', '= build-in, Lato, = system, Latin Modern'],
  ['ari', '= system, Arial'],
  ['none', ''],
])('finds "%s" with the titles of what it finds', (search, labels) => {
  const rows = listFontRows(groups, search);
  expect(rows.map(({ label }) => label).join(', ')).toBe(labels);
});

// Steps pass over titles between groups, stop at both ends, and start at the first family when the
// current one is unknown.
it.each([
  ['Lobster', 1, 'Arial'],
  ['Arial', -1, 'Lobster'],
  ['Lato', -1, 'Lato'],
  ['Latin Modern', 1, 'Latin Modern'],
  ['gone', 1, 'Lato'],
] as const)('steps from %s by %d to %s', (from, step, to) => {
  expect(stepInRows(listFontRows(groups), from, step)).toBe(to);
});
