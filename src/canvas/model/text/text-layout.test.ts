import { describe, expect, it } from 'vitest';
import { SceneNode } from '../../scene/scene-node';
import { BUILT_IN_GLYPHS } from './built-in-glyphs';
import { splitCharacters, splitTextToLines } from './characters';
import type { GlyphSet } from './glyph-set';
import { calcCurveRadiusByHandle, calcTextCurvePath } from './text-arc';
import { measureTextWith } from './text-metrics';
import { mmToPT, ptToMM } from './text-units';
import { updateGlyphPositions, updateTextCurveEffect } from './text-placement';
import {
  adaptQText,
  converStyleToSubFamily,
  convertTextJSONToPathJSONs,
  isTextNeededAdapt,
  splitFontFamily,
} from './text-records';
import { completeTextStyle } from './text-style';

/** Every letter is 10 mm wide with ink from 1 to 9; "?" has no glyph. */
const square = { dPath: 'M1 0L9 0L9 -18L1 -18Z', advanceWidth: 10, advanceHeight: 25.4, leftBearing: 1, topBearing: 2 };
/**
 * The line height of 30.48 comes from the borrowed font info, so the vertical expectations below
 * depend on the built-in font.
 */
const glyphs: GlyphSet = {
  fontInfo: BUILT_IN_GLYPHS.fontInfo,
  glyphData: Object.fromEntries(
    ['A', 'B', 'é', '👩‍🚀'].map(character => [character, { ...square, bbox: { minX: 1, minY: 0, maxX: 9, maxY: 18 } }]),
  ),
};

describe('characters', () => {
  it('keeps what readers see as one character whole', () => {
    expect(splitCharacters('Ae\u0301👩‍🚀🇩🇪👍🏽')).toEqual(['A', 'e\u0301', '👩‍🚀', '🇩🇪', '👍🏽']);
    // NFD breaks each of these into a base and what follows it, so one expected piece is several
    // code points long and has to come back unnormalized.
    const apart = ['ガ', '한', 'ệ'].map(character => character.normalize('NFD'));
    expect(splitCharacters([...apart, '葛\u{e0100}'].join(''))).toEqual([...apart, '葛\u{e0100}']);
    for (const whole of [
      ['ที่', 'นี่', ' ', 'น้ำ', 'ใ', 'จ'],
      ['शु', 'भ', ' ', 'दी', 'पा', 'व', 'ली', ' ', 'क्षि', 'र्थ'],
      // With joiners: Marathi, Malayalam, Bengali, Sinhala and Persian.
      ['दु', 'स', 'र्\u200dया', ' ', 'ന്\u200d', ' ', 'ന്\u200dറെ', ' ', 'র\u200d্যা', 'ব'],
      ['ශ්\u200dරී', ' ', 'ලං', 'කා', ' ', 'ද්', 'ද', ' ', 'ه\u200d', '.', 'ش'],
      ['ஸ்ரீ', ' ', 'ல', 'க்ஷ்', 'மி', ' ', 'த்', 'து'],
    ])
      expect(splitCharacters(whole.join(''))).toEqual(whole);
  });

  it('splits lines at every kind of break', () => {
    // A carriage return with its line feed is one break, and the final break still opens a fourth,
    // empty line.
    expect(splitTextToLines('a\r\nb\rc\n')).toEqual(['a', 'b', 'c', '']);
  });
});

