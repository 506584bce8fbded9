import { UnionFind } from './union-find';

export interface Interval<Id = string> {
  start: number;
  end: number;
  id: Id;
}

/** The ids of intervals that overlap or touch, directly or through others. Sorts the list by start. */
export function groupOverlappingIntervals<Id>(intervals: Interval<Id>[]): Id[][] {
  intervals.sort((one, other) => one.start - other.start);
  const sets = new UnionFind(intervals.length);
  // In start order an interval meets the ones before it exactly when it begins before the farthest of them ends.
  let farthest = 0;
  for (let i = 1; i < intervals.length; i++) {
    if (intervals[i].start <= intervals[farthest].end) sets.union(farthest, i);
    if (intervals[i].end > intervals[farthest].end) farthest = i;
  }
  return sets
    .group(intervals)
    .filter(({ length }) => length > 1)
    .map(group => group.map(({ id }) => id));
}
