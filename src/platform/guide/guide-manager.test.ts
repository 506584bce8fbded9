// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { GuideManager } from './guide-manager';
import type { GuideStep } from './guide-step';

/** A guide whose store does what the manager says, as the application's does. */
const start = (guideStep: GuideStep[], extraStep: GuideStep[] = [], checkers: any[] = []) => {
  const heard: unknown[][] = [];
  const manager = new GuideManager({ config: { guideStep, extraStep, checkers } });
  // The manager only emits these events when a click succeeds; without the listeners it would stay
  // at its step.
  manager.on('next', () => manager.next());
  manager.on('jumpStep', (key: string) => manager.jumpStep(key));
  manager.on('nextClickShow', () => manager.nextClickShow());
  for (const name of ['notify', 'end']) manager.on(name, (...args) => heard.push([name, ...args]));
  return { manager, heard };
};
/**
 * Fires the zero-delay timer in which the manager looks for its control, yet stays below the 100
 * ms pause between two look-ups.
 */
const settle = () => vi.advanceTimersByTimeAsync(50);
const click = async (selector: string) => {
  document.querySelector<HTMLElement>(selector)!.click();
  await settle();
};

beforeEach(() => {
  vi.useFakeTimers();
  document.body.innerHTML =
    '<div class="item" item-id="1"></div><div class="item" item-id="2"><b></b><i></i></div><p></p>';
});
afterEach(() => vi.useRealTimers());

it('counts numbered steps and fills in what a step leaves open', () => {
  const { manager } = start([{ stepMark: true }, {}, { stepMark: true, delayHighLight: 10 }], [{ key: 'X' }]);
  // The first step gets 1500 for its mark, the second the default, the third keeps its own 10, and
  // the extra step gets the default again.
  expect(manager.steps.map(step => step.delayHighLight)).toEqual([1500, 300, 10, 300]);
  // Only the second step stands right before a marked one.
  expect(manager.steps.map(step => Boolean(step.lastSmallStep))).toEqual([false, true, false, false]);
  manager.next();
  // At index 1 one mark has been passed, out of two in all.
  expect([manager.currentStep, manager.stepCount, manager.isLast]).toEqual([1, 2, false]);
  manager.next();
  expect([manager.currentStep, manager.isLast]).toEqual([2, true]);
});

it('goes on when the right part of the right control is clicked and the check agrees', async () => {
  // Taken one per check: the first click on the right part is refused, the second leads to the
  // jump.
  const verdicts = [
    { type: 'notice', msg: 'not yet' },
    { type: 'success', jumpStep: 'X' },
  ];
  const checker = vi.fn(() => verdicts.shift()!);
  const step = { element: '.item', elementItemId: '2', clickElement: 'b', trigger: 'click', checker };
  const { manager, heard } = start([{}, step, {}], [{ key: 'X' }]);
  manager.next();
  await settle();
  // The listener sits on the control with id 2 alone, so this click reaches nothing.
  await click('[item-id="1"]');
  // Inside the control but outside `b`: no check runs, and the lock opens again for the next
  // click.
  await click('i');
  expect(checker).not.toHaveBeenCalled();
  await click('b');
  expect([manager.currentIndex, heard]).toEqual([1, [['notify', 'not yet']]]);
  await click('b');
  expect(manager.current?.key).toBe('X');
  // The jump has removed the listener, so the checker isn't asked a third time.
  await click('b');
  expect(checker).toHaveBeenCalledTimes(2);
});

it('waits for the Next button at the end of a numbered step', async () => {
  // The middle step stands before a marked one, so its successful click brings up the button
  // instead of moving on.
  const { manager } = start([{}, { element: 'p', trigger: 'click' }, { stepMark: true }]);
  manager.next();
  await settle();
  await click('p');
  expect(manager.currentIndex).toBe(1);
  expect(manager.current).toMatchObject({ guideHighLight: false, intro: { footer: { next: { visible: true } } } });
  // The button has no `click` of its own, which counts as success.
  await manager.guideClick('next');
  expect(manager.currentIndex).toBe(2);
});

it('ends with the last main step and lets the checkers go', () => {
  const checker = { handler: vi.fn(), removeHandler: vi.fn(), keys: ['a'] };
  const { manager, heard } = start([{}], [{ key: 'X' }], [checker]);
  expect(checker.handler).toHaveBeenCalledWith(manager, ['a']);
  // An unknown key changes nothing.
  manager.jumpStep('nobody');
  // The extra step doesn't count as a main one, so the single main step is already the last.
  manager.next();
  expect(heard).toEqual([['end', 'success', undefined]]);
  expect(checker.removeHandler).toHaveBeenCalledOnce();
});
