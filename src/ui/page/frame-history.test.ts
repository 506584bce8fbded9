/*
 * Plays the shared history by hand: a new length stands for a followed link, and each update for a
 * page that has arrived.
 */
import { expect, it } from 'vitest';
import { useFrameHistory } from './frame-history';

it('offers the way back and forward as a browser does', () => {
  const shared = { length: 3, back: () => {}, forward: () => {} };
  const frame = useFrameHistory(shared);
  const ways = () => [frame.canGoBack.value, frame.canGoForward.value];
  const follow = (link: { length: number }) => {
    Object.assign(shared, link);
    frame.update();
  };
  expect(ways()).toEqual([false, false]);
  follow({ length: 4 });
  follow({ length: 5 });
  expect(ways()).toEqual([true, false]);
  // The length stays 5, so only the remembered step tells this from a link and moves the place
  // from 2 to 1.
  frame.back();
  frame.update();
  expect(ways()).toEqual([true, true]);
  // In place of the page ahead.
  follow({ length: 5 });
  expect(ways()).toEqual([true, false]);
  frame.reset();
  expect(ways()).toEqual([false, false]);
});
