/*
 * Lets the page's own helper play eighty random steps from the round's seed, in one page shared by
 * the rounds. No mismatch may be reported, and mostDrawn must pass 1000, so a scene that stayed
 * empty can't succeed.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import type { GestureTools } from './helpers/gestures-in-page';
import { type ModulePage, openModulePage } from './helpers/module-page';
import { inRandomRounds } from './helpers/random';

let opened: ModulePage;
beforeAll(async () => {
  opened = await openModulePage('tests/helpers/gestures-in-page.ts');
});
afterAll(() => opened?.close());

it('shows what the scene holds after many gestures', () =>
  inRandomRounds({ rounds: 3 }, async ({ seed }) => {
    const { wrong, mostDrawn } = await opened.page.evaluate(
      (start, steps) => (window as unknown as GestureTools).playAtRandom(start, steps),
      seed,
      80,
    );
    expect(wrong).toEqual([]);
    expect(mostDrawn).toBeGreaterThan(1000);
  }));
