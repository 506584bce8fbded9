// @vitest-environment happy-dom
import { afterEach, beforeAll, describe, expect, it, vi } from 'vitest';
import { SceneNode } from '../../scene';
import { registerElementKind } from '../kinds';
import { PathElement } from '../path-element';
import { getSvgPoints } from '../shapes/svg-lengths';
import type { TextElement } from '../text/text-element';
import { TextGlyphs } from '../text/text-glyphs';
import { mmToPT } from '../text/text-units';
import { parseSVGTextElement } from './svg-text';
import { parseTextLength } from './text-record';
import {
  applySvgLayerColor,
  ColorUtil,
  findAncestor,
  isDescendantOf,
  parseLengthOrPercent,
  preloadSvgFonts,
  replaceChildWith,
  resolveRectCornerRadii,
  stripCssUrl,
} from '.';

registerElementKind('PATH', record => new PathElement(null, record));

const { converToLayerColor, convertFillColor } = ColorUtil;
afterEach(() => {
  Object.assign(ColorUtil, { converToLayerColor, convertFillColor });
  document.body.replaceChildren();
});

describe('attributes of a drawing', () => {
  it.each([
    [
      { width: '10px', height: '4px', rx: 'auto', ry: '3px' },
      { rx: 3, ry: 2 },
    ],
    [
      { rx: '5px', ry: '0px' },
      { rx: 0, ry: 0 },
    ],
    [
      { rx: '-5px', ry: '2px' },
      { rx: 2, ry: 2 },
    ],
    [{}, { rx: 0, ry: 0 }],
  ])('resolves the corner radii of %j', (style, expected) => {
    expect(resolveRectCornerRadii(style)).toEqual(expected);
  });

  it('reads lengths and references', () => {
    expect([parseLengthOrPercent('50%'), parseLengthOrPercent('12')]).toEqual([0.5, 12]);
    expect([
      stripCssUrl('url("#a") red'),
      stripCssUrl("url('#b')"),
      stripCssUrl('url(#c)'),
      stripCssUrl('red'),
    ]).toEqual(['#a', '#b', '#c', '']);
    expect(parseTextLength('16px')).toBe(mmToPT(16));
    expect(parseTextLength('1cm')).toBeCloseTo(mmToPT(37.795));
    expect([parseTextLength('12'), parseTextLength('normal')]).toEqual([12, undefined]);
    document.body.innerHTML = '<svg><polygon points="0,0 30 0-5.5.5,1e1,2 7" /></svg>';
    expect(getSvgPoints(document.querySelector('polygon')!)).toEqual([0, 0, 30, 0, -5.5, 0.5, 10, 2]);
  });
});

describe('layer colours', () => {
  const element = () => ({ isValid: true, isFill: true, originColor: '', layerColor: '', layerTag: '' });

  it('takes the stroke, else the fill', () => {
    ColorUtil.converToLayerColor = hex => (hex === '#ff0000' ? '#fe0002' : hex);
    ColorUtil.convertFillColor = fill => fill;
    const shape = element();
    applySvgLayerColor(shape, { stroke: 'none', fill: 'rgb(255, 0, 0)' });
    expect(shape).toEqual({
      isValid: true,
      isFill: true,
      originColor: '#ff0000',
      layerColor: '#fe0002',
      layerTag: '#fe0002',
    });
  });

  it('marks what has neither', () => {
    const shape = element();
    applySvgLayerColor(shape, { stroke: 'none', fill: 'none' });
    expect(shape).toMatchObject({ isValid: false, isFill: false });
  });
});

describe('trees', () => {
  it('finds ancestors and puts nodes in the place of another', () => {
    const [root, first, last, child, added] = Array.from({ length: 5 }, () => new SceneNode());
    root.addChild(first, last);
    first.addChild(child);
    expect([isDescendantOf(root, child), isDescendantOf(root, root), isDescendantOf(last, child)]).toEqual([
      true,
      false,
      false,
    ]);
    expect(findAncestor(child, node => node.children.length === 2)).toBe(root);
    replaceChildWith(first, [first, added]);
    expect(root.children).toEqual([first, added, last]);
  });
});

