import type { SceneNode } from '../../scene';
import { clonePickDisplayStyle } from '../display-style';
import type { ElementRecord } from '../record';
import { TextElement } from '../text/text-element';
import { TextGlyphs, type FontAttributes } from '../text/text-glyphs';
import { mmToPT } from '../text/text-metrics';
import { DEFAULT_TEXT_STYLE, type TextAlign, type TextStyle } from '../text/text-style';
import { applySvgPaint, type SvgPaintOptions } from './svg-paint';
import { transformListToMatrix } from './svg-attributes';
import { TextPlaces } from './text-places';

export interface Position {
  x: number;
  y: number;
}

/** An element around a run of text, and how many of its parent's characters stand before it. */
export interface TextAncestor {
  element: Element;
  startIndex: number;
}

export interface SvgTextStyleOptions {
  withContent?: boolean;
  withStyle?: boolean;
  withPosition?: boolean;
  withTransform?: boolean;
  computedStyle?: CSSStyleDeclaration;
  /** Receives the CSS families that no installed font matches. */
  lossFonts?: Set<string>;
}

const isTSpan = (node: Node): node is Element => (node as Element).localName === 'tspan';
const isSpan = (node: Node): node is Element => ['tspan', 'textPath', 'a'].includes((node as Element).localName);

const keepsBlanks = (style: CSSStyleDeclaration) => /^(pre|break-spaces)/.test(style.whiteSpace ?? '');

export const isTextHasTSpan = (text: Element): boolean => [...text.children].some(isTSpan);

/** Pixels for each unit. */
const UNITS: Record<string, number> = {
  px: 1,
  cm: 37.79527559055118,
  mm: 3.7795275590551176,
  in: 96,
  pt: 1.3333333333333333,
  pc: 16,
};

/** A length of a text in points; a pixel of the drawing is a millimetre of the canvas. */
export function parseTextLength(text: string | null | undefined): number | undefined {
  const value = Number.parseFloat(text ?? '');
  if (!Number.isFinite(value)) return undefined;
  const factor = UNITS[/[a-z]+$/i.exec(text!.trim())?.[0].toLowerCase() ?? ''];
  return factor ? mmToPT(value * factor) : value;
}

