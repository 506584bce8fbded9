import { type Value, named } from './named';

/** Handles at both ends of a gradient's axis, and the one of a radial gradient's second radius. */
export const GRADIENT_ENDPOINT_TYPE = named('Begin', 'End', 'Ry');
export type GRADIENT_ENDPOINT_TYPE = Value<typeof GRADIENT_ENDPOINT_TYPE>;

export const BUTTON_THEME = named('light', 'dark');
export type BUTTON_THEME = Value<typeof BUTTON_THEME>;

export const BUTTON_SHAPE = named('square', 'ellipse');
export type BUTTON_SHAPE = Value<typeof BUTTON_SHAPE>;

export const BUTTON_HORIZONTAL_ALIGN = named('left', 'center', 'right');
export type BUTTON_HORIZONTAL_ALIGN = Value<typeof BUTTON_HORIZONTAL_ALIGN>;

export const BUTTON_DIRECTION = named('horizontal', 'vertical');
export type BUTTON_DIRECTION = Value<typeof BUTTON_DIRECTION>;

export const BUTTON_TYPE = named('default', 'checkbox');
export type BUTTON_TYPE = Value<typeof BUTTON_TYPE>;

/** Alignment of buttons along their group. */
export const BUTTON_GROUP_ALIGN = named('start', 'end', 'center');
export type BUTTON_GROUP_ALIGN = Value<typeof BUTTON_GROUP_ALIGN>;

export const MOCKUP_SCALE_EVENT = named('DESIGN_USER_SCALE_CHANGE', 'DESIGN_USER_SCALE_UNSAVED_CHANGE');
export type MOCKUP_SCALE_EVENT = Value<typeof MOCKUP_SCALE_EVENT>;
