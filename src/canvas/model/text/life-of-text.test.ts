// @vitest-environment happy-dom
import { mapValues } from 'lodash-es';
import { beforeAll, expect, it, vi } from 'vitest';
import { FontSource } from '@/fonts/types';
import { fontsOfPackages } from '../../../../tests/helpers/fonts-of-packages';
import { inRandomRounds, type Random } from '../../../../tests/helpers/random';
import type { ElementRecord } from '../../contracts';
import { createTestCanvas } from '../../q-canvas/testing/test-canvas';
import type { QCanvas } from '../../q-canvas/q-canvas';
import { getMatrixWithin } from '../element-transform';
import { TextGlyphs } from './text-glyphs';

const FONTS = [
  ['Lato', 'Regular'],
  ['Dancing Script', 'Bold'],
  ['EMS Tech', 'Single Line'],
] as const;
/**
 * Line breaks, an empty line, leading and double spaces and right-to-left words are all among
 * them; ß is there because JavaScript's upper case makes two letters of it.
 */
const TEXTS = ['Hallo', 'Grüße\nan alle', 'AV To.', 'a  b', ' x', 'über\n\nß', 'שלום ab', 'fi-1'];

// Each font is loaded with and without upper case, for all texts at once, because a round may
// combine them freely and the layout asks measureText for glyphs without waiting.
beforeAll(async () => {
  for (const name of ['log', 'warn'] as const) vi.spyOn(console, name).mockImplementation(() => {});
  const fonts = fontsOfPackages();
  for (const [fontFamily, fontSubfamily] of FONTS)
    for (const isUppercase of [false, true]) {
      const font = { fontFamily, fontSubfamily, fontSource: FontSource.BUILD_IN, isUppercase };
      await fonts.preloadTextGlyphs({ ...font, text: TEXTS.join('\n') });
    }
  TextGlyphs.measureText = fonts.getTextGlyphsSync;
});

/** What would be burnt, in millimetres. */
const outlines = (canvas: QCanvas) =>
  new Map(
    canvas.getInteractiveElements().map(element => {
      // The transform is applied to a clone, so the path that the element handed out stays
      // unchanged. Measuring within the viewport makes elements comparable whether or not they are
      // in a group.
      const path = element.toPathData({ unArc: false }).clone().transform(getMatrixWithin(element, canvas.viewport));
      return [element.id, path.getPoints()];
    }),
  );

/**
 * The ids must agree first, in any order, which is why each lookup below finds an outline. The
 * lengths come next, since the distances run over the wanted points alone and would overlook extra
 * ones. Then no coordinate may be off by 0.001 or more.
 */
function compare(found: ReturnType<typeof outlines>, wanted: ReturnType<typeof outlines>, what: string) {
  expect([...found.keys()].toSorted(), what).toEqual([...wanted.keys()].toSorted());
  for (const [id, points] of wanted) {
    const own = found.get(id)!;
    expect(own.length, what).toBe(points.length);
    const most = Math.max(0, ...points.map((value, i) => Math.abs(value - own[i])));
    expect(most, what).toBeLessThan(0.001);
  }
}

/**
 * Picks one kind of change; the entries are functions so that only the chosen one draws its random
 * values.
 */
const styleOf = (random: Random): ElementRecord => {
  const [fontFamily, fontSubfamily] = random.pick(FONTS);
  return random.pick([
    () => ({ fontFamily, fontSubfamily, fontSource: FontSource.BUILD_IN }),
    () => ({ fontSize: random.pick([10, 36, 150]) }),
    () => ({ letterSpacing: random.between(-1, 3) }),
    () => ({ leading: random.between(-1, 3) }),
    () => ({ align: random.pick(['left', 'center', 'right']) }),
    () => ({ isUppercase: random.chance() }),
    () => ({ curveX: random.between(10, 60), curveY: random.pick([0, random.between(-40, 40)]) }),
  ])();
};

