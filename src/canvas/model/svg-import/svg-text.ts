import type { SceneNode } from '../../scene';
import { clonePickDisplayStyle } from '../display-style';
import { TextElement } from '../text/text-element';
import { TextGlyphs } from '../text/text-glyphs';
import { applySvgPaint, type SvgPaintOptions } from './svg-paint';
import { itemAt, type PositionName, type SvgTextStyleOptions } from './text-record';
import { readRuns, type Run, type TextAncestor } from './text-runs';
import { TextPlaces } from './text-places';

interface Position {
  x: number;
  y: number;
}

export const isTextHasTSpan = (text: Element): boolean =>
  [...text.children].some(({ localName }) => localName === 'tspan');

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
  const pen = new Pen();
  let start = 0;
  for (const run of runs) {
    const { element, computed } = run;
    const display = new TextElement({ text: run.text, style: run.style });
    const outlines = places?.place(display, start, computed);
    start += run.text.length;
    const shown = outlines ?? display;
    applySvgPaint(shown, computed, element, element === text ? context : spanContext);
    if (computed.visibility === 'hidden') shown.isValid = false;
    if (outlines) outlines.toggleFill();
    else paintGlyphs(display);
    if (!places) pen.place(display, run);
    parent.addChild(shown);
  }
  pen.endChunk();
  return parent;
}

function paintGlyphs(display: TextElement): void {
  const { isFill, layerColor, layerTag, displayStyle } = display;
  display.parseNodeJSON({ isFill, layerColor, layerTag, ...clonePickDisplayStyle(displayStyle) });
}

/** Puts one run behind the other where the browser can't be asked. */
class Pen {
  #position: Position = { x: 0, y: 0 };
  /** Runs that follow each other: they are centred, or end at their place, as one. */
  #chunk: TextElement[] = [];

  place(display: TextElement, { index, path }: Run): void {
    const own = findLayoutAttrs(index, path);
    if (own.x !== undefined || own.y !== undefined) this.endChunk();
    const { x, y } = resolveTextNodeLayoutAttrs(this.#position, index, path);
    display.position.set(x, y);
    const { advWidth, fontScale } = TextGlyphs.measureTextDisplay(display);
    this.#position = { x: display.x + advWidth * fontScale, y: display.y };
    this.#chunk.push(display);
  }

  endChunk(): void {
    const [first] = this.#chunk;
    if (!first) return;
    const { align } = first.style;
    const shift = (this.#position.x - first.x) * (align === 'center' ? 0.5 : align === 'right' ? 1 : 0);
    for (const display of this.#chunk) display.x -= shift;
    this.#chunk = [];
  }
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
