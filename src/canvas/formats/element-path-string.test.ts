/*
 * Checks that an outline comes out in the coordinates of a reference node, the x of 5 included,
 * both with its arc kept and flattened into lines between the same ends.
 */
import { expect, it } from 'vitest';
import { PathElement } from '../model/path-element';
import { SceneNode } from '../scene';
import { getElementPathString } from './element-path-string';

it('writes the outline where the reference sees it', () => {
  const viewport = new SceneNode();
  const curve = viewport.addChild(new PathElement(null, { dPath: 'M0 0A5 5 0 0 1 10 0', x: 5 }));
  expect(getElementPathString(curve, viewport, { keepCurve: true })).toBe('M5,0A5,5 0,0,1 15,0');
  expect(getElementPathString(curve, viewport, { fractionPrecision: 2 })).toMatch(/^M5, 0(L[-\d.]+, [-\d.]+)+L15, 0$/);
});