describe('measuring', () => {
  it('measures the default text', () => {
    // The size changes only fontScale, 36 / 72 = 0.5; the widths stay in the 72 point frame.
    const metrics = measureTextWith('HELLO', { fontSize: 36 }, BUILT_IN_GLYPHS);
    expect(metrics.advWidth).toBeCloseTo(80.4799);
    expect(metrics).toMatchObject({ fontScale: 0.5, advHeight: 25.4 });
    expect(metrics.x).toBeCloseTo(2.3241);
  });

  it('aligns lines and counts characters across them', () => {
    const { lineMetrics } = measureTextWith('A\r\nBBB\né', { align: 'right', leading: 1 }, glyphs);
    // The widths are 10, 30 and 10, so the short lines move right by 20.
    expect(lineMetrics.map(line => line.lineOffsetX)).toEqual([20, 0, 20]);
    // A line starts after the previous start plus that line's length plus one for the break: 0 + 1
    // + 1 = 2, then 2 + 3 + 1 = 6.
    expect(lineMetrics.map(line => line.charStartIndex)).toEqual([0, 2, 6]);
    expect(lineMetrics[1].lineOffsetY).toBeCloseTo(30.48 + 2.54);
    // The three letters take 2 to 4; key 5 is the cursor's place behind the last one.
    expect([...lineMetrics[1].charMetrics.keys()]).toEqual([2, 3, 4, 5]);
  });

  it('gives an empty text a place for the cursor', () => {
    const { lineMetrics, advWidth } = measureTextWith('', {}, glyphs);
    expect([...lineMetrics[0].charMetrics.values()].map(({ char }) => char)).toEqual(['']);
    expect(advWidth).toBe(0);
  });

  it('spaces letters, the last one only when asked', () => {
    // The missing glyph adds neither width nor space: 10 + 2.54 + 10 = 22.54, and another 2.54
    // behind the last letter gives 25.08.
    const width = (cut: boolean) => measureTextWith('A?B', { letterSpacing: 1 }, glyphs, null, cut).maxAdvWidth;
    expect(width(false)).toBeCloseTo(25.08);
    expect(width(true)).toBeCloseTo(22.54);
  });
});

/** Glyph nodes as a text element has them, with the ink of the squares. */
function textOf(characters: number) {
  const text = new SceneNode();
  for (let i = 0; i < characters; i++) {
    const node = new SceneNode();
    // The baseline is y = 0 and y grows downwards, so the ink reaches up to -18. The curve takes
    // its anchor from these bounds.
    node.addContentBounds = (bounds, matrix) => bounds.addFrame(1, -18, 9, 0, matrix);
    text.addChild(node);
  }
  return text;
}

describe('placing', () => {
  it('skips characters without a glyph', () => {
    const text = textOf(2);
    // Two nodes serve three characters, so B has to get the second node although it is the third
    // character.
    updateGlyphPositions(text.children, ['A?', 'B'], glyphs, completeTextStyle({ align: 'left' }));
    expect(text.children.map(({ x, y }) => [x, y])).toEqual([
      [0, 0],
      [0, 30.48],
    ]);
  });

  it.each(['A?', 'لا'])('begins the right-aligned line %s where its layout for the cursor does', line => {
    // The two Arabic letters share one glyph here, so that line uses a single node, just as "A?"
    // does.
    const letters = { ...glyphs, glyphData: { ...glyphs.glyphData, لا: glyphs.glyphData.A } };
    const style = completeTextStyle({ align: 'right', letterSpacing: 1 });
    const text = textOf(4);
    updateGlyphPositions(text.children, ['ABA', line], letters, style);
    // Node 3 is the first of the second line: the line above is 3 * 10 + 2 * 2.54 = 35.08 wide,
    // this one 10, which leaves 25.08.
    expect(text.children[3].x).toBeCloseTo(25.08);
    expect(measureTextWith(`ABA\n${line}`, style, letters, null, true).lineMetrics[1].lineOffsetX).toBeCloseTo(25.08);
  });

  it.each([
    [1, 'arched'],
    [-1, 'sagging'],
  ])('bends a text (%i: %s) about one centre, upright in its middle', direction => {
    const style = completeTextStyle({ align: 'center', curveX: 30, curveY: 20 * direction });
    const lines = ['ABA', 'BAB'];
    const text = textOf(6);
    updateGlyphPositions(text.children, lines, glyphs, style);
    const info = updateTextCurveEffect(text, style, lines, glyphs);
    // The handle gives (30 * 30 + 20 * 20) / (2 * 20) = 32.5, and the direction gives the sign.
    expect(info.curveRadius).toBeCloseTo(32.5 * direction);
    const [one, other] = info.linePaths!;
    // Both lines share one centre, below the anchor for arched text and above it for sagging text.
    expect(one!.c.y).toBeCloseTo(other!.c.y);
    expect(Math.sign(one!.c.y - info.curveAnchor.y)).toBe(direction);
    const [left, middle, right] = text.children;
    expect(middle.rotation).toBeCloseTo(0);
    expect(Math.sign(right.rotation)).toBe(direction);
    expect(left.rotation).toBeCloseTo(-right.rotation);
    // The layout for the cursor agrees with the nodes.
    const { lineMetrics } = measureTextWith('ABA\nBAB', style, glyphs, info);
    // Index 2 is the third letter of the first line, the one that the right node shows.
    const placed = lineMetrics[0].charMetrics.get(2)!.bbox.matrix!;
    expect(placed.tx).toBeCloseTo(right.x);
    expect(placed.ty).toBeCloseTo(right.y);
  });

  it('takes the radius from the handle', () => {
    // (9 + 16) / (2 * 4) = 3.125; a handle without height means a straight line, a circle of
    // infinite radius.
    expect(calcCurveRadiusByHandle({ x: 3, y: 4 })).toBe(3.125);
    expect(calcCurveRadiusByHandle({ x: 56, y: 0 })).toBe(Infinity);
    // A negative radius puts the centre above the given point.
    expect(calcTextCurvePath(-3.125, 0, 0, 0)!.c.y).toBe(-3.125);
  });
});

