/** Verbs of a shape's path, as the path-geometry library counts them. */
export const Verb = { Move: 0, Line: 1, Quad: 2, Cubic: 4, Close: 5 } as const;

/** Coordinates that follow each verb. */
export const VERB_SIZE: Record<number, number> = { 0: 2, 1: 2, 2: 4, 4: 6, 5: 0 };
