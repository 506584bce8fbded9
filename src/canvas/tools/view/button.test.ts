/*
 * Checks the size, inner order and click handling of single buttons, and the layout and inherited
 * style of groups. Clicks go through a SceneInteraction instead of straight to the listeners, so
 * hit testing takes part. Where no padding is given, the expected numbers rest on the default
 * theme's padding of 2.
 */
import { expect, it, vi } from 'vitest';
import { GraphicsNode, SceneInteraction, SceneNode, type SourcePointerEvent } from '../../scene';
import { Button } from './button';
import { ButtonGroup } from './button-group';

const icon = (width: number, height: number) => new GraphicsNode().beginFill(0).drawRect(0, 0, width, height);

// An icon without text gives a square of its longer side plus two paddings: 10 by 30 becomes 30 +
// 2 * 2 = 34.
it.each([
  [{ icon: icon(20, 20) }, 24, 24],
  [{ icon: icon(10, 30) }, 34, 34],
  [{ icon: icon(10, 30), padding: 5 }, 40, 40],
])('sizes a button by its icon', (options, width, height) => {
  const button = new Button(options);
  expect([button.buttonWidth, button.buttonHeight]).toEqual([width, height]);
});

it('puts text and icon in the order asked for', () => {
  const [before, after] = (['left', 'right'] as const).map(
    iconPosition => new Button({ icon: icon(20, 20), label: 'Cut', iconPosition }),
  );
  expect(before.icon!.x).toBeLessThan(before.text!.x);
  expect(after.icon!.x).toBeGreaterThan(after.text!.x);
  expect(after.buttonWidth).toBeCloseTo(20 + after.text!.size.width + 6);
});

it('acts on a click, and not while it is disabled', () => {
  const action = vi.fn();
  const root = new SceneNode();
  const button = root.addChild(new Button({ icon: icon(20, 20), type: 'checkbox', action }));
  const interaction = new SceneInteraction();
  interaction.root = root;
  const click = (from: number, to = from) => {
    const source = { pointerId: 1, button: 0 } as SourcePointerEvent;
    interaction.pointerDown(source, { x: from, y: 5 });
    interaction.pointerUp(source, { x: to, y: 5 });
  };
  click(5);
  expect([button.isActive, action.mock.calls.length]).toEqual([true, 1]);
  // Pressed on the button and released off it, then the reverse. The button is 24 wide, so 90 lies
  // outside and neither counts as a click.
  click(5, 90);
  click(90, 5);
  button.isDisabled = true;
  click(5);
  expect(action).toHaveBeenCalledOnce();
  button.isDisabled = false;
  click(5);
  expect([button.isActive, action.mock.calls.length]).toEqual([false, 2]);
});

it('lays a group out and lends it its colours', () => {
  const buttons = [{ icon: icon(20, 20), fill: 0, strokeWidth: 0 }, { icon: icon(40, 10) }];
  const row = new ButtonGroup({ buttons, fill: 0x123456, strokeWidth: 3 });
  expect(row.buttons.map(({ x }) => x)).toEqual([0, 24]);
  expect(row.buttons[0].options).toMatchObject({ fill: 0x123456, strokeWidth: 0 });
  const column = new ButtonGroup({ buttons, orientation: 'vertical', separate: true, space: 6 });
  // The wide icon makes a square of 44, which sets the width for both. The first stays 24 high, so
  // with the space of 6 the second starts at 30.
  expect(column.buttons.map(({ y, buttonWidth }) => [y, buttonWidth])).toEqual([
    [0, 44],
    [30, 44],
  ]);
});
