/*
 * Runs commands through a `PathCommandWalker` whose consumer notes the calls it gets as text, then
 * compares that text and the number of finished contours. The table reads path text with
 * `readPathText`; the last test hands over relative commands directly.
 */
import { expect, it } from 'vitest';
import { readPathText } from './path-text';
import { PathCommandWalker } from './path-walker';

function walk(commands: { type: string; values: number[] }[]) {
  const calls: string[] = [];
  // The walker passes itself as the last argument, so `slice` drops it; a close is noted as a bare
  // `Z`.
  const note =
    (name: string) =>
    (...args: unknown[]) =>
      void calls.push(`${name}${args.slice(0, -1).join(',')}`);
  const path = {
    moveTo: note('M'),
    lineTo: note('L'),
    quadraticCurveTo: note('Q'),
    bezierCurveTo: note('C'),
    closePath: note('Z'),
  };
  const walker = new PathCommandWalker({ path });
  for (const command of commands) walker.nextCommand(command);
  // Without this an open last contour would not be counted.
  walker.doneCommand();
  return [calls.join(' '), walker.contourIndex];
}

// In order: drawing on after a close, a line without length, a close right after a move, and
// smooth commands that follow a curve of the other kind and so get no mirrored control point.
it.each([
  ['M5,5 L10,5 L10,10 Z L20,20', 'M5,5 L10,5 L10,10 Z M5,5 L20,20', 2],
  ['M0,0 L0,0', 'M0,0', 0],
  ['M0,0 Z', 'M0,0 Z', 1],
  ['M0,0 C0,5 5,5 5,0 T10,0', 'M0,0 C0,5,5,5,5,0 Q5,0,10,0', 1],
  ['M0,0 Q5,5 10,0 S15,5 20,0', 'M0,0 Q5,5,10,0 C10,0,15,5,20,0', 1],
])('walks %s', (d, calls, contours) => {
  expect(walk(readPathText(d))).toEqual([calls, contours]);
});

it('starts at the origin without a move and resolves relative commands', () => {
  const commands = [
    { type: 'l', values: [10, 0] },
    { type: 'q', values: [5, 5, 10, 0] },
    { type: 't', values: [10, 0] },
    { type: 'v', values: [3] },
  ];
  expect(walk(commands)).toEqual(['M0,0 L10,0 Q15,5,20,0 Q25,-5,30,0 L30,3', 1]);
});
