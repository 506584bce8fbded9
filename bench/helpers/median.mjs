/**
 * Sorts a copy, so the caller's list keeps its order; an even count gives the upper middle value.
 */
export const median = values => [...values].sort((one, other) => one - other)[values.length >> 1];