describe('texts of a drawing', () => {
  beforeAll(() => {
    TextGlyphs.fuzzyMatchFontByCssStyle = style =>
      String((style as CSSStyleDeclaration).fontFamily).includes('Lato')
        ? { fontFamily: 'Lato', fontSubfamily: 'Bold', fontSource: 'build-in' }
        : null;
  });

  const draw = (markup: string) => {
    document.body.innerHTML = `<svg xmlns="http://www.w3.org/2000/svg">${markup}</svg>`;
    // The test page knows no SVG properties: they stand in for what a browser computes.
    for (const element of document.querySelectorAll<SVGElement>('text, tspan')) {
      element.style.fontSize ||= '72px';
      const lists = Object.fromEntries(
        ['x', 'y', 'dx', 'dy'].map(name => {
          const items = (element.getAttribute(name) ?? '').split(/[ ,]+/).filter(Boolean);
          return [
            name,
            { value: { baseVal: { numberOfItems: items.length, getItem: (i: number) => ({ value: +items[i] }) } } },
          ];
        }),
      );
      Object.defineProperties(element, lists);
    }
    vi.spyOn(console, 'warn').mockImplementation(() => {});
    const parent = new SceneNode();
    const lossFonts = new Set<string>();
    parseSVGTextElement(document.querySelector('text') as never, parent, { lossFonts });
    return { texts: parent.children as unknown as TextElement[], lossFonts };
  };

  it('makes one text of a run, without the blanks around it', () => {
    const { texts, lossFonts } = draw(
      '<text x="100" y="50" style="text-anchor: middle; font-family: Foo">  HE   LO </text>',
    );
    expect(texts.map(({ text }) => text)).toEqual(['HE LO']);
    const { advWidth, fontScale } = TextGlyphs.measureTextDisplay(texts[0]);
    expect(fontScale).toBeCloseTo(mmToPT(72) / 72);
    expect(texts[0].x).toBeCloseTo(100 - (advWidth * fontScale) / 2);
    expect(texts[0].y).toBe(50);
    expect([...lossFonts]).toEqual(['Foo']);
    expect(texts[0].style.fontFamily).toBe('Lato');
  });

  it('goes on where the last run ended, or where a list of places says', () => {
    const style = 'style="text-anchor: start; font-family: Lato"';
    const { texts } = draw(
      `<text x="5" y="7" ${style}>HE<tspan ${style}>LL</tspan><tspan ${style} x="90 91" dy="3">O</tspan></text>`,
    );
    expect(texts.map(({ text }) => text)).toEqual(['HE', 'LL', 'O']);
    const { advWidth, fontScale } = TextGlyphs.measureTextDisplay(texts[0]);
    expect(texts[1].x).toBeCloseTo(5 + advWidth * fontScale);
    expect([texts[2].x, texts[2].y]).toEqual([90, 10]);
    expect(texts[0].style.fontSubfamily).toBe('Bold');
  });

  it('writes capitals where the drawing shows them', async () => {
    const preload = vi.spyOn(TextGlyphs, 'preloadFontAndGlyphs').mockResolvedValue();
    const { texts } = draw('<text style="font-family: Lato; text-transform: uppercase">he<tspan>llo</tspan></text>');
    expect(texts.map(({ text }) => text).join('')).toBe('HELLO');
    await preloadSvgFonts(document.body);
    expect(preload.mock.calls.flatMap(([loaded]) => loaded)).toEqual(['HE', 'LLO']);
    preload.mockRestore();
  });

  it('centres runs that follow each other as one', () => {
    const style = 'style="text-anchor: middle; font-family: Lato"';
    const { texts } = draw(`<text x="100" y="50" ${style}>HE<tspan ${style}>LLO</tspan></text>`);
    const [first, second] = texts.map(text => {
      const { advWidth, fontScale } = TextGlyphs.measureTextDisplay(text);
      return { left: text.x, right: text.x + advWidth * fontScale };
    });
    expect(second.left).toBeCloseTo(first.right);
    expect((first.left + second.right) / 2).toBeCloseTo(100);
  });

  it('loads the fonts first, the usual one in place of what is missing', async () => {
    const preload = vi.spyOn(TextGlyphs, 'preloadFontAndGlyphs').mockResolvedValue();
    document.body.innerHTML =
      '<svg><text style="font-family: Lato">A<tspan style="font-family: Foo"> B </tspan></text><text> </text></svg>';
    expect([...(await preloadSvgFonts(document.body)).lossFonts]).toEqual(['Foo']);
    expect(preload.mock.calls).toEqual([
      [['A'], expect.objectContaining({ fontSubfamily: 'Bold' })],
      [[' B '], expect.objectContaining({ fontFamily: 'Lato', fontSubfamily: 'Regular' })],
    ]);
  });
});
