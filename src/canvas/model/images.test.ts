/*
 * Blanks around the address are ignored, while the prefix must be in lower case.
 */
import { expect, it } from 'vitest';
import { isImageDataURL } from './images';

it('knows addresses that hold an image', () => {
  expect([' data:image/png;base64,', 'DATA:IMAGE/png', 'data:text/html,'].map(isImageDataURL)).toEqual([
    true,
    false,
    false,
  ]);
});
