/** What a snapper draws: where the moving box lies level with others, and how far it is from the nearest of them. */

/** A coordinate that the moving box and a target share, with the target's extent along the guide. */
export interface Coincidence {
  coordinate: number;
  min: number;
  max: number;
}

/** The targets on one side of the moving box. */
interface Side {
  /** How far they reach. */
  far: number;
  /** Where the nearest one begins; nothing when it touches the box. */
  near?: number;
}

/** One guide: the extent of the moving box along it, and what lies before and after that. */
export interface GuideRecord {
  coordinate: number;
  box: { min: number; max: number };
  before?: Side;
  after?: Side;
}

export interface GuideSegment {
  min: number;
  max: number;
  coordinate: number;
  color: number;
}

/** What lies as near as this touches: no distance is shown. */
const TOUCHING = 0.001;

/** `outermost` and `innermost` choose of two places along the guide, as seen from the box. */
function widen(side: Side | undefined, target: Side, outermost: typeof Math.max, innermost: typeof Math.max): Side {
  const near = [side?.near, target.near].filter(place => place !== undefined);
  return {
    far: outermost(side?.far ?? target.far, target.far),
    near: near.length ? innermost(...near) : undefined,
  };
}

/** Joins what coincides at the same coordinate. `reference` are the moving box's points along the guides. */
export function handleCoordinate(found: readonly Coincidence[], reference: readonly number[]): GuideRecord[] {
  const box = { min: reference[0], max: reference[2] ?? reference[0] };
  const records = new Map<number, GuideRecord>();
  for (const { coordinate, min, max } of found) {
    let record = records.get(coordinate);
    if (!record) records.set(coordinate, (record = { coordinate, box }));
    if (min > box.max + TOUCHING) record.after = widen(record.after, { far: max, near: min }, Math.max, Math.min);
    else if (max < box.min - TOUCHING)
      record.before = widen(record.before, { far: min, near: max }, Math.min, Math.max);
    else {
      if (max > box.max) record.after = widen(record.after, { far: max }, Math.max, Math.min);
      if (min < box.min) record.before = widen(record.before, { far: min }, Math.min, Math.max);
    }
  }
  return [...records.values()];
}

/** The same gap is measured on one guide only. */
export function createGuideLineCoordinate(
  records: readonly GuideRecord[],
  alignLineColor: number,
  distanceLineColor: number,
): GuideSegment[] {
  const segments: GuideSegment[] = [];
  const measured = { before: new Set<number>(), after: new Set<number>() };
  for (const { coordinate, box, before, after } of records) {
    const add = (from: number, to: number, color = alignLineColor) =>
      segments.push({ min: Math.min(from, to), max: Math.max(from, to), coordinate, color });
    const addSide = (side: Side | undefined, edge: number, gaps: Set<number>) => {
      if (!side) return;
      const { far, near } = side;
      if (near === undefined || gaps.has(near)) add(far, edge);
      else {
        gaps.add(near);
        add(far, near);
        add(near, edge, distanceLineColor);
      }
    };
    addSide(before, box.min, measured.before);
    addSide(after, box.max, measured.after);
    add(box.min, box.max);
  }
  return segments;
}
