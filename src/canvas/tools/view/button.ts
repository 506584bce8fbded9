/*
 * Draws a button out of a background, an optional icon and an optional text, and turns pointer
 * events into clicks. Changes of the hover or active state end in renderContent, which picks the
 * icon, measures, places the parts and then redraws the background. The measured size is public,
 * because a group reads it to line buttons up and sets minWidth before asking for another layout.
 * Theme values fill whatever the options leave open.
 */
import { Rectangle } from '@/geometry/rectangle';
import { BUTTON_ALPHA } from '../../defaults';
import { BUTTON_HORIZONTAL_ALIGN, BUTTON_SHAPE, BUTTON_TYPE } from '../../enums';
import { GraphicsNode, LabelNode, Picture, SceneNode, SpriteNode, type ScenePointerEvent } from '../../scene';
import { getThemeConfig, toIcon, type ButtonTextStyle } from '../shared/button-theme';

/** A node that is shown as it is, an image, or the address of one. */
export type ButtonIcon = SceneNode | CanvasImageSource | string;

export interface ButtonStyle {
  theme: string;
  padding: number;
  iconPosition: BUTTON_HORIZONTAL_ALIGN;
  radius: number;
  fill: number;
  fillAlpha: number;
  fillActive: number;
  fillActiveAlpha: number;
  stroke: number;
  strokeWidth: number;
  strokeAlpha: number;
  strokeActive: number;
  strokeActiveWidth: number;
  strokeActiveAlpha: number;
  textStyle?: ButtonTextStyle;
  textActiveStyle?: ButtonTextStyle;
}

export interface ButtonOptions extends ButtonStyle {
  label?: string;
  x: number;
  y: number;
  shape: BUTTON_SHAPE;
  icon?: ButtonIcon;
  iconHover?: ButtonIcon;
  iconActive?: ButtonIcon;
  iconActiveHover?: ButtonIcon;
  /**
   * When absent, the height of the text is used, or DEFAULT_ICON_SIZE if there is no text.
   */
  iconSize?: number;
  disabled: boolean;
  active: boolean;
  visible: boolean;
  type: BUTTON_TYPE;
  action?(event: ScenePointerEvent): void;
}

const DEFAULT_ICON_SIZE = 20;

/**
 * Overwritten together by show and hide, for both states, so that switching between active and
 * inactive does not bring a hidden background back.
 */
const ALPHAS = ['strokeAlpha', 'strokeActiveAlpha', 'fillAlpha', 'fillActiveAlpha'] as const;

/** What a button and a group of buttons take from their theme. */
export function resolveButtonStyle<T extends Partial<ButtonStyle>>(options: T): T & ButtonStyle {
  const theme = options.theme ?? 'light';
  // An explicit undefined would otherwise replace the theme's value in the spread below.
  const given = Object.fromEntries(Object.entries(options).filter(([, value]) => value !== undefined));
  return { ...getThemeConfig(theme), iconPosition: BUTTON_HORIZONTAL_ALIGN.left, ...given, theme } as unknown as T &
    ButtonStyle;
}

function loadIcon(icon: ButtonIcon, size: number): SceneNode {
  if (typeof icon !== 'string') return toIcon(icon, size);
  // It has its place at once and its picture when that has come.
  const sprite = new SpriteNode(new Picture(null, size, size));
  const image = new Image();
  image.onload = () => sprite.picture?.update(image);
  image.src = icon;
  return sprite;
}

/** A button that is drawn on the canvas. */
export class Button extends SceneNode {
  readonly options: ButtonOptions;
  /**
   * Background and content are separate nodes, so renderContent can empty the content without
   * touching the drawing.
   */
  readonly layout = this.addChild(new GraphicsNode());
  readonly content = this.addChild(new SceneNode());
  readonly text: LabelNode | null;
  icon: SceneNode | undefined = undefined;
  readonly iconInactive: SceneNode | undefined;
  readonly iconActive: SceneNode | undefined;
  readonly iconHover: SceneNode | undefined;
  readonly iconActiveHover: SceneNode | undefined;
  buttonActive = false;
  isButtonHover = false;
  isButtonDisabled = false;
  /**
   * Set by a press on this button and cleared by release or cancel. Leaving with the pointer does
   * not clear it, so coming back and releasing still counts as a click.
   */
  isClickDown = false;
  buttonWidth = 0;
  buttonHeight = 0;
  /** In a column all buttons are as wide as the widest. */
  minWidth = 0;