/** The words in the letters that the drawing shows. */
function changeCase(text: string, { textTransform }: CSSStyleDeclaration): string {
  if (textTransform === 'uppercase') return text.toUpperCase();
  if (textTransform === 'lowercase') return text.toLowerCase();
  if (textTransform !== 'capitalize') return text;
  return text.replace(/(?<![\p{L}\p{M}\p{N}'’])\p{L}/gu, letter => letter.toUpperCase());
}

const ALIGNS: Record<string, TextAlign> = { start: 'left', middle: 'center', end: 'right' };

function readStyle(element: Element, computed: CSSStyleDeclaration, lossFonts?: Set<string>): Partial<TextStyle> {
  const fontSize =
    parseTextLength(computed.fontSize || element.getAttribute('font-size')) ?? DEFAULT_TEXT_STYLE.fontSize;
  const spacing = parseTextLength(computed.letterSpacing) ?? 0;
  let font = TextGlyphs.fuzzyMatchFontByCssStyle(computed);
  if (!font && lossFonts) {
    noteLost(computed, lossFonts);
    font = standIn(computed);
  }
  return {
    align: ALIGNS[computed.textAnchor] ?? DEFAULT_TEXT_STYLE.align,
    letterSpacing: fontSize ? spacing / fontSize / 0.1 : 0,
    fontSize,
    ...(font && { fontFamily: font.fontFamily, fontSubfamily: font.fontSubfamily, fontSource: font.fontSource }),
  };
}

/** The usual font, as bold and as slanted as the missing one. */
const standIn = (computed: CSSStyleDeclaration): FontAttributes =>
  TextGlyphs.fuzzyMatchFontByCssStyle({
    'font-family': DEFAULT_TEXT_STYLE.fontFamily,
    'font-weight': computed.fontWeight,
    'font-style': computed.fontStyle,
  }) ?? DEFAULT_TEXT_STYLE;

const noteLost = ({ fontFamily }: CSSStyleDeclaration, lossFonts: Set<string>) =>
  void lossFonts.add(fontFamily.replace(/["']/g, ''));

type PositionName = 'x' | 'y' | 'dx' | 'dy' | 'rotate';

function itemAt(element: Element, name: PositionName, index: number): number | undefined {
  try {
    const list = (element as unknown as Record<string, SVGAnimatedLengthList | undefined>)[name]?.baseVal;
    return list && index < list.numberOfItems ? list.getItem(index).value : undefined;
  } catch (error) {
    console.error(error);
    return undefined;
  }
}

/** A text or tspan element as a record of what the options ask for. */
export function readSvgText(
  element: SVGTextContentElement,
  {
    withContent = true,
    withStyle = true,
    withPosition = true,
    withTransform = true,
    ...options
  }: SvgTextStyleOptions = {},
): ElementRecord {
  const record: ElementRecord = {};
  if (withStyle)
    record.style = readStyle(element, options.computedStyle ?? getComputedStyle(element), options.lossFonts);
  if (withContent)
    record.text = [...element.childNodes]
      .map(node => (node.textContent ?? '').trim().replace(/\s+/g, space => (/[\r\n]/.test(space) ? '\n' : ' ')))
      .join('')
      .trim();
  if (withPosition)
    for (const name of ['x', 'y', 'dx', 'dy'] as const) {
      const value = itemAt(element, name, 0);
      if (value !== undefined) record[name] = value;
    }
  if (withTransform) record.matrix = transformListToMatrix(element.transform);
  return record;
}

/** What the innermost element says of a character's place. */
function findLayoutAttrs(characterIndex: number, ancestors: readonly TextAncestor[]) {
  const found: Partial<Record<PositionName, number>> = {};
  let index = characterIndex;
  for (const { element, startIndex } of [...ancestors].reverse()) {
    for (const name of ['x', 'y', 'dx', 'dy', 'rotate'] as const) found[name] ??= itemAt(element, name, index);
    if (startIndex > 0) index += startIndex;
  }
  return found;
}

/** Where a run of text begins: what is said for its first character, else where the pen stands. */
function resolveTextNodeLayoutAttrs(
  pen: Position,
  characterIndex: number,
  ancestors: readonly TextAncestor[],
): Position {
  const { x = pen.x, y = pen.y, dx = 0, dy = 0 } = findLayoutAttrs(characterIndex, ancestors);
  return { x: x + dx, y: y + dy };
}

interface Run {
  text: string;
  element: SVGTextContentElement;
  computed: CSSStyleDeclaration;
  style: Partial<TextStyle>;
  /** Where the pen's place comes from, and the first character's number within the innermost element. */
  path: readonly TextAncestor[];
  index: number;
}

/** The runs of a text as they are seen, each with one style. */
function readRuns(text: SVGTextContentElement, options: SvgTextStyleOptions): Run[] {
  const runs: Run[] = [];
  const path: TextAncestor[] = [];
  let lastRun = '';
  const styleOnly = { withContent: false, withPosition: false, withTransform: false, lossFonts: options.lossFonts };

  const isAtEnd = (node: Node): boolean =>
    !node.nextSibling && (node.parentNode === text || !node.parentNode || !node.parentNode.nextSibling);

  /** Returns how many characters the element has emitted. */
  const walk = (element: SVGTextContentElement, startIndex: number): number => {
    const computed = (element === text && options.computedStyle) || getComputedStyle(element);
    if (computed.display === 'none') return 0;
    path.push({ element, startIndex });
    let style: Partial<TextStyle> | undefined;
    let count = 0;
    for (const node of element.childNodes) {
      if (isSpan(node)) {
        count += walk(node as SVGTextContentElement, count);
      } else if (node.nodeType === Node.TEXT_NODE) {
        let run = changeCase(node.textContent ?? '', computed);
        if (keepsBlanks(computed)) run = run.replace(/[\t\r\n]/g, ' ');
        else {
          run = run.replace(/[ \t\r\n]+/g, ' ');
          if (startIndex + count === 0 || lastRun.endsWith(' ')) run = run.trimStart();
          if (isAtEnd(node)) run = run.trimEnd();
        }
        if (!run) continue;
        // Nobody misses the font of an element that has no letters of its own.
        style ??= (readSvgText(element, { ...styleOnly, computedStyle: computed }).style ?? {}) as Partial<TextStyle>;
        runs.push({ text: run, element, computed, style, path: [...path], index: count });
        count += run.length;
        lastRun = run;
      }
    }
    path.pop();
    return count;
  };

  walk(text, 0);
  return runs;
}

/** Adds a text element for each run of an SVG text to `parent`, or the outlines of one that doesn't run straight. */
export function parseSVGTextElement<T extends SceneNode>(
  text: SVGTextContentElement,
  parent: T,
  options: SvgTextStyleOptions = {},
  context?: SvgPaintOptions,
): T {
  const textStyle = options.computedStyle ?? getComputedStyle(text);
  const ownOpacity = Number.parseFloat(textStyle.opacity) || 1;
  const spanContext = { ...context, opacity: (context?.opacity ?? 1) * ownOpacity };
  const lossFonts = new Set<string>();
  const runs = readRuns(text, { ...options, lossFonts });
  for (const name of lossFonts) options.lossFonts?.add(name);
  const characters = runs.reduce((sum, run) => sum + run.text.length, 0);
  // In another font than the browser's, its places would fit no letter.
  const places = lossFonts.size ? undefined : TextPlaces.of(text, textStyle, characters);
  let pen: Position = { x: 0, y: 0 };
  let start = 0;
  /** Runs that follow each other: they are centred, or end at their place, as one. */
  let chunk: TextElement[] = [];

  const endChunk = () => {
    const [first] = chunk;
    if (!first) return;
    const { align } = first.style;
    const shift = (pen.x - first.x) * (align === 'center' ? 0.5 : align === 'right' ? 1 : 0);
    for (const display of chunk) display.x -= shift;
    chunk = [];
  };

  for (const { text: run, element, computed, style, path, index } of runs) {
    const display = new TextElement({ text: run, style });
    const outlines = places?.place(display, start, computed);
    start += run.length;
    const shown = outlines ?? display;
    applySvgPaint(shown, computed, element, element === text ? context : spanContext);
    if (computed.visibility === 'hidden') shown.isValid = false;
    if (outlines) outlines.toggleFill();
    else {
      const { isFill, layerColor, layerTag } = display;
      display.parseNodeJSON({ isFill, layerColor, layerTag, ...clonePickDisplayStyle(display.displayStyle) });
    }
    if (!places) {
      const own = findLayoutAttrs(index, path);
      if (own.x !== undefined || own.y !== undefined) endChunk();
      const { x, y } = resolveTextNodeLayoutAttrs(pen, index, path);
      display.position.set(x, y);
      const { advWidth, fontScale } = TextGlyphs.measureTextDisplay(display);
      pen = { x: display.x + advWidth * fontScale, y: display.y };
      chunk.push(display);
    }
    parent.addChild(shown);
  }
  endChunk();
  return parent;
}

/** Loads the fonts that a document's texts name, and tells which ones no installed font matches. */
export async function preloadSvgFonts(root: Element): Promise<{ lossFonts: Set<string> }> {
  await new Promise(resolve => setTimeout(resolve));
  if (root.querySelector('text')) await TextGlyphs.fontsKnown();
  const lossFonts = new Set<string>();
  const found: { element: SVGElement; texts: string[]; font: FontAttributes }[] = [];
  for (const element of root.querySelectorAll<SVGElement>('text, text tspan, text textPath, text a')) {
    const computed = getComputedStyle(element);
    const texts = [...element.childNodes]
      .filter(node => node.nodeType === Node.TEXT_NODE && node.textContent?.trim())
      .map(({ textContent }) => changeCase(textContent!, computed));
    if (!texts.length) continue;
    const font = TextGlyphs.fuzzyMatchFontByCssStyle(computed);
    if (!font) noteLost(computed, lossFonts);
    found.push({ element, texts, font: font ?? standIn(computed) });
  }
  for (const { element, texts, font } of found) {
    for (const text of texts) await TextGlyphs.preloadFontAndGlyphs([text], font);
    // The browser has to measure with the very font that the canvas takes.
    const name = TextGlyphs.pageFontName(font);
    if (!name) continue;
    Object.assign(element.style, { fontFamily: `"${name}"`, fontWeight: 'normal', fontStyle: 'normal' });
    await document.fonts.load(`16px "${name}"`).catch(error => console.warn('FontFace', name, error));
  }
  return { lossFonts };
}
