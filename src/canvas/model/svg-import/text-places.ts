import { Matrix } from '@/geometry/matrix';
import { PathData } from '@/geometry/path-data';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import { createDisplayByType } from '../kinds';
import type { PathElement } from '../path-element';
import { splitCharacters } from '../text/characters';
import type { GlyphSet } from '../text/glyph-set';
import { formsOfLine } from '../text/letter-forms';
import type { TextElement } from '../text/text-element';
import { TextGlyphs } from '../text/text-glyphs';
import { REFERENCE_EM, SPACING_UNIT } from '../text/text-units';

/** Letters that run to the left. */
const LEFTWARD = /[\u0590-\u08FF\uFB1D-\uFDFF\uFE70-\uFEFC]/;

/** Signs that lie on their side where lines run down, and those that go from one corner of their square to the other. */
const TURNED = /^[ー〜～…‥―—（）「」『』【】〔〕〈〉《》［］｛｝＝]/;
const RAISED = /^[、。，．]/;
const CORNER = 0.55;

const OPENING = /^[（「『【〔〈《［｛]/;

/** Beside one another, brackets and stops lose the empty half of their squares. */
function middleOf(character: string, square: number, room: number): number {
  if (!TURNED.test(character) && !RAISED.test(character)) return room / 2;
  return OPENING.test(character) ? room - square / 2 : square / 2;
}

/** As a part of the font's size: nobody sees it. */
const SLIGHT = 0.02;

interface Place {
  x: number;
  y: number;
  /** Degrees. */
  rotation: number;
  width: number;
}

interface Letter {
  character: string;
  /** Where it begins in its run. */
  index: number;
  place: Place;
  /** As its font draws it, without the text's scale. */
  dPath: string;
  width: number;
}

/** Where its path has ended, a text has no places any more. */
const isSeen = ({ place, width }: Letter) => place.width > 0 || !width;

interface LineForm {
  scale: number;
  drop: number;
  /** Its letters stand one below the other. */
  isInColumn: boolean;
}

const isVertical = ({ writingMode }: CSSStyleDeclaration) => /^(vertical|tb)/.test(writingMode);

/** From the line that letters are placed on to the one that they stand on. */
function measureDrop(text: Element, style: CSSStyleDeclaration): number {
  const { fontFamily, fontSize } = style;
  // Letters that lie on their side are placed by their middle.
  const dominantBaseline = isVertical(style) ? 'central' : style.dominantBaseline;
  if (!dominantBaseline || /^(auto|alphabetic)$/.test(dominantBaseline)) return 0;
  // Browsers measure in whole pixels.
  const large = 1000;
  const probe = document.createElementNS(text.namespaceURI, 'text') as SVGTextElement;
  probe.textContent = 'x';
  text.closest('svg')!.append(probe);
  const topWith = (baseline: string) => {
    Object.assign(probe.style, {
      fontFamily,
      fontSize: `${large}px`,
      dominantBaseline: baseline,
      writingMode: 'horizontal-tb',
    });
    return probe.getExtentOfChar(0).y;
  };
  const drop = topWith(dominantBaseline) - topWith('alphabetic');
  probe.remove();
  return (drop / large) * Number.parseFloat(fontSize);
}

/** Asks the browser where the characters of a text stand. */
export class TextPlaces {
  readonly #isFree: boolean;

  private constructor(
    private readonly text: SVGTextContentElement,
    style: CSSStyleDeclaration,
  ) {
    const isList = (value: string | null) => /\S[\s,]+\S/.test(value?.trim() ?? '');
    const parts = [text, ...text.querySelectorAll('*')];
    this.#isFree =
      isVertical(style) ||
      style.direction === 'rtl' ||
      LEFTWARD.test(text.textContent ?? '') ||
      parts.some(
        part =>
          part.localName === 'textPath' ||
          ['textLength', 'rotate'].some(name => part.hasAttribute(name)) ||
          ['x', 'y', 'dx', 'dy'].some(name => isList(part.getAttribute(name))) ||
          Number.parseFloat(getComputedStyle(part).wordSpacing),
      );
  }

  /** Nothing when the browser counts other characters than the given ones. */
  static of(text: SVGTextContentElement, style: CSSStyleDeclaration, characters: number): TextPlaces | undefined {
    return characters && text.getNumberOfChars?.() === characters ? new TextPlaces(text, style) : undefined;
  }

