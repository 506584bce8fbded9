const FULL_TURN = Math.PI * 2;

/** The first snap angle within the tolerance, however many turns away, else the angle's remainder by a full turn. */
export function snapAngle(angle: number, tolerance: number, snaps?: readonly number[]): number {
  const rest = angle % FULL_TURN;
  if (!tolerance || !snaps || snaps.length === 1) return rest;
  const away = (snap: number) => Math.abs(rest - snap - Math.round((rest - snap) / FULL_TURN) * FULL_TURN);
  return snaps.find(snap => away(snap) <= tolerance) ?? rest;
}
