/*
 * Sends values through `encode` and straight on through `decode`, then compares what arrives with
 * what was sent. The cases are those where plain JSON would lose something, along with values that
 * must be refused while encoding.
 */
import { expect, it } from 'vitest';
import { decode, encode } from './shell-codec';

const carry = (value: unknown) => decode(encode(value));

it('carries what structured clone carries', () => {
  const value = {
    text: 'Grüße 🧵',
    missing: undefined,
    numbers: [NaN, -Infinity, -0, 1e300],
    big: 12345678901234567890n,
    date: new Date(7),
    map: new Map<unknown, unknown>([[{ id: 1 }, new Set(['a', undefined])]]),
    pixels: new Uint8ClampedArray([1, 2, 3]),
    points: new Float64Array([0.5, 2]),
    buffer: new Uint8Array([9, 8]).buffer,
    $: ['map', 'a field that looks like a tag'],
  };
  expect(carry(value)).toEqual(value);
  expect(carry(undefined)).toBeUndefined();
});

it('takes only the seen part of a larger buffer', () => {
  // The view starts at byte 1 of a four-byte buffer, so sending the whole buffer would show up as
  // 1, 2, 3, 4.
  const part = new Uint8Array([1, 2, 3, 4]).subarray(1, 3);
  expect(carry(part)).toEqual(new Uint8Array([2, 3]));
});

it('keeps an error’s kind, text and fields', () => {
  const error = carry(Object.assign(new RangeError('too far'), { code: 'E_FAR' })) as RangeError;
  expect(error).toBeInstanceOf(RangeError);
  expect(error).toMatchObject({ message: 'too far', code: 'E_FAR' });
});

it('refuses what can’t be sent', () => {
  const loop: unknown[] = [];
  loop.push(loop);
  expect(() => encode(loop)).toThrow(TypeError);
  expect(() => encode({ run: () => {} })).toThrow(TypeError);
});

it('never changes the prototype of what it builds', () => {
  // JSON.parse makes `__proto__` an ordinary own field here; in an object literal it would set the
  // prototype instead.
  const sent: unknown = JSON.parse('{"__proto__":{"admin":true}}');
  expect((carry(sent) as { admin?: boolean }).admin).toBeUndefined();
});
