/**
 * Defines the strings that guide-line code passes around and compares: directions, models,
 * messages, sources, kinds and triggers. Where a type has the same name as an object, it is the
 * union of that object's values, so both are extended by one new entry.
 */
export const GuideLineDirection = { HORIZONTAL: 'horizontal', VERTICAL: 'vertical' } as const;
export type GuideLineDirection = (typeof GuideLineDirection)[keyof typeof GuideLineDirection];

export const GUIDE_LINE_MODEL = { NORMAL: 'normal', VECTOR_EDITOR: 'vectorEdit', TANGENT_LINE: 'tangentLine' } as const;
export type GUIDE_LINE_MODEL = (typeof GUIDE_LINE_MODEL)[keyof typeof GUIDE_LINE_MODEL];

export const GUIDE_LINE_MESSAGE = {
  ADD_EXTRA_COMPARE_TARGET: 'ADD_EXTRA_COMPARE_TARGET',
  REMOVE_EXTRA_COMPARE_TARGET: 'REMOVE_EXTRA_COMPARE_TARGET',
  TOGGLE_MODEL: 'TOGGLE_MODEL',
  UPDATE_ELEMENTS: 'UPDATE_ELEMENTS',
  CLEAR_LINE: 'CLEAR_LINE',
  GET_ADSORPTION_OBJECT: 'GET_ADSORPTION_OBJECT',
  REFRESH_ELEMENTS: 'REFRESH_ELEMENTS',
} as const;

/**
 * RULER_GUIDE is the same string as in GuidelineKind, so the compiler accepts it where a kind is
 * expected; GUIDE_LINE is rejected there.
 */
export const GUIDE_SOURCE = { RULER_GUIDE: 'RULER_GUIDE', GUIDE_LINE: 'GUIDE_LINE' } as const;

export const GuidelineKind = {
  NORMAL: 'NORMAL',
  VECTOR_EDITOR: 'VECTOR_EDITOR',
  TANGENT_LINE: 'TANGENT_LINE',
  RULER_GUIDE: 'RULER_GUIDE',
} as const;
export type GuidelineKind = (typeof GuidelineKind)[keyof typeof GuidelineKind];

/** When a snapper follows the pointer: always, or only while it is pressed. */
export const GuidelineTrigger = { HOVER: 'hover', DOWN: 'down' } as const;
export type GuidelineTrigger = (typeof GuidelineTrigger)[keyof typeof GuidelineTrigger];
