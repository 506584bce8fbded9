/*
 * Supplies the alpha steps, measures, text style and theme colours for canvas-drawn buttons, as
 * plain data without logic.
 */
import { BUTTON_THEME } from '../enums';

export const BUTTON_ALPHA = {
  zero: 0,
  /** A hidden button still receives the pointer. */
  min: 0.01,
  half: 0.5,
  full: 1,
};

/**
 * Flat, so a shallow spread is enough to override single keys; idle and active values are set
 * separately.
 */
export const BUTTON_THEME_DEFAULTS = {
  margin: 6,
  padding: 2,
  radius: 4,
  fast: 0.25,
  normal: 0.5,
  slow: 1,
  primaryColor: 0,
  color1: 0,
  color2: 0xffffff,
  fill: 0,
  fillAlpha: 1,
  fillActive: 0,
  fillActiveAlpha: 1,
  stroke: 0xffffff,
  strokeWidth: 0.6,
  strokeAlpha: 1,
  strokeActive: 0xffffff,
  strokeActiveWidth: 0.6,
  strokeActiveAlpha: 1,
  iconSize: 0,
  iconColor: 0xffffff,
  iconColorActive: 0,
  background: 0,
};

/**
 * Stroke settings have no visible effect while `strokeThickness` is 0.
 */
export const BUTTON_TEXT_STYLE = {
  fontFamily:
    '"Avenir Next", "Open Sans", "Segoe UI", "Roboto", "Helvetica Neue", -apple-system, system-ui, BlinkMacSystemFont, Arial, sans-serif !default',
  fontWeight: 500,
  fontSize: 16,
  fill: 0xffffff,
  stroke: 0,
  strokeThickness: 0,
  miterLimit: 1,
  lineJoin: 'round',
};

/**
 * Typed over the whole enum, so a theme without colours doesn't compile.
 */
export const BUTTON_THEME_COLORS: Record<BUTTON_THEME, { color1: number; color2: number }> = {
  light: { color1: 0xf6f6f6, color2: 0x282828 },
  dark: { color1: 0xf6f6f6, color2: 0x282828 },
};
