/*
 * Builds several buttons from one set of options and places them along one axis, touching or with
 * a gap. The constructor resolves the group's style first, fills the holes in each button's
 * options from it, and then lays out the finished buttons. Joined buttons lose their own
 * backgrounds, and the group draws a shared one around the edges the layout gave them.
 */
import { BUTTON_ALPHA } from '../../defaults';
import { BUTTON_DIRECTION } from '../../enums';
import { GraphicsNode } from '../../scene';
import { Button, resolveButtonStyle, type ButtonOptions, type ButtonStyle } from './button';

export interface ButtonGroupOptions extends ButtonStyle {
  x: number;
  y: number;
  disabled?: boolean;
  orientation: BUTTON_DIRECTION;
  /**
   * Counts only when separate is set; joined buttons touch.
   */
  space: number;
  /** Each button keeps a background of its own. */
  separate: boolean;
  buttons: Partial<ButtonOptions>[];
}

/** Taken from the group where a button has nothing, 0 or an empty text … */
const REPLACE_EMPTY = [
  'theme',
  'padding',
  'iconPosition',
  'fill',
  'fillAlpha',
  'fillActive',
  'fillActiveAlpha',
  'stroke',
  'strokeActive',
  'textStyle',
  'textActiveStyle',
] as const;
/** … and where it has nothing at all. */
const REPLACE_ABSENT = ['strokeWidth', 'strokeAlpha', 'strokeActiveWidth', 'strokeActiveAlpha', 'radius'] as const;

/** Buttons in a row or a column. */
export class ButtonGroup extends GraphicsNode {
  readonly options: ButtonGroupOptions;
  readonly buttons: Button[];
  isGroupDisabled = false;

  constructor(options: Partial<ButtonGroupOptions> = {}) {
    super();
    const { x = 0, y = 0, orientation = BUTTON_DIRECTION.horizontal } = options;
    const { space = 0, separate = false, buttons = [], disabled } = options;
    // Must be set before the buttons are made, since #complete reads the resolved style from it.
    this.options = { ...resolveButtonStyle(options), x, y, orientation, space, separate, buttons };
    this.buttons = buttons.map(button => this.addChild(new Button(this.#complete(button))));
    this.renderContent();
    // Left undefined, each button keeps its own disabled option; false enables them all.
    if (disabled !== undefined) this.isDisabled = disabled;
    this.position.set(x, y);
  }

  /**
   * A button's x and y are dropped because renderContent decides the places. The inherited values
   * are spread last and so win: a fill of 0 gives way to the group's fill, while a strokeWidth of
   * 0 stays.
   */
  #complete({ x: _x, y: _y, ...button }: Partial<ButtonOptions>): Partial<ButtonOptions> {
    const group = this.options;
    const inherited: Record<string, unknown> = {};
    for (const name of REPLACE_EMPTY) if (!button[name]) inherited[name] = group[name];
    for (const name of REPLACE_ABSENT) inherited[name] = button[name] ?? group[name];
    return { ...button, ...inherited };
  }

  get isDisabled(): boolean {
    return this.isGroupDisabled;
  }
  set isDisabled(disabled: boolean) {
    this.isGroupDisabled = disabled;
    for (const button of this.buttons) button.isDisabled = disabled;
  }

  get #isColumn(): boolean {
    return this.options.orientation === BUTTON_DIRECTION.vertical;
  }

  renderContent(): void {
    const { separate, space } = this.options;
    // Taken from the sizes of the buttons' last layout, so widths of 24 and 44 make both 44. A row
    // passes 0, which sets no lower limit.
    const widest = this.#isColumn ? Math.max(0, ...this.buttons.map(({ buttonWidth }) => buttonWidth)) : 0;
    let offset = 0;
    for (const button of this.buttons) {
      button.minWidth = widest;
      button.renderContent();
      button.position.set(this.#isColumn ? 0 : offset, this.#isColumn ? offset : 0);
      offset += (this.#isColumn ? button.buttonHeight : button.buttonWidth) + (separate ? space : 0);
    }
    if (!separate) this.draw();
  }

  /** One background for all, and lines between the buttons. */
  draw(): void {
    for (const button of this.buttons) button.hide();
    const width = Math.max(0, ...this.buttons.map(button => button.x + button.buttonWidth));
    const height = Math.max(0, ...this.buttons.map(button => button.y + button.buttonHeight));
    const { stroke: color, strokeWidth, strokeAlpha, fill, fillAlpha, radius } = this.options;
    this.clear()
      .lineStyle({ width: strokeWidth, color, alpha: strokeAlpha })
      .beginFill(fill, fillAlpha)
      .drawRoundedRect(0, 0, width, height, radius)
      .endFill()
      .lineStyle({ width: strokeWidth, color, alpha: strokeAlpha * BUTTON_ALPHA.half });
    // The first button is skipped, as its leading edge is the border itself. In a row with widths
    // 24 and 44 the single line stands at x = 24 over the full height.
    for (const { x, y } of this.buttons.slice(1))
      this.moveTo(x, y)
        .lineTo(this.#isColumn ? width : x, this.#isColumn ? y : height)
        .finishPath();
  }

  show(): void {
    this.alpha = BUTTON_ALPHA.full;
  }
  /**
   * Fades the group's own node, whereas hiding a Button changes only its background alphas.
   */
  hide(): void {
    this.alpha = BUTTON_ALPHA.min;
  }
}
