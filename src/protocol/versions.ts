/** Dotted versions, as packages, project files and the application carry them. */

/** 1 when `a` is newer, -1 when it is older. Missing parts count as 0; what is no number decides nothing. */
export function compareVersion(
  a: string | null | undefined,
  b: string | null | undefined,
  onlyFirstTwo = false,
): 1 | 0 | -1 {
  if (!a || !b) return 0;
  const [left, right] = [a.split('.'), b.split('.')];
  const count = onlyFirstTwo ? 2 : Math.max(left.length, right.length);
  for (let index = 0; index < count; index++) {
    const difference = Number.parseInt(left[index] ?? '0', 10) - Number.parseInt(right[index] ?? '0', 10);
    if (difference > 0) return 1;
    if (difference < 0) return -1;
  }
  return 0;
}

/** 2.3.15 becomes 20315. */
export function convertVersionToNumber(version = '1.0.0'): number {
  const [major = 0, minor = 0, patch = 0] = version.split('.').map(part => Number.parseInt(part, 10) || 0);
  return major * 10000 + minor * 100 + patch;
}