/** What a user may do with the selected texts. */
const actionsOn = (canvas: QCanvas, random: Random): Record<string, () => unknown> => {
  const type = () => canvas.selected.length === 1 && canvas.updateSelectedAttributes({ text: random.pick(TEXTS) });
  return {
    type,
    style: () => {
      const textsFixupAnchor = random.chance() ? canvas.selected.map(({ id }) => id) : undefined;
      canvas.updateSelectedAttributes({ style: styleOf(random), ...(textsFixupAnchor && { textsFixupAnchor }) });
    },
    // Other signs stand for letters until their font has come.
    typeBeforeFont: () => {
      // Types with every outline replaced by the same triangle but the advances kept, puts the
      // real function back, and then sets the text to itself so that it is laid out again. A
      // triangle left behind would differ from the reopened drawing.
      const { measureText } = TextGlyphs;
      TextGlyphs.measureText = request => {
        const set = measureText(request);
        return { ...set, glyphData: mapValues(set.glyphData, glyph => ({ ...glyph, dPath: 'M0 0L9 0L9 9Z' })) };
      };
      type();
      TextGlyphs.measureText = measureText;
      const [text] = canvas.selected as unknown as ElementRecord[];
      if (text?.type === 'TEXT') text.parseJSON({ text: text.text });
    },
    flip: () => canvas.flipSelected(random.pick([{ flipX: true }, { flipY: true }])),
    size: () => canvas.updateSelectedAttributes({ [random.pick(['width', 'height'])]: random.between(10, 150) }),
    turn: () => canvas.updateSelectedAttributes({ angle: random.between(-180, 180) }),
    move: () => canvas.updateSelectedAttributes({ x: random.between(0, 100) }),
    group: () => canvas.createGroup(),
    select: () => canvas.selectSpecDisplays(random.pick([['a'], ['b'], ['a', 'b']])),
    split: () => random.chance(0.2) && canvas.releaseText(),
  };
};

const textOf = (id: string, random: Random): ElementRecord => ({
  id,
  type: 'TEXT',
  text: random.pick(TEXTS),
  x: random.between(20, 200),
  y: random.between(20, 200),
  layerTag: '#00befe',
  layerColor: '#00befe',
  style: { ...styleOf(random), ...styleOf(random) },
});

/** As a file holds it. */
const throughText = <T>(data: T): T => JSON.parse(JSON.stringify(data));

function reopen(canvas: QCanvas): QCanvas {
  const reopened = createTestCanvas();
  reopened.importCanvasProjectJSON(throughText(canvas.exportCanvasProjectJSON()));
  return reopened;
}

/** The outlines of a copy of all elements, by the elements' own ids. */
function outlinesOfCopy(canvas: QCanvas): ReturnType<typeof outlines> {
  const other = createTestCanvas();
  const copies = other.importCopyPasteData(throughText(canvas.getMultiDisplayJSON('all')));
  // The copies have ids of their own, so sourceId leads each outline back to the element it was
  // copied from.
  const sources = new Map(copies.map(({ id, sourceId }) => [id, sourceId]));
  return new Map([...outlines(other)].map(([id, points]) => [sources.get(id)!, points]));
}

it('has the same letters at the same place when it comes back', async () => {
  await inRandomRounds({ rounds: 12 }, async random => {
    const canvas = createTestCanvas();
    // The ids must stay "a" and "b", because the selections here and in the actions ask for them
    // by name.
    canvas.importDisplayJSON([textOf('a', random), textOf('b', random)], { createNewID: false });
    canvas.selectSpecDisplays(['a']);
    const actions = actionsOn(canvas, random);
    const countSteps = () => canvas.operationStack.undoStack.length;
    const steps: string[] = [];
    const states = [outlines(canvas)];
    // Counted after the import, so that undoing below never goes back beyond the first state.
    let count = countSteps();
    for (let i = 0; i < 6; i++) {
      const name = random.pick(Object.keys(actions));
      steps.push(name);
      actions[name]();
      const shown = outlines(canvas);
      // Only an action that adds an undo step adds a state, so states[i] is the drawing after i
      // steps. If turn and move are recorded and a selection between them is not, there are three
      // states: the start, after turn and after move.
      if (countSteps() > count) states.push(shown);
      count = Math.max(count, countSteps());
      const reopened = reopen(canvas);
      compare(outlines(reopened), shown, `opened after ${steps.join()}`);
      // A second round trip shows errors that arise only when a reopened drawing is saved again.
      compare(outlines(reopen(reopened)), shown, `opened twice after ${steps.join()}`);
      compare(outlinesOfCopy(canvas), shown, `pasted after ${steps.join()}`);
    }
    const last = states.length - 1;
    // The last state is on the canvas already, so the first undo must lead to the one before it,
    // and the redos then pass through the same states upwards.
    for (let i = last - 1; i >= 0; i--) {
      canvas.undo();
      compare(outlines(canvas), states[i], `undone to ${i} of ${steps.join()}`);
    }
    for (let i = 1; i <= last; i++) {
      canvas.redo();
      compare(outlines(canvas), states[i], `redone to ${i} of ${steps.join()}`);
    }
  });
});
