// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import { registerElementKind } from '../kinds';
import { PathElement } from '../path-element';
import { formsOfLine } from '../text/letter-forms';
import { TextElement } from '../text/text-element';
import { TextGlyphs } from '../text/text-glyphs';
import { TextPlaces } from './text-places';

const WIDTH = 10;
registerElementKind('PATH', record => new PathElement(null, record));

it('draws each letter of an Arabic text that stands freely, in the form that joins it', () => {
  const word = 'مبارك لا';
  const glyph = { advanceWidth: WIDTH, advanceHeight: 25, leftBearing: 0, topBearing: 0 };
  const bbox = { minX: 0, minY: 0, maxX: WIDTH, maxY: WIDTH };
  const fontInfo = {
    unitsPerEm: 1000,
    lineHeight: 30,
    ascent: 25,
    descent: -5,
    capHeight: 18,
    xHeight: 13,
    lineGap: 0,
  };
  const forms = formsOfLine(word).forms.filter(Boolean);
  const dPath = `M0 0L${WIDTH} 0L${WIDTH} -9Z`;
  vi.spyOn(TextGlyphs, 'measureText').mockReturnValue({
    fontInfo,
    glyphData: Object.fromEntries(forms.map(form => [form, { ...glyph, bbox, dPath: form === ' ' ? '' : dPath }])),
  });
  const text = document.createElementNS('http://www.w3.org/2000/svg', 'text') as SVGTextElement;
  text.textContent = word;
  const pointAt = (x: number) => ({ x, y: 20 * Math.sin(x) }) as DOMPoint;
  Object.assign(text, {
    getNumberOfChars: () => word.length,
    getStartPositionOfChar: (index: number) => pointAt(200 - index * WIDTH),
    getEndPositionOfChar: (index: number) => pointAt(190 - index * WIDTH),
    getRotationOfChar: () => 0,
  });
  const style = getComputedStyle(text);
  const run = new TextElement({ text: word });
  const path = TextPlaces.of(text, style, word.length)!.place(run, 0, style);
  expect(path!.dPath.match(/M/g)).toHaveLength(6);
});
