import { readReferences, type References } from './drawing-references';

/** In parts that are drawn once more because another one names them. The browser takes some seconds for as many. */
const MOST_WORK = 1e6;
/** Of a part that a `use` copies: the browser keeps each of these. */
const WORK_OF_COPY = 10;

/**
 * Whether the page would stand still for the picture at an address: a few lines of a drawing can ask for more copies than
 * the browser makes in a day.
 */
export const isEndless = async (address: string): Promise<boolean> => (await measureWork(address)) > MOST_WORK;

/** How much the browser draws because parts of a drawing name one another; infinite from a certain amount on. */
async function measureWork(address: string): Promise<number> {
  if (hasPixels(address)) return 0;
  const drawing = await readDrawing(address);
  if (!drawing) return 0;
  const references = readReferences(drawing);
  const inner = new Map<Element, number>();
  for (const [element, { drawings }] of references)
    for (const within of drawings) inner.set(element, (inner.get(element) ?? 0) + (await measureWork(within)));
  const count = new WorkCount(references, inner);
  try {
    count.addElement(drawing.documentElement, [], 0);
    return count.sum;
  } catch (error) {
    // Also where names lead deeper than any program follows.
    if (error instanceof RangeError) return Infinity;
    throw error;
  }
}

/** Follows a drawing as the browser does. */
class WorkCount {
  sum = 0;
  readonly #open = new Set<Element>();

  constructor(
    private readonly references: ReadonlyMap<Element, References>,
    /** Of the drawings within an element. */
    private readonly inner: ReadonlyMap<Element, number>,
  ) {}

  /** `outer` is what a copy inherits where it is shown, `cost` that of each of its parts: nothing for an original. */
  addElement(element: Element, outer: readonly Element[], cost: number): void {
    this.sum += cost + (this.inner.get(element) ?? 0);
    if (this.sum > MOST_WORK) throw new RangeError('The drawing has too many parts');
    const { inherited, own } = this.references.get(element)!;
    const painted = outer.length ? [...outer, ...inherited] : inherited;
    for (const target of painted) this.#follow(target, [], cost || 1);
    for (const target of own)
      if (element.localName === 'use') this.#follow(target, painted, WORK_OF_COPY);
      else this.#follow(target, [], cost || 1);
    for (const child of element.children) this.addElement(child, outer, cost);
  }

  /** The browser goes round no circle, but takes each way into it. */
  #follow(target: Element, outer: readonly Element[], cost: number): void {
    if (this.#open.has(target)) return;
    this.#open.add(target);
    this.addElement(target, outer, cost);
    this.#open.delete(target);
  }
}

const hasPixels = (address: string) => /^\s*data:image\/(?!svg)[\w.+-]+[;,]/i.test(address.slice(0, 100));

const SVG_TYPE = /^image\/svg\+xml\b/i;

/** As the browser reads it; nothing for what it wouldn't show as a drawing. */
async function readDrawing(address: string): Promise<Document | null> {
  const request = new XMLHttpRequest();
  request.open('GET', address);
  request.responseType = 'document';
  await new Promise(resolve => {
    request.onloadend = resolve;
    request.send();
  });
  return SVG_TYPE.test(request.getResponseHeader('Content-Type') ?? '') ? (request.response as Document | null) : null;
}
