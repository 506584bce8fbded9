// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from 'vitest';
import { endTipsWithPress } from './end-tips';

// The delay in endTipsWithPress runs on these faked timers, so runAllTimers can end it at once.
vi.useFakeTimers();
// Called once for the file: the listeners sit on window, so they outlast the body that is replaced
// before each test.
endTipsWithPress();
const at = (id: string) => document.getElementById(id)!;
const move = (id: string, x: number) => {
  at(id).dispatchEvent(new MouseEvent('mouseover', { clientX: x, bubbles: true }));
  // Comes after mouseover, which compares its own place with the last one known. In the other
  // order both would be equal, and the pointer would always seem to rest.
  at(id).dispatchEvent(new MouseEvent('mousemove', { clientX: x, bubbles: true }));
  vi.runAllTimers();
};
const press = (id: string, x: number) =>
  at(id).dispatchEvent(new PointerEvent('pointerdown', { clientX: x, pointerType: 'mouse', bubbles: true }));
const hasTips = () => document.documentElement.dataset.tips !== 'none';

beforeEach(() => {
  document.body.innerHTML =
    '<button id="a"><i id="icon"></i></button><button id="b"></button><i id="sign" tabindex="0"></i>';
  move('a', 0);
  move('b', 100);
});

it('ends tips with a press, until the pointer has gone to another control', () => {
  press('b', 100);
  expect(hasTips()).toBe(false);
  move('b', 104);
  expect(hasTips()).toBe(false);
  move('icon', 10);
  expect(hasTips()).toBe(true);
});

it('gives no tip to what comes up under a pointer that rests', () => {
  press('b', 100);
  at('b').remove();
  // Same place as the press, so the first button now stands for the removed one, and moving to its
  // icon releases nothing.
  at('a').dispatchEvent(new MouseEvent('mouseover', { clientX: 100, bubbles: true }));
  vi.runAllTimers();
  move('icon', 101);
  expect(hasTips()).toBe(false);
  move('sign', 30);
  expect(hasTips()).toBe(true);
});

it('keeps the tip of a sign that only explains itself', () => {
  press('sign', 30);
  expect(hasTips()).toBe(true);
});