  #at(index: number): Place {
    const { text } = this;
    const { x, y } = text.getStartPositionOfChar(index);
    const end = text.getEndPositionOfChar(index);
    const rotation = text.getRotationOfChar(index);
    const [along, across] = [end.x - x, end.y - y];
    const turn = (rotation * Math.PI) / 180;
    // Letters that run to the left begin at their right side.
    const { x: left, y: base } = along * Math.cos(turn) + across * Math.sin(turn) < 0 ? end : { x, y };
    return { x: left, y: base, rotation, width: Math.hypot(along, across) };
  }

  /**
   * Puts a run of the text where it begins, or answers its outlines when its characters stand in a way that no text of
   * the canvas can have: along a path, for instance.
   */
  place(run: TextElement, start: number, style: CSSStyleDeclaration): PathElement | undefined {
    const drop = measureDrop(this.text, style);
    const metrics = TextGlyphs.measureTextDisplay(run);
    const scale = metrics.fontScale;
    const first = this.#at(start);
    run.position.set(first.x, first.y + drop);
    const [line] = metrics.lineMetrics;
    const usualPlace = (index: number) => (line.charMetrics.get(index)?.straightEmBox.matrix?.tx ?? 0) * scale;
    if (!this.#isFree) {
      this.#fitSpacing(run, start, usualPlace, REFERENCE_EM * scale);
      return undefined;
    }
    const letters = this.#findLetters(run.text, start, metrics.fontData.glyphData);
    const isUsual = ({ index, place }: Letter) =>
      !place.rotation &&
      Math.hypot(place.x - first.x - usualPlace(index), place.y - first.y) <= SLIGHT * REFERENCE_EM * scale;
    if (letters.every(letter => isSeen(letter) && isUsual(letter))) return undefined;
    const outline = new PathData();
    const form = { scale, drop, isInColumn: isVertical(style) };
    for (const letter of letters.filter(isSeen)) outline.addString(letter.dPath, this.#matrixOf(letter, form));
    return createDisplayByType<PathElement>(DISPLAY_TYPE.PATH, { dPath: outline.toString() }) ?? undefined;
  }

  /** What is drawn of a run that begins at a character of the text. */
  #findLetters(run: string, start: number, glyphs: GlyphSet['glyphData']): Letter[] {
    const { characters, forms } = formsOfLine(run, glyphs);
    let next = 0;
    return characters.flatMap((character, i) => {
      const index = next;
      next += character.length;
      if (!forms[i]) return [];
      // Letters that are drawn as one sign end with the last of them.
      let end = index;
      for (let other = i; forms[other + 1] === ''; other++) end += characters[other].length;
      const last = end > index ? this.#at(start + end) : undefined;
      const place = last?.width ? last : this.#at(start + index);
      const { dPath = '', advanceWidth = 0 } = glyphs[forms[i]] ?? {};
      return { character, index, place, dPath, width: advanceWidth };
    });
  }

  /** Browsers move some pairs of letters together, which adds up. */
  #fitSpacing(run: TextElement, start: number, usualPlace: (index: number) => number, size: number): void {
    const characters = splitCharacters(run.text);
    const last = run.text.length - (characters.at(-1)?.length ?? 0);
    const drift = this.#at(start + last).x - this.#at(start).x - usualPlace(last);
    if (Math.abs(drift) <= SLIGHT * size) return;
    const spacing = drift / (characters.length - 1) / size / SPACING_UNIT;
    run.parseJSON({ style: { ...run.style, letterSpacing: run.style.letterSpacing + Number(spacing.toFixed(3)) } });
  }

  /** From a glyph's own coordinates to where the browser shows it. */
  #matrixOf({ character, place, width: ownWidth }: Letter, { scale, drop, isInColumn }: LineForm): Matrix {
    const width = ownWidth * scale;
    const stretch = this.#isStretched && width ? place.width / width : 1;
    const matrix = new Matrix().scale(scale * stretch, scale);
    // Each in the middle of its own square.
    if (isInColumn && !place.rotation) {
      matrix.translate(-width / 2, drop);
      if (TURNED.test(character)) matrix.rotate(Math.PI / 2);
      if (RAISED.test(character)) matrix.translate(width * CORNER, -width * CORNER);
      matrix.translate(0, middleOf(character, width, place.width));
    } else matrix.translate(0, drop);
    return matrix.rotate((place.rotation * Math.PI) / 180).translate(place.x, place.y);
  }

  get #isStretched(): boolean {
    return [this.text, ...this.text.querySelectorAll('[lengthAdjust]')].some(
      part => part.getAttribute('lengthAdjust') === 'spacingAndGlyphs',
    );
  }
}
