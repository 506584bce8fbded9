import type { TextStyle } from '../text/text-style';
import { readSvgText, type SvgTextStyleOptions } from './text-record';

/** An element around a run of text, and how many of its parent's characters stand before it. */
export interface TextAncestor {
  element: Element;
  startIndex: number;
}

export interface Run {
  text: string;
  element: SVGTextContentElement;
  computed: CSSStyleDeclaration;
  style: Partial<TextStyle>;
  /** Where the pen's place comes from, and the first character's number within the innermost element. */
  path: readonly TextAncestor[];
  index: number;
}

/** The runs of a text as they are seen, each with one style. */
export function readRuns(text: SVGTextContentElement, options: SvgTextStyleOptions): Run[] {
  const reader = new RunReader(text, options);
  reader.read(text, 0);
  return reader.runs;
}

/** The words in the letters that the drawing shows. */
export function changeCase(text: string, { textTransform }: CSSStyleDeclaration): string {
  if (textTransform === 'uppercase') return text.toUpperCase();
  if (textTransform === 'lowercase') return text.toLowerCase();
  if (textTransform !== 'capitalize') return text;
  return text.replace(/(?<![\p{L}\p{M}\p{N}'’])\p{L}/gu, letter => letter.toUpperCase());
}

const isSpan = (node: Node): node is SVGTextContentElement =>
  ['tspan', 'textPath', 'a'].includes((node as Element).localName);

const keepsBlanks = (style: CSSStyleDeclaration) => /^(pre|break-spaces)/.test(style.whiteSpace ?? '');

class RunReader {
  readonly runs: Run[] = [];
  readonly #path: TextAncestor[] = [];

  constructor(
    private readonly text: SVGTextContentElement,
    private readonly options: SvgTextStyleOptions,
  ) {}

  /** Returns how many characters of the element are seen. */
  read(element: SVGTextContentElement, startIndex: number): number {
    const computed = (element === this.text && this.options.computedStyle) || getComputedStyle(element);
    if (computed.display === 'none') return 0;
    this.#path.push({ element, startIndex });
    let style: Partial<TextStyle> | undefined;
    let count = 0;
    for (const node of element.childNodes) {
      if (isSpan(node)) count += this.read(node, count);
      if (node.nodeType !== Node.TEXT_NODE) continue;
      const text = this.#readLetters(node, computed, startIndex + count === 0);
      if (!text) continue;
      // Nobody misses the font of an element that has no letters of its own.
      style ??= this.#readStyle(element, computed);
      this.runs.push({ text, element, computed, style, path: [...this.#path], index: count });
      count += text.length;
    }
    this.#path.pop();
    return count;
  }

  #readLetters(node: Node, computed: CSSStyleDeclaration, isFirst: boolean): string {
    const written = changeCase(node.textContent ?? '', computed);
    if (keepsBlanks(computed)) return written.replace(/[\t\r\n]/g, ' ');
    const joined = written.replace(/[ \t\r\n]+/g, ' ');
    const begun = isFirst || this.runs.at(-1)?.text.endsWith(' ') ? joined.trimStart() : joined;
    return this.#isAtEnd(node) ? begun.trimEnd() : begun;
  }

  #isAtEnd({ nextSibling, parentNode }: Node): boolean {
    return !nextSibling && (parentNode === this.text || !parentNode?.nextSibling);
  }

  #readStyle(element: SVGTextContentElement, computedStyle: CSSStyleDeclaration): Partial<TextStyle> {
    const { lossFonts } = this.options;
    const options = { withContent: false, withPosition: false, withTransform: false, lossFonts, computedStyle };
    return readSvgText(element, options).style ?? {};
  }
}