  constructor(options: Partial<ButtonOptions> = {}) {
    super();
    const { shape = BUTTON_SHAPE.square, type = BUTTON_TYPE.default, active = false, disabled = false } = options;
    const { x = 0, y = 0, visible = true } = options;
    this.options = { ...resolveButtonStyle(options), shape, type, active, disabled, x, y, visible };
    this.interactive = true;
    this.interactiveChildren = false;
    this.cursor = 'pointer';
    this.visible = visible;

    const { label, iconSize, iconHover, iconActive } = options;
    this.text = label ? new LabelNode(label) : null;
    // Comes before the icons because their size may be taken from the text's height. buttonActive
    // is still false here, so the inactive style is the one measured.
    this.#styleText();
    // With only iconActive given, that icon serves the inactive state too. With neither, the
    // button has no icon at all and iconHover is ignored.
    const icon = options.icon ?? iconActive;
    if (icon) {
      const size = iconSize ?? this.text?.size.height ?? DEFAULT_ICON_SIZE;
      // A missing source, or the same one as the main icon, shares the node already made. This
      // needs iconInactive to be assigned before the first call.
      const load = (source: ButtonIcon | undefined) =>
        !source || source === icon ? this.iconInactive : loadIcon(source, size);
      this.iconInactive = loadIcon(icon, size);
      this.iconHover = load(iconHover);
      this.iconActive = load(iconActive);
      this.iconActiveHover = options.iconActiveHover ? load(options.iconActiveHover) : this.iconActive;
    }
    // Written to the field, not through the setter, so that the content is laid out just once,
    // below.
    this.buttonActive = active;
    // Has to follow the interactive = true above, since it sets that flag again.
    this.isDisabled = disabled;
    this.renderContent();
    this.position.set(x, y);
    this.#listen();
  }

