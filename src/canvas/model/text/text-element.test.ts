/*
 * Drives `TextElement` through records, transforms and welding, with the font service and the
 * union worker replaced by stubs so that sizes can be worked out by hand: a letter is 10 wide and
 * 18 high in the 72-point frame. The setup has to run before the first text is built, because the
 * constructor already measures letters and creates path nodes. Welding ends asynchronously, so its
 * tests poll `canWeld`, while layout and glyph nodes can be checked straight after `parseJSON`.
 */
import { afterEach, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';
import { loadPathKitForTests } from '../../../../tests/helpers/load-path-kit';
import { SceneNode } from '../../scene';
import { DIContainer, SKIA_BOOL_WORKER } from '../services';
import { registerElementKind } from '../kinds';
import { PathElement } from '../path-element';
import { BUILT_IN_GLYPHS } from './built-in-glyphs';
import { TextElement } from './text-element';
import { TextGlyphs } from './text-glyphs';

// Glyph nodes are made through the kind registry, so PATH has to be known there before a text
// draws its first letter.
registerElementKind('PATH', record => new PathElement(null, record));

/** Every letter is a square of its own width; "?" is missing. */
const glyph = (width: number) => ({
  dPath: `M0 0L${width} 0L${width} -18L0 -18Z`,
  advanceWidth: width,
  advanceHeight: 25.4,
  leftBearing: 0,
  topBearing: 0,
  bbox: { minX: 0, minY: 0, maxX: width, maxY: 18 },
});

/**
 * Answers with one fixed outline whatever it is given; the argument is the number of paths, which
 * lets a test check how many letters went into a weld.
 */
const union = vi.fn((_paths: number) => ({ dPath: 'M0 0L30 0L30 -18L0 -18Z', fillRule: 'nonzero' }));

beforeAll(loadPathKitForTests);
beforeAll(() => {
  // Keys follow the shown case, since the element looks letters up in the capitalised text. A
  // space keeps its advance width of 10 but has an empty outline, and the family 'Unknown' gets
  // font info without content, which the element takes for no font at all.
  TextGlyphs.measureText = ({ text, isUppercase, fontFamily }) => ({
    fontInfo: fontFamily === 'Unknown' ? ({} as never) : BUILT_IN_GLYPHS.fontInfo,
    glyphData: Object.fromEntries(
      [...(isUppercase ? text.toUpperCase() : text)]
        .filter(letter => !'?\n'.includes(letter))
        .map(letter => [letter, { ...glyph(10), ...(letter === ' ' && { dPath: '' }) }]),
    ),
  });
  TextGlyphs.isSingleLineFont = () => false;
  DIContainer.getInstance().register(
    SKIA_BOOL_WORKER,
    class {
      /**
       * `runTask` is async, so an error thrown by `union` arrives as a rejected promise and not as
       * an exception in the caller.
       */
      bool({ pathInfos }: { pathInfos: unknown[] }) {
        return { runTask: async () => union(pathInfos.length), cancelTask: () => {} };
      }
    },
  );
});

// `void` matters: Vitest takes a function returned from `beforeEach` for a cleanup hook, and the
// spy is itself a function.
beforeEach(() => void vi.spyOn(console, 'warn').mockImplementation(() => {}));
afterEach(() => vi.restoreAllMocks());

const scaleOf = ({ scale }: TextElement) => [scale.x, scale.y];

describe('TextElement', () => {
  it('draws one path for each character that has a glyph', () => {
    const text = new TextElement({ text: 'Ab?\nc', style: { align: 'left', isUppercase: true, fontSize: 36 } });
    // Places are in the frame, before scaling. A size of 36 out of 72 gives the scale 0.5, so two
    // letters of 10 make a width of 20 * 0.5 = 10. The "?" gets no node but stays in `lines`.
    expect(text.children.map(({ x, y }) => [x, y])).toEqual([
      [0, 0],
      [10, 0],
      [0, 30.48],
    ]);
    expect(text.lines).toEqual(['AB?', 'C']);
    expect(scaleOf(text)).toEqual([0.5, 0.5]);
    expect(text.width).toBe(10);
  });

  it('keeps a stretched text stretched when its font size changes', () => {
    const text = new TextElement();
    text.scale.set(2, 1);
    // The ratio of 2 to 1 has to survive: 36 / 72 makes the vertical scale 0.5, and the horizontal
    // one follows as 2 / 1 * 0.5 = 1.
    text.parseJSON({ style: { fontSize: 36 } });
    expect(scaleOf(text)).toEqual([1, 0.5]);
  });

  it('takes the font size from the size that a record gives, and leaves the record alone', () => {
    const record = { scale: { x: 1, y: 0.5 }, style: { fontSize: 10 } };
    // 72 * 0.5 = 36 replaces the 10 of the style; the corrected size goes into a copy of the
    // record.
    expect(new TextElement(record).style.fontSize).toBe(36);
    expect(record.style.fontSize).toBe(10);
  });

  it('reuses the glyphs that stay', () => {
    const text = new TextElement({ text: 'HELLO' });
    const [h, e, l1, l2, o] = text.children;
    text.parseJSON({ style: { letterSpacing: 1 } });
    expect(text.children).toEqual([h, e, l1, l2, o]);
    text.parseJSON({ text: 'HELL' });
    // A set, because it does not matter which of the two L nodes comes first.
    expect(new Set(text.children)).toEqual(new Set([h, e, l1, l2]));
    expect([l1.destroyed, o.destroyed]).toEqual([false, true]);
    // The stub returns the same outlines for 'Other', so a change of family alone must rule out
    // reuse.
    text.parseJSON({ style: { fontFamily: 'Other' } });
    expect(h.destroyed).toBe(true);
    expect(text.children).toHaveLength(4);
  });

  it('stays as it is when the font is not there', () => {
    const text = new TextElement({ text: 'AB' });
    const nodes = [...text.children];
    text.parseJSON({ text: 'ABC', style: { fontFamily: 'Unknown' } });
    expect(text.children).toEqual(nodes);
    expect(console.warn).toHaveBeenCalledWith('No font has anything of this text:', 'ABC', 'Unknown', 'Regular');
  });

  it.each([
    ['left', 0],
    ['center', 0.5],
    ['right', 1],
  ])('keeps a text aligned %s in its place when it grows', (align, part) => {
    // With the text centred, its middle moves from local x = 5 to 15 when it grows from 10 to 30.
    // Turned by 90 degrees and doubled, the shift of -10 becomes -20 along the global y, so the
    // origin goes from 50 to 30 and the middle stays at 60.
    const text = new TextElement({ text: 'A', x: 100, y: 50, angle: 90, scale: { x: 2, y: 2 }, style: { align } });
    const fixed = () => text.toGlobal({ x: text.getLocalBounds().width * part, y: 0 });
    const before = fixed();
    text.parseJSON({ text: 'AAA' });
    text.applyTextAnchorFixup();
    expect(text.getLocalBounds().width).toBe(30);
    expect(fixed().x).toBeCloseTo(before.x);
    expect(fixed().y).toBeCloseTo(before.y);
  });

  it('follows a transformation with its font size', () => {
    const text = new TextElement();
    text.scale.set(0.5);
    text.transformCommit();
    expect(text.style.fontSize).toBe(36);
  });

  it('stores its outlines and can be read back', () => {
    const layer = new SceneNode();
    const text = layer.addChild(new TextElement({ text: 'AB', style: { fontSize: 36, align: 'left' }, id: 't' }));
    text.position.set(7, 9);
    // `structuredClone` throws on functions, so it also checks that none has got into the record.
    // At scale 0.5 the second letter lies at 7 + 10 * 0.5 = 12, and the top edge at 9 - 18 * 0.5 =
    // 0.
    const record = structuredClone(text.toJSON(layer));
    expect(record).toMatchObject({ id: 't', text: 'AB', resolution: 1, width: 10, height: 9, fillRule: 'nonzero' });
    expect(record.charJSONs).toMatchObject([
      { type: 'PATH', x: 7, y: 0 },
      { type: 'PATH', x: 12, y: 0 },
    ]);
    const copy = layer.addChild(new TextElement(record));
    copy.position.set(7, 9);
    // Reading back draws the letters anew, so their ids and group tags differ while all else has
    // to match.
    expect(structuredClone(copy.toJSON(layer))).toEqual({
      ...record,
      charJSONs: record.charJSONs.map((glyphRecord: object) => ({
        ...glyphRecord,
        id: expect.any(String),
        groupTag: expect.any(String),
      })),
    });
  });

  it('is valid only with something to see, or while it is edited', () => {
    const text = new TextElement({ text: '  ' });
    expect(text.isVaild()).toBe(false);
    text.isEditing = true;
    expect(text.isVaild()).toBe(true);
  });

  it('shows the welded outline in place of its glyphs until it is edited', async () => {
    const text = new TextElement({ text: 'ABC', style: { isWeld: true } });
    await vi.waitFor(() => expect(text.canWeld).toBe(true));
    expect(union).toHaveBeenLastCalledWith(3);
    expect(text.computedSVG).toHaveLength(1);
    expect(text.overlay).toBe(text.computedSVG[0]);
    expect(text.children.every(({ alpha }) => alpha === 0)).toBe(true);
    expect(text.getRealPoints()).toHaveLength(1);
    // Disabling drops the outline at once, so nothing is awaited here; enabling starts a new weld
    // that has to be waited for.
    text.weldDisabled = true;
    expect(text.overlay).toBeNull();
    expect(text.children.every(({ alpha }) => alpha === 1)).toBe(true);
    expect(text.getRealPoints()).toHaveLength(3);
    text.weldDisabled = false;
    await vi.waitFor(() => expect(text.canWeld).toBe(true));
    text.parseJSON({ style: { isWeld: false } });
    expect(text.computedSVG).toHaveLength(3);
  });

  it('keeps its size when a welded outline gets a stroke', async () => {
    const text = new TextElement({ text: 'ABC', style: { isWeld: true } });
    const { width } = text;
    await vi.waitFor(() => expect(text.canWeld).toBe(true));
    text.parseJSON({ viewType: 'print', stroke: { visible: true, width: 9 } });
    expect(text.width).toBe(width);
  });

  it('counts no space to the box of its strokes', () => {
    const text = new TextElement({ text: 'A B', style: { align: 'left' } });
    text.parseJSON({ viewType: 'print', stroke: { visible: true, width: 9 } });
    text.position.set(100, 100);
    // The glyphs start at 100. An empty box at the origin, if counted for the space, would pull
    // the left edge far below 90.
    const { left, right } = text.getStrokeBounds();
    expect([left > 90, right > 130]).toEqual([true, true]);
  });

  it('never shows the welded outline of an earlier text', async () => {
    const text = new TextElement({ text: 'ABC', style: { isWeld: true } });
    await vi.waitFor(() => expect(text.canWeld).toBe(true));
    union.mockImplementationOnce(() => {
      throw new Error('no union');
    });
    vi.spyOn(console, 'error').mockImplementation(() => {});
    text.parseJSON({ text: 'AB' });
    // Checked without waiting: the old outline has to go as soon as the new weld starts, not when
    // it ends.
    expect(text.overlay).toBeNull();
    await vi.waitFor(() => expect(console.error).toHaveBeenCalled());
    // The error is logged before the run has finished; one more turn of the event loop lets it
    // drop the outdated outline.
    await new Promise(resolve => setTimeout(resolve));
    expect([text.canWeld, text.overlay, text.computedSVG.length]).toEqual([false, null, 2]);
    text.parseJSON({ text: 'ABC' });
    await vi.waitFor(() => expect(text.canWeld).toBe(true));
    text.parseJSON({ text: '' });
    // With no letters left, the outline is dropped within the same call.
    expect([text.canWeld, text.overlay]).toEqual([false, null]);
  });
});
