/*
 * Plays presses, moves and releases straight into a `GestureManager` and compares what the nodes
 * hear. Each case gets its own `hand`, so no pointer, sequence or earlier press carries over. Time
 * passes only through `wait`, which makes the limits exact.
 */
import { describe, expect, it } from 'vitest';
import { GraphicsNode, SceneNode, ScenePointerEvent, type SourcePointerEvent } from '../../scene';
import { GestureManager } from './gesture-manager';

/** A finger or mouse on one node inside a root, with a clock of its own. */
function hand(pointerType = 'mouse') {
  let now = 1000;
  const heard: string[] = [];
  const root = new SceneNode();
  const node = root.addChild(new GraphicsNode());
  for (const [name, target] of Object.entries({ node, root }))
    for (const gesture of ['DOUBLE_CLICK', 'TWO_FINGER_TAP', 'LONG_PRESS', 'PAN', 'PINCH'])
      for (const event of [gesture, `${gesture}-start`, `${gesture}-end`])
        target.on(event, () => heard.push(`${name} ${event}`));
  // This clock replaces the events' own time stamps, which the made-up sources lack.
  const manager = new GestureManager(() => now);
  const send = (type: string, x: number, y: number, pointerId = 1, button = 0) => {
    const source = { type, clientX: x, clientY: y, pointerId, pointerType, button } as SourcePointerEvent;
    const event = new ScenePointerEvent(type as 'pointerdown', source);
    // Inner node first, then its parent, with the same event object, as a hit path delivers them.
    for (const target of [node, root]) manager.processPointer(event, target);
  };
  return { heard, send, wait: (time: number) => void (now += time) };
}

describe('gestures', () => {
  // The first row keeps every limit; the others break one each: too soon, too late, too far, and a
  // button that is not tracked. The root is expected to hear nothing, since it gets the same press
  // with a pause of 0.
  it.each([
    [200, 3, 0, ['node DOUBLE_CLICK-end', 'node DOUBLE_CLICK']],
    [10, 0, 0, []],
    [350, 0, 0, []],
    [200, 10, 0, []],
    [200, 0, 2, []],
  ])('a second press %i ms later, %i px away, with button %i', (pause, away, button, expected) => {
    const { heard, send, wait } = hand();
    send('pointerdown', 0, 0, 1, button);
    send('pointerup', 0, 0, 1, button);
    wait(pause);
    send('pointerdown', away, 0, 1, button);
    expect(heard.filter(event => event.includes('DOUBLE'))).toEqual(expected);
  });

  it.each([
    [1200, true],
    [800, false],
  ])('a press held for %i ms is a long press: %s', (time, isLong) => {
    const { heard, send, wait } = hand();
    send('pointerdown', 0, 0);
    wait(time);
    send('pointerup', 0, 0);
    expect(heard.includes('node LONG_PRESS')).toBe(isLong);
  });

  it('two fingers tap', () => {
    const { heard, send, wait } = hand('touch');
    send('pointerdown', 0, 0, 1);
    send('pointerdown', 50, 0, 2);
    wait(100);
    // The first release is followed by a new origin for the deltas. Otherwise the centre's jump
    // from 25 to 50 would count as movement and spoil the tap.
    send('pointerup', 0, 0, 1);
    send('pointerup', 50, 0, 2);
    expect(heard).toContain('node TWO_FINGER_TAP');
  });

  it.each([
    ['PAN', 1, 0],
    ['PAN', -1, 0],
    ['PINCH', 1, 1],
  ])('two fingers that move on make a %s by their direction', (gesture, dx, dy) => {
    const { heard, send, wait } = hand('touch');
    send('pointerdown', 0, 0, 1);
    send('pointerdown', 50, 0, 2);
    // Both fingers go the same way, so their centre sets the direction: along an axis for a pan,
    // at 45 degrees for a pinch. Twelve steps are well beyond the five fitting inputs needed.
    for (let step = 1; step <= 12; step++) {
      wait(16);
      send('pointermove', dx * step * 8, dy * step * 8, 1);
      send('pointermove', 50 + dx * step * 8, dy * step * 8, 2);
    }
    send('pointerup', 0, 0, 1);
    send('pointerup', 0, 0, 2);
    expect(heard.filter(event => /PAN|PINCH/.test(event) && event.startsWith('node'))).toEqual([
      `node ${gesture}-start`,
      `node ${gesture}-end`,
      `node ${gesture}`,
    ]);
  });
});