  #listen(): void {
    this.on('pointerover', () => (this.isHover = true))
      .on('pointerout', () => (this.isHover = false))
      .on('pointerdown', () => (this.isClickDown = true))
      .on('pointerupoutside', () => (this.isClickDown = false))
      .on('pointercancel', () => (this.isClickDown = false))
      .on('pointerup', (event: ScenePointerEvent) => {
        if (!this.isClickDown) return;
        this.isClickDown = false;
        // Toggled before the action runs, so the action already reads the new state. Other types
        // leave isActive to their owner.
        if (this.options.type === BUTTON_TYPE.checkbox) this.isActive = !this.isActive;
        this.options.action?.(event);
      });
  }

  get isActive(): boolean {
    return this.buttonActive;
  }
  set isActive(active: boolean) {
    this.buttonActive = active;
    this.renderContent();
  }

  get isHover(): boolean {
    return this.isButtonHover;
  }
  set isHover(hover: boolean) {
    this.isButtonHover = hover;
    this.renderContent();
  }

  get isDisabled(): boolean {
    return this.isButtonDisabled;
  }
  set isDisabled(disabled: boolean) {
    this.isButtonDisabled = disabled;
    this.interactive = !disabled;
    // Dims the two child nodes and leaves the button's own alpha free for other uses. No new
    // layout is needed.
    this.layout.alpha = this.content.alpha = disabled ? BUTTON_ALPHA.half : BUTTON_ALPHA.full;
  }

  #styleText(): void {
    const { textStyle, textActiveStyle } = this.options;
    const style = this.buttonActive ? textActiveStyle : textStyle;
    // Without a style for this state the text keeps the one it had.
    if (!style) return;
    const { fontFamily, fontSize, fontWeight, fill } = style;
    this.text?.setStyle({ fontFamily, fontSize, fill, fontWeight: String(fontWeight) });
  }

  /**
   * Runs the whole layout afresh on each call, so it may be repeated after any change of state,
   * minWidth or options.
   */
  renderContent(): void {
    const { text, content, isButtonHover: hover, buttonActive: active } = this;
    const { padding, iconPosition } = this.options;
    this.icon = active ? (hover ? this.iconActiveHover : this.iconActive) : hover ? this.iconHover : this.iconInactive;
    this.#styleText();
    content.removeChildren();
    const { icon } = this;
    if (icon) content.addChild(icon);
    if (text) {
      // An earlier layout may have moved the text, and x is set again below only when the icon
      // stands before it.
      text.position.set(0, 0);
      content.addChild(text);
    }
    const iconSize = icon ? { width: icon.width, height: icon.height } : { width: 0, height: 0 };
    const textSize = text ? text.size : { width: 0, height: 0 };

    // One padding at each end, and one between icon and text when both are there: icon 20, text 30
    // and padding 2 give 20 + 30 + 3 * 2 = 56.
    const gaps = icon && text ? 3 : 2;
    this.buttonWidth = iconSize.width + textSize.width + gaps * padding;
    // The icon alone decides the height when there is one, even beside a taller text.
    this.buttonHeight = (icon ? iconSize.height : textSize.height) + 2 * padding;
    if (icon && !text) this.buttonWidth = this.buttonHeight = Math.max(this.buttonWidth, this.buttonHeight);
    // Applied after the squaring, so a minimum width widens an icon button without making it
    // taller: 24 by 24 with a minWidth of 44 becomes 44 by 24.
    this.buttonWidth = Math.max(this.buttonWidth, this.minWidth);

    const isIconLast = iconPosition === BUTTON_HORIZONTAL_ALIGN.right;
    if (icon) icon.x = text && isIconLast ? textSize.width + padding : 0;
    if (icon && text && !isIconLast) text.x = iconSize.width + padding;
    // Centres icon and text as one block. At the natural width of 56 this leaves 2, the padding;
    // stretched to 80 it leaves (80 - 20 - 30 - 2) / 2 = 14.
    content.x = (this.buttonWidth - iconSize.width - textSize.width - (icon && text ? padding : 0)) / 2;
    if (icon) icon.y = (this.buttonHeight - iconSize.height) / 2;
    if (text) text.y = (this.buttonHeight - textSize.height) / 2;
    this.hitArea = new Rectangle(0, 0, this.buttonWidth, this.buttonHeight);
    this.draw();
  }

  draw(): void {
    const { options, buttonActive: active, buttonWidth: width, buttonHeight: height } = this;
    this.layout
      .clear()
      .lineStyle({
        width: active ? options.strokeActiveWidth : options.strokeWidth,
        color: active ? options.strokeActive : options.stroke,
        alpha: active ? options.strokeActiveAlpha : options.strokeAlpha,
      })
      .beginFill(active ? options.fillActive : options.fill, active ? options.fillActiveAlpha : options.fillAlpha);
    // The ellipse takes its centre and half axes, so it fills the same box as the rectangle;
    // radius matters only for the latter.
    if (options.shape === BUTTON_SHAPE.ellipse) this.layout.drawEllipse(width / 2, height / 2, width / 2, height / 2);
    else this.layout.drawRoundedRect(0, 0, width, height, options.radius);
    this.layout.endFill();
  }

  /** The background only; icon and text stay as they are. */
  show(): void {
    this.#setBackground(BUTTON_ALPHA.full);
  }
  hide(): void {
    this.#setBackground(BUTTON_ALPHA.min);
  }
  /**
   * The alphas are written into the options themselves, so the values given at the start are not
   * kept. The redraw at the end of renderContent makes them visible.
   */
  #setBackground(alpha: number): void {
    for (const name of ALPHAS) this.options[name] = alpha;
    this.renderContent();
  }
}
