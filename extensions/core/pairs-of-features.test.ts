// @vitest-environment happy-dom
import '@/project/testing/fake-host';
import '@/project/testing/database';
import { beforeAll, expect, it, vi } from 'vitest';
import { Random } from '../../tests/helpers/random';
import { FEATURES } from './testing/features';
import { STARTS } from './testing/someone-at-work';
import { Trial } from './testing/try-features';
import { furnishPage } from './testing/whole-project';

/** What goes wrong today, by the features that it takes. Whoever mends one takes its line away. */
const STILL_WRONG: [features: RegExp, fault: RegExp][] = [
  [/ignore/, /a part, gets another size|a hole, gets another size/],
  // Once the list has another name, the template's own text is only one of those in the list.
  [/a second list.*write another text/, /in the place of/],
  // Each piece draws its photos anew: turned ones of so few pixels get other borders.
  [/repeat around a point.*a second list/, /what burns with 600/],
  // With a series under way, all pieces at once come on a canvas of their own.
  [/a second list.*batch design/, /is made 2\.\d+ times, not 3/],
];
const isKnown = (fault: string, names: string) =>
  !process.env.KNOWN && STILL_WRONG.some(([features, words]) => features.test(names) && words.test(fault));

const names = Object.keys(FEATURES);
/** How many features are tried after the first ones, for each drawing. */
const OTHERS = 12;

/**
 * Features one after the other, with what their panels propose: what is made is what is shown. Each run tries some of all
 * pairs, and others with another `SEED`. `FIRST=all` tries all of them, which takes an hour, `FIRST='mirror, lead lines'`
 * all that come after these two, and `ROUNDS=50` three in a row. `THEN` names the last ones, and `KNOWN=1`
 * tells also of what is listed above.
 */
const { FIRST, THEN, ROUNDS, SEED = '1' } = process.env;
const isAsked = Boolean(FIRST ?? THEN ?? ROUNDS);
beforeAll(furnishPage);

it.each(Object.keys(STARTS))('makes what is shown, after any two features: %s', { timeout: 0 }, async start => {
  vi.useFakeTimers({ toFake: ['Date'] });
  const random = new Random(Number(SEED) * 100 + Object.keys(STARTS).indexOf(start));
  const some = (count: number) => Array.from({ length: count }, () => random.pick(names));
  const first = ROUNDS ? Array.from({ length: Number(ROUNDS) }, () => some(2)) : [FIRST?.split(', ') ?? some(1)];
  const faults: string[] = [];
  for (const before of FIRST === 'all' ? names.map(name => [name]) : first) {
    const trial = new Trial(STARTS[start], isKnown);
    const others = THEN ? THEN.split(', ') : FIRST ? names : some(ROUNDS ? 5 : OTHERS);
    await trial.run(before, [...new Set(others)]);
    faults.push(...trial.faults);
    // Whoever tries many wants to hear at once.
    if (isAsked) process.stdout.write(`${[`${start}, ${before.join(', ')}:`, ...trial.faults].join('\n  ')}\n`);
  }
  vi.useRealTimers();
  expect(faults).toEqual([]);
});
