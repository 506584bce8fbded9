/*
 * Turns a theme name into the full set of button values, and an icon of either kind into a scene
 * node. A theme is laid over the shared defaults, so values that it does not name come from there.
 */
import { BUTTON_TEXT_STYLE, BUTTON_THEME_COLORS, BUTTON_THEME_DEFAULTS } from '../../defaults';
import type { BUTTON_THEME } from '../../enums';
import { getImageSize } from '../../model/surface';
import { Picture, SceneNode, SpriteNode } from '../../scene';

export type ButtonTextStyle = typeof BUTTON_TEXT_STYLE;
export interface ButtonTheme extends Readonly<typeof BUTTON_THEME_DEFAULTS> {
  textStyle?: ButtonTextStyle;
  textActiveStyle?: ButtonTextStyle;
}

export function getThemeConfig(theme: string = 'light'): ButtonTheme {
  // Checks own keys only, so a name such as 'constructor' does not count as a theme. The result is
  // then a fresh copy without text styles.
  if (!Object.hasOwn(BUTTON_THEME_COLORS, theme)) return { ...BUTTON_THEME_DEFAULTS };
  const { color1, color2 } = BUTTON_THEME_COLORS[theme as BUTTON_THEME];
  return {
    ...BUTTON_THEME_DEFAULTS,
    fill: color1,
    fillActive: color1,
    background: color1,
    stroke: color2,
    strokeActive: color2,
    iconColor: color2,
    textStyle: { ...BUTTON_TEXT_STYLE, fill: color2, stroke: color1 },
    textActiveStyle: { ...BUTTON_TEXT_STYLE, fill: BUTTON_THEME_DEFAULTS.primaryColor },
  };
}

/** A node as it is, or an image as a square of the given size. */
export function toIcon(icon: SceneNode | CanvasImageSource, size: number): SceneNode {
  if (icon instanceof SceneNode) return icon;
  const { width, height } = getImageSize(icon);
  const sprite = new SpriteNode(new Picture(icon, width, height));
  // Width and height are set separately, so an image of 40 by 20 is stretched to fill the square.
  sprite.width = size;
  sprite.height = size;
  return sprite;
}
