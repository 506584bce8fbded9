// @vitest-environment happy-dom
// @vitest-environment-options { "url": "http://p1.loomwork.localhost/project/" }
import { expect, it } from 'vitest';
import { isTrustedPicture } from './image-loading';

// The last two name a host path only once resolved: `..` leads out of the page's `/project/`, and
// `%2E.` counts as `..`, so both paths then start with `/~/`.
it.each([
  ['data:image/png;base64,iVBORw0KGgo=', true],
  ['/drawings/leaf.svg', true],
  ['http://elsewhere.example/a.png', false],
  ['file:///home/ann/a.png', false],
  ['/~/file/home/ann/a.png', false],
  ['../~/file/home/ann/a.png', false],
  ['HTTP://p1.loomwork.localhost/assets/%2E./~/picture?path=a.png', false],
])('shows a picture at %s: %s', (address, expected) => {
  expect(isTrustedPicture(address)).toBe(expected);
});
