import type { RecentProject } from '@/platform/recent-projects';
import { languageTag } from '@/protocol/languages';

/** A project file as its card shows it. */
export interface RecentItem {
  id: string;
  name: string;
  /** When it was opened last, in milliseconds. */
  time: number;
  cover?: string;
  path: string;
  extID?: string;
}

/** The latest first. */
export const toRecentItems = (projects: RecentProject[]): RecentItem[] =>
  projects
    .map(({ id, name = '', lastOpenTime, thumbnail, path, extID }) => ({
      id,
      name,
      path,
      extID,
      time: lastOpenTime,
      cover: thumbnail as string | undefined,
    }))
    .sort((a, b) => b.time - a.time);

export const columnCount = (width: number): number => (width >= 1200 ? 5 : width >= 800 ? 4 : 3);

const UNITS: [Intl.RelativeTimeFormatUnit, number][] = [
  ['year', 365 * 24 * 3600],
  ['month', 30 * 24 * 3600],
  ['week', 7 * 24 * 3600],
  ['day', 24 * 3600],
  ['hour', 3600],
  ['minute', 60],
];

/** "3 hours ago", in the page's language. */
export function timeAgo(time: number, language: string, now = Date.now()): string {
  const seconds = Math.max(0, (now - time) / 1000);
  const format = new Intl.RelativeTimeFormat(languageTag(language), {
    numeric: 'auto',
  });
  const [unit, length] = UNITS.find(([, size]) => seconds >= size) ?? ['second', Infinity];
  return format.format(-Math.floor(seconds / length), unit);
}
