import { isSmallPicture } from '@/platform/files/small-picture';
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

/** It comes with a file, from whomever: an address in it would be told each time that the page is shown. */
const coverOf = ({ thumbnail }: RecentProject): string | undefined =>
  isSmallPicture(thumbnail) ? thumbnail : undefined;

/** The latest first. */
export const toRecentItems = (projects: RecentProject[]): RecentItem[] =>
  projects
    .map(project => {
      const { id, name = '', lastOpenTime: time, path, extID } = project;
      return { id, name, path, extID, time, cover: coverOf(project) };
    })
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