describe('stored texts', () => {
  it('converts units and names', () => {
    expect([ptToMM(72), mmToPT(25.4)]).toEqual([25.4, 72]);
    expect([converStyleToSubFamily(700, 'italic'), converStyleToSubFamily(400, 'normal')]).toEqual([
      'Bold Italic',
      'Regular',
    ]);
    expect(converStyleToSubFamily(200)).toBe('Thin');
  });

  it.each([
    ['Lato', 'Lato', ''],
    ['Space Grotesk SemiBold', 'Space Grotesk', 'SemiBold'],
    ['Lato-BoldItalic', 'Lato', 'Bold Italic'],
    ['Alex Brush Single Line', 'Alex Brush', 'Single Line'],
    ['Light', 'Light', ''],
  ])('splits %s', (combined, fontFamily, fontSubfamily) => {
    expect(splitFontFamily(combined)).toEqual({ fontFamily, fontSubfamily });
  });

  it('adapts texts of the first releases', () => {
    const old = {
      type: 'TEXT',
      text: 'a\nb',
      x: 0,
      y: 0,
      angle: 0,
      height: 10,
      style: { lineSize: 1, fontFamily: 'Lato' },
    };
    expect(isTextNeededAdapt(old)).toBe(true);
    // The box loses 2 of its 10 mm in height, and the remaining 8 mm over two lines give a font
    // size of 4 mm.
    const adapted = adaptQText(old);
    expect(adapted).toMatchObject({ x: 0, y: 2, height: 8, style: { fontSize: mmToPT(4), fontSubfamily: 'Regular' } });
    // The scale is what the element takes its size from.
    expect(adapted).toMatchObject({ scale: { x: mmToPT(4) / 72, y: mmToPT(4) / 72 } });
    // Adapting has to end the need for it, or a second pass would shrink the text again.
    expect(isTextNeededAdapt(adapted)).toBe(false);
    expect(old.style.lineSize).toBe(1);
  });

  it('turns a text into paths that share a group and leaves the text as it was', () => {
    const text = { id: 't', text: 'AB', fontData: {}, charJSONs: [{ dPath: 'a' }, { dPath: 'b' }], zOrder: 3 };
    const paths = convertTextJSONToPathJSONs(text);
    expect(paths.map(({ dPath, sourceId, zOrder }) => [dPath, sourceId, zOrder])).toEqual([
      ['a', 't', 3],
      ['b', 't', 3],
    ]);
    expect(paths[0].groupTag).toMatch(/^g-/);
    // The shared tag is what still holds the letters together once they are separate paths.
    expect(paths[1].groupTag).toBe(paths[0].groupTag);
    expect(text.charJSONs[0]).toEqual({ dPath: 'a' });
  });
});
