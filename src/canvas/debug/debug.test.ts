// @vitest-environment happy-dom
import { afterEach, expect, it, vi } from 'vitest';
import { previewGraphics } from './preview-graphics';
import { createScopedConsole, safeCall } from './scoped-console';

// The spies replace methods of the shared `console` and `URL`; left in place they would silence or
// falsify the tests that follow.
afterEach(() => vi.restoreAllMocks());

it.each([
  ['M0,0L10,10', 'SVG Path'],
  ['<svg onload="x()"/>', 'SVG'],
  ['data:image/png;base64,AA', 'DataURL'],
  ['blob:x', 'BlobURL'],
])('previews %s as an image', async (graphics, title) => {
  for (const name of ['log', 'group', 'groupEnd'] as const) vi.spyOn(console, name).mockImplementation(() => {});
  let page: Blob | undefined;
  // Keeps the blob, because the made-up address that is returned gives no way to read the page.
  vi.spyOn(URL, 'createObjectURL').mockImplementation(blob => {
    page = blob as Blob;
    return 'blob:page';
  });
  expect(previewGraphics(graphics)).toEqual({ title, preview: 'blob:page' });
  const text = await page!.text();
  expect(text).toContain('<img');
  // Markup may appear only percent-encoded inside the image address, where `<svg` reads `%3Csvg`;
  // a literal tag would mean that it had become part of the page.
  expect(text).not.toContain('<svg');
});

it('refuses anything else and lets nothing pass', () => {
  expect(() => previewGraphics(5)).toThrow('Invalid graphics type');
  // Null ends the preview early with an empty result, whereas 5 gets as far as the type check.
  expect(previewGraphics(null)).toEqual({});
});

it('logs with a mark, or not at all', () => {
  const log = vi.spyOn(console, 'log').mockImplementation(() => {});
  createScopedConsole('[ A ]', () => true).log('x');
  createScopedConsole('[ A ]', () => false).log('y');
  // One recorded call proves both halves: 'x' came through with its mark and 'y' didn't.
  expect(log.mock.calls).toEqual([['%c[ A ]', 'font-weight: bold', 'x']]);
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const failing = () => {
    throw new Error('no');
  };
  expect(safeCall(failing)).toBeUndefined();
  expect(warn).toHaveBeenCalledWith('ignore failed function call', expect.any(Error));
  expect(safeCall(null)).toBeUndefined();
});
