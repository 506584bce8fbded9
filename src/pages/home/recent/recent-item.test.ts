import { expect, it } from 'vitest';
import type { RecentProject } from '@/platform/recent-projects';
import { columnCount, timeAgo, toRecentItems } from './recent-item';

it('puts the project first that was opened last', () => {
  const project = (id: string, lastOpenTime: number) =>
    ({ id, lastOpenTime, modifyTime: 9 - lastOpenTime, name: id, path: `/${id}.kvx` }) as RecentProject;
  expect(toRecentItems([project('a', 1), project('b', 3), project('c', 2)]).map(({ id }) => id)).toEqual([
    'b',
    'c',
    'a',
  ]);
});

it.each([
  [799, 3],
  [800, 4],
  [1200, 5],
])('has room at %i pixels for %i cards', (width, columns) => {
  expect(columnCount(width)).toBe(columns);
});

const MINUTE = 60_000;
it.each([
  [-MINUTE, 'en-US', 'now'],
  [5 * MINUTE, 'en-US', '5 minutes ago'],
  [26 * 60 * MINUTE, 'en-US', 'yesterday'],
  [3 * 60 * MINUTE, 'de', 'vor 3 Stunden'],
  [3 * 60 * MINUTE, '', '3 hours ago'],
])('tells how long ago %i ms are in "%s"', (age, language, text) => {
  expect(timeAgo(1e12 - age, language, 1e12)).toBe(text);
});
