/*
 * Runs random work on pictures in one shared page for three kinds of view; each round passes its
 * seed into the page, and any returned value, being a reported difference, fails the test.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import { type ModulePage, openModulePage } from './helpers/module-page';
import { inRandomRounds, limitOf } from './helpers/random';

let opened: ModulePage;
beforeAll(async () => {
  opened = await openModulePage('tests/helpers/random-pictures-in-page.ts');
});
afterAll(() => opened?.close());

it.each(['laser', 'print', 'ink'])(
  'shows, makes, stores and takes back the same pictures: %s',
  async kind => {
    await inRandomRounds({ rounds: 1 }, async ({ seed }) => {
      expect(await opened.page.evaluate(`workOnPictures(${seed}, '${kind}')`)).toBeUndefined();
    });
  },
  limitOf(),
);
