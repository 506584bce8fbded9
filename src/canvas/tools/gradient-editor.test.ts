/*
 * Checks the gradient line through its public state and through simulated pointer drags. Every
 * test opens a fresh stage with a 200 by 100 rectangle at (50, 20) and an editor over it, so
 * expected positions are in stage coordinates. The stop array handed to the editor is checked too,
 * because the editor writes into it.
 */
import { expect, it } from 'vitest';
import '../model/factory';
import { createDisplayByType } from '../model/kinds';
import { SceneInteraction, SceneNode, type SourcePointerEvent } from '../scene';
import type { SceneElement } from '../contracts';
import { GradientEditor } from './gradient-editor';
import type { CanvasViewport } from './view/canvas-viewport';

function open() {
  const stage = new SceneNode();
  const element = createDisplayByType<SceneElement>('RECT', { width: 200, height: 100, x: 50, y: 20 })!;
  stage.addChild(element);
  const stops = [
    { color: '#ff0000', ratio: 0, alpha: 1 },
    { color: 0x0000ff, ratio: 1, alpha: 1 },
  ];
  // The constructor only stores the viewport, so a plain node is enough here.
  const editor = new GradientEditor([element], stops, false, stage as unknown as CanvasViewport);
  stage.addChild(editor);
  const interaction = new SceneInteraction();
  interaction.root = stage;
  const source = { pointerId: 1, pointerType: 'mouse', button: 0 } as SourcePointerEvent;
  const drag = (from: readonly [number, number], to: readonly [number, number]) => {
    interaction.pointerDown(source, { x: from[0], y: from[1] });
    interaction.pointerMove(source, { x: to[0], y: to[1] });
    interaction.pointerUp(source, { x: to[0], y: to[1] });
  };
  // Rounds to six decimals, since turning leaves small floating-point remainders.
  const round = (pair: readonly number[]) => pair.map(value => Math.round(value * 1e6) / 1e6);
  return { element, editor, stops, drag, round };
}

it('moves colours along the line and no further', () => {
  const { editor, stops, drag, round } = open();
  expect([editor.globalBeginPos, editor.globalEndPos].map(round)).toEqual([
    [50, 70],
    [250, 70],
  ]);
  expect(editor.colorScales.map(({ color }) => color)).toEqual([0xff0000, 0x0000ff]);
  // Only the part along the line counts: (150 - 50) / 200 gives 0.5, whatever y is.
  drag([250, 70], [150, 300]);
  expect(stops[1].ratio).toBeCloseTo(0.5);
  // Left of the line's start the ratio becomes 0. The projection itself has to clamp, as the
  // editor ignores ratios outside 0 to 1 and would have kept 0.5.
  drag([150, 70], [-500, 70]);
  expect(stops[1].ratio).toBe(0);
});

it('turns in eight steps, reverses, and takes more colours', () => {
  const { editor, stops, round } = open();
  for (let i = 0; i < 8; i++) editor.rotateColorScale();
  expect(round(editor.globalBeginPos)).toEqual([50, 70]);
  editor.addColorScale(1, '#00ff00', 0.25, 1);
  // Ratios 0, 0.25 and 1 are mirrored in place, so the middle handle lands at x = 50 + 0.75 * 200
  // = 200.
  editor.reverseColorScale();
  expect(stops.map(({ ratio }) => ratio)).toEqual([1, 0.75, 0]);
  expect(round(editor.colorScales[1].center)).toEqual([200, 70]);
  editor.removeColorScale(1);
  expect([editor.colorScales.length, stops.length]).toEqual([2, 2]);
});

it('has a second radius when it is radial, and follows its element', () => {
  const { editor, element, round } = open();
  editor.updateGradientType('radial');
  expect([editor.globalBeginPos, editor.globalEndPos, editor.radialRyEndpoint!.center].map(round)).toEqual([
    [150, 70],
    [250, 70],
    [150, 120],
  ]);
  const { matrix } = editor.constructGradientData(element);
  // The radii 100 and 50 appear doubled, as the scale of a circle with radius 0.5.
  expect(round(matrix!)).toEqual([200, 0, 0, 100, 0, 0]);
  editor.quit();
  element.x += 10;
  editor.updateEndPoints(0);
  expect(round(editor.globalEndPos)).toEqual([260, 70]);
  editor.updateGradientType('linear');
  expect(editor.radialRyEndpoint).toBeUndefined();
});
