/*
 * Joins extId, power and name with spaces, leaving out empty ones; a name of 60 characters keeps
 * 58 plus dots.
 */
import type { TabRecord } from '../tabs/tab-record';

const LONGEST_NAME = 58;

export function coverText({ extId, power, name }: Pick<TabRecord, 'extId' | 'power' | 'name'>): string {
  const shownName = name.length > LONGEST_NAME ? `${name.slice(0, LONGEST_NAME)}...` : name;
  return [extId, power, shownName].filter(Boolean).join(' ');
}
