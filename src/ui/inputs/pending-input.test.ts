/*
 * Checks that one call carries a value through two chained debounced controls, while a cancelled
 * one stays silent.
 */
import { expect, it } from 'vitest';
import { applyPendingInput, debounceInput } from './pending-input';

it('takes over at once what one control hands to another, and only once', async () => {
  const heard: string[] = [];
  const handler = debounceInput(() => heard.push('handler'), 5);
  const slider = debounceInput(() => handler(), 5);
  const given = debounceInput(() => heard.push('given up'), 5);
  slider();
  given();
  given.cancel();
  applyPendingInput();
  expect(heard).toEqual(['handler']);
  // Outlasts the 5 ms timers, so a second report would show up.
  await new Promise(done => setTimeout(done, 30));
  applyPendingInput();
  expect(heard).toEqual(['handler']);
});
