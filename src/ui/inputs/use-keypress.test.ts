// @vitest-environment happy-dom
import { expect, it } from 'vitest';
import { useKeypress } from './use-keypress';

/** A field with the cursor at its end. */
function open(text: string, digits: number) {
  const field = document.createElement('input');
  const write = (next: string) => {
    field.value = next;
    field.setSelectionRange(next.length, next.length);
  };
  write(text);
  field.addEventListener('keypress', event => useKeypress(event, 'number', digits));
  // `dispatchEvent` returns false once a listener has called `preventDefault`, which takes a
  // cancelable event. A dispatched key types nothing itself, so `write` has to change the text.
  const isRefused = (key: string) => !field.dispatchEvent(new KeyboardEvent('keypress', { key, cancelable: true }));
  return { field, write, isRefused };
}

it.each([
  ['1.25', '3', 2, true],
  ['1.2', '3', 2, false],
  ['12', '.', 0, true],
  ['1.2', '.', 2, true],
  ['12', 'Enter', 0, false],
])('after "%s" refuses "%s" in a field with %i decimals: %s', (text, key, digits, refused) => {
  expect(open(text, digits).isRefused(key)).toBe(refused);
});

// The refused point is remembered with the text 33 and the cursor's place, so both sevens count as
// its decimals. `write` changes the text, and the next 7 is an ordinary digit.
it('lets a refused point take its decimals with it', () => {
  const { write, isRefused } = open('33', 0);
  expect(['.', '7', '7'].map(isRefused)).toEqual([true, true, true]);
  write('3');
  expect(isRefused('7')).toBe(false);
});

// The first two zeros are refused and gathered; the third completes the group, and .000 goes in
// behind the 4 at once.
it('puts thousands back that came behind a refused point', () => {
  const { field, isRefused } = open('4', 0);
  for (const key of '.000') isRefused(key);
  expect(field.value).toBe('4.000');
});
