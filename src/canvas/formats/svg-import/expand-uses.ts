import { getSvgLength } from '../../model/shapes/svg-lengths';

const SVG = 'http://www.w3.org/2000/svg';

/** A few lines can ask for millions of copies: what comes after so many elements is left out. */
const MOST_COPIES = 100_000;

const referenceOf = (element: Element) =>
  (element.getAttribute('href') ?? element.getAttribute('xlink:href') ?? '').trim();

/** Copies what the references of a drawing name to where they stand. */
class Expansion {
  /** References left out that one would see. */
  skipped = 0;
  readonly #targets = new Map<string, Element>();
  readonly #visited = new WeakSet<Element>();
  #copies = 0;

  constructor(root: Element) {
    for (const element of root.querySelectorAll('[id]'))
      if (!this.#targets.has(element.id)) this.#targets.set(element.id, element);
  }

  /** `open` holds what is being copied around the element. */
  expand(element: Element, open: readonly Element[] = []): void {
    // Definitions may stand within one another, and each of them finds all that are inside.
    if (this.#visited.has(element)) return;
    this.#visited.add(element);
    if (element.localName === 'use') return this.#replace(element, open);
    // Definitions are copied from where they stand; there only what cuts or fills other elements is read.
    const isStore = element.localName === 'defs' || element.localName === 'symbol';
    const parts = isStore ? element.querySelectorAll('clipPath, mask, pattern') : element.children;
    for (const part of [...parts]) this.expand(part, open);
  }

  #replace(use: Element, open: readonly Element[]): void {
    const reference = referenceOf(use);
    const target = this.#targets.get(reference.slice(1));
    const size = target ? target.getElementsByTagName('*').length + 1 : 0;
    const isTooMuch = this.#copies + size > MOST_COPIES;
    if (!target || open.includes(target) || target.contains(use) || isTooMuch) {
      // Where nothing has the name, or only the copy itself, no program shows anything.
      if (!reference || isTooMuch) this.skipped++;
      use.remove();
      return;
    }
    this.#copies += size;
    const { group, inner } = toGroup(use);
    const copy = inner.appendChild(copyOf(target, use));
    use.replaceWith(group);
    this.expand(copy, [...open, target]);
  }
}

/**
 * Puts what each `use` refers to in its place, so that everything a drawing shows stands where it is seen, with the styles
 * that it has there. References that lead back to themselves end. Answers how many were left out that one would see.
 */
export function expandUses(root: Element): number {
  const expansion = new Expansion(root);
  expansion.expand(root);
  // What is left stands in definitions and was copied from there. The browser would follow it without end.
  for (const left of root.querySelectorAll('use')) left.remove();
  return expansion.skipped;
}

/** A group with everything that the reference says of style and place, and the group inside it that takes the copy. */
function toGroup(use: Element): { group: Element; inner: Element } {
  const create = () => use.ownerDocument.createElementNS(SVG, 'g') as SVGGElement;
  const group = create();
  for (const { name, value } of use.attributes)
    if (!/^(x|y|width|height|href|xlink:.*)$/.test(name)) group.setAttribute(name, value);
  const [x, y] = ['x', 'y'].map(name => getSvgLength(use, name));
  if (!x && !y) return { group, inner: group };
  // A style sheet may set the group's own transform.
  const inner = group.appendChild(create());
  inner.setAttribute('transform', `translate(${x} ${y})`);
  // What hides parts of the copy moves with it.
  for (const name of ['clip-path', 'mask']) {
    const value = group.style.getPropertyValue(name) || group.getAttribute(name);
    if (!value) continue;
    inner.setAttribute(name, value);
    group.style.removeProperty(name);
    group.removeAttribute(name);
  }
  return { group, inner };
}

/** A symbol becomes a drawing inside the drawing, in the size that the reference gives it. */
function copyOf(target: Element, use: Element): Element {
  const isSymbol = target.localName === 'symbol';
  if (!isSymbol && target.localName !== 'svg') return target.cloneNode(true) as Element;
  const frame = use.ownerDocument.createElementNS(SVG, 'svg');
  for (const { name, value } of target.attributes) frame.setAttribute(name, value);
  for (const child of target.childNodes) frame.append(child.cloneNode(true));
  for (const name of ['width', 'height']) {
    const size = use.getAttribute(name) ?? (isSymbol ? (target.getAttribute(name) ?? '100%') : null);
    if (size !== null) frame.setAttribute(name, size);
  }
  return frame;
}
