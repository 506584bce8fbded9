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

it('shows no covers but small pictures: a file may bring anything', () => {
  const png = (side: number) => {
    const head = Buffer.from('\x89PNG\r\n\x1a\n\0\0\0\rIHDR\0\0\0\0\0\0\0\0', 'latin1');
    for (const at of [16, 20]) head.writeUInt32BE(side, at);
    return `data:image/png;base64,${head.toString('base64')}`;
  };
  const drawing = `data:image/svg+xml;base64,${btoa('<svg xmlns="http://www.w3.org/2000/svg"/>')}`;
  const covers = [
    png(400),
    png(16_000),
    drawing,
    'data:image/png;base64,UklGRg==',
    'https://a.example/b.png',
    undefined,
  ];
  const items = covers.map(
    (thumbnail, index) => toRecentItems([{ id: `${index}`, thumbnail } as unknown as RecentProject])[0],
  );
  expect(items.map(({ cover }) => cover)).toEqual([covers[0], ...Array(5).fill(undefined)]);
});
