// @vitest-environment happy-dom
import { expect, it } from 'vitest';
import { isEndless } from './drawing-work';

const toAddress = (content: string) =>
  `data:image/svg+xml;base64,${btoa(`<svg xmlns="http://www.w3.org/2000/svg">${content}</svg>`)}`;

it('takes no colour for the name of a part', async () => {
  // Were the colour read as a reference, each of the 1500 paths would draw the group again: some
  // 2.25 million parts, past `MOST_WORK`.
  const lines = '<path d="M0 0h9"/>'.repeat(1500);
  expect(await isEndless(toAddress(`<g id="ff0000" stroke="#ff0000">${lines}</g>`))).toBe(false);
});
