// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import { readContent } from './read-content';

vi.mock('@/canvas/formats/svg-import/load-svg', () => ({
  measureSvg: async (source: SVGSVGElement) => ({ source, contentWidth: 20, contentHeight: 10 }),
}));

it('keeps the letters of a drawing that an older program has written', async () => {
  const text =
    '<?xml version="1.0" encoding="iso-8859-1"?><svg xmlns="http://www.w3.org/2000/svg"><text>Grüße</text></svg>';
  const { content } = await readContent(new Blob([Buffer.from(text, 'latin1')]), 'svg');
  expect(await (content as Blob).text()).toContain('Grüße');
});
