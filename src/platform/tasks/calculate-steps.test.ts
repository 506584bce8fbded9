/*
 * Checks how an extension's steps are merged with the base steps: order, inherited properties,
 * chained handlers and untouched components.
 */
import { expect, it } from 'vitest';
import { CalculateSteps } from './calculate-steps';

it('lays an extension’s steps over the base steps', () => {
  const calls: string[] = [];
  const component = { render: {} };
  const base = [
    { name: 'A', props: { title: 'a', size: 1, 'on.click': () => calls.push('base') }, component },
    { name: 'B', props: { title: 'b' } },
  ];
  const steps = new CalculateSteps();
  expect(steps.doCalculate(base)).toBe(base);
  // The extension's order wins, so B comes first. A takes `title` from here and `size` from the
  // base, and its two click handlers both run, the base one first.
  const own = [{ name: 'B' }, { name: 'A', props: { title: 'x', 'on.click': () => calls.push('own') } }];
  const [second, first] = steps.doCalculate<any>(base, own);
  expect(second).toEqual({ name: 'B', props: { title: 'b' } });
  expect(first).toMatchObject({ name: 'A', props: { title: 'x', size: 1 } });
  expect(first.component).toBe(component);
  first.props['on.click']();
  expect(calls).toEqual(['base', 'own']);
});
