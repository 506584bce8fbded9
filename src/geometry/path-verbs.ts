/** Codes of the path-geometry library's commands. */
export const PATH_VERB = {
  moveTo: 0,
  lineTo: 1,
  quadraticCurveTo: 2,
  bezierCurveTo: 4,
  closePath: 5,
} as const;

/** A `PATH_VERB` code followed by the command's coordinates. */
export type LibraryCommand = number[];
