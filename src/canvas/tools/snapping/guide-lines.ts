/** What a snapper draws: where the moving box lies level with others, and how far it is from the nearest of them. */

/** A coordinate that the moving box and a target share, with the target's extent along the guide. */
export interface Coincidence {
  coordinate: number;
  min: number;
  max: number;
}

/** One guide: the moving box, and the near and far ends of the targets before and after it. */
export interface GuideRecord {
  coordinate: number;
  middleMin: number;
  middleMax: number;
  little?: number;
  littleNear?: number;
  large?: number;
  largeNear?: number;
}

export interface GuideSegment {
  min: number;
  max: number;
  coordinate: number;
  color: number;
}

/** What lies as near as this touches: no distance is shown. */
const TOUCHING = 0.001;

/** Joins what coincides at the same coordinate. `reference` are the moving box's points along the guides. */
export function mergeCoincidences(found: readonly Coincidence[], reference: readonly number[]): GuideRecord[] {
  const middleMin = reference[0];
  const middleMax = reference[2] ?? middleMin;
  const records = new Map<number, GuideRecord>();
  for (const { coordinate, min, max } of found) {
    let record = records.get(coordinate);
    if (!record) records.set(coordinate, (record = { coordinate, middleMin, middleMax }));
    if (min > middleMax + TOUCHING) {
      record.largeNear = Math.min(record.largeNear ?? min, min);
      record.large = Math.max(record.large ?? max, max);
    } else if (max < middleMin - TOUCHING) {
      record.littleNear = Math.max(record.littleNear ?? max, max);
      record.little = Math.min(record.little ?? min, min);
    } else {
      if (max > middleMax) record.large = Math.max(record.large ?? max, max);
      if (min < middleMin) record.little = Math.min(record.little ?? min, min);
    }
  }
  return [...records.values()];
}

/** The same gap is measured on one guide only. */
export function segmentsOf(
  records: readonly GuideRecord[],
  alignLineColor: number,
  distanceLineColor: number,
): GuideSegment[] {
  const segments: GuideSegment[] = [];
  const measured = { before: new Set<number>(), after: new Set<number>() };
  for (const { coordinate, middleMin, middleMax, little, littleNear, large, largeNear } of records) {
    const add = (min: number, max: number, color = alignLineColor) => segments.push({ min, max, coordinate, color });
    if (little !== undefined) {
      if (littleNear !== undefined && !measured.before.has(littleNear)) {
        measured.before.add(littleNear);
        add(little, littleNear);
        add(littleNear, middleMin, distanceLineColor);
      } else add(little, middleMin);
    }
    if (large !== undefined) {
      if (largeNear !== undefined && !measured.after.has(largeNear)) {
        measured.after.add(largeNear);
        add(largeNear, large);
        add(middleMax, largeNear, distanceLineColor);
      } else add(middleMax, large);
    }
    add(middleMin, middleMax);
  }
  return segments;
}
