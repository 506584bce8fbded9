/** A place in a list. It knows its list, so that whoever holds a node finds the others. */
export interface PathListNode<T> {
  prev: PathListNode<T> | null;
  next: PathListNode<T> | null;
  value: T;
  list: PathNodeList<T> | null;
}

type CloseTest<T> = (first: T, last: T) => boolean;

/**
 * The nodes of one contour, linked both ways: an open chain, or a ring. `end` is the first node and `head` the last one,
 * after which new nodes are added.
 */
export class PathNodeList<T> {
  head: PathListNode<T> | null = null;
  end: PathListNode<T> | null = null;
  length = 0;

  static createNode<T>(value: T): PathListNode<T> {
    return { prev: null, next: null, value, list: null };
  }

  /** Becomes a ring when the last value passes the test as a repetition of the first; the repetition is left out. */
  static create<T>(values: readonly T[] = [], isClosing?: CloseTest<T>): PathNodeList<T> {
    const list = new PathNodeList<T>();
    const closes = values.length > 1 && !!isClosing?.(values[0], values[values.length - 1]);
    for (const value of closes ? values.slice(0, -1) : values) list.insert(PathNodeList.createNode(value));
    if (closes) list.close();
    return list;
  }

  get isClosed(): boolean {
    return !!this.head && !!this.end && this.head.next === this.end && this.end.prev === this.head;
  }

  /** Every node once, from the first to the last. */
  *[Symbol.iterator](): Generator<PathListNode<T>> {
    for (let node = this.end; node; node = node === this.head ? null : node.next) yield node;
  }

  insert(node: PathListNode<T>): PathListNode<T> {
    return this.#link(node, this.head, this.isClosed ? this.end : null, 'head');
  }
  insertNext(reference: PathListNode<T>, node: PathListNode<T>): PathListNode<T> {
    return this.#link(node, reference, reference.next, 'head');
  }
  insertPrev(reference: PathListNode<T>, node: PathListNode<T>): PathListNode<T> {
    return this.#link(node, reference.prev, reference, 'end');
  }

  /** Between the last and the first node of a ring, `side` says which of the two the new node becomes. */
  #link(
    node: PathListNode<T>,
    prev: PathListNode<T> | null,
    next: PathListNode<T> | null,
    side: 'head' | 'end',
  ): PathListNode<T> {
    const isSeam = prev === this.head && next === this.end;
    node.list = this;
    node.prev = prev;
    node.next = next;
    if (prev) prev.next = node;
    if (next) next.prev = node;
    if (!prev || (isSeam && side === 'end')) this.end = node;
    if (!next || (isSeam && side === 'head')) this.head = node;
    this.end ??= node;
    this.head ??= node;
    this.length++;
    return node;
  }

  /** Without `relink` the contour is open where the node was; what lay behind it is no longer part of this list. */
  delete(node: PathListNode<T>, relink = true): void {
    const { prev, next } = node;
    const isOnly = prev === node || (!prev && !next);
    if (this.head === node) this.head = isOnly ? null : prev;
    if (this.end === node) this.end = isOnly ? null : next;
    if (!isOnly) {
      if (prev) prev.next = relink ? next : null;
      if (next) next.prev = relink ? prev : null;
    }
    node.prev = node.next = node.list = null;
    this.length--;
  }

  /** A ring is left at its first node, which is visited once more. */
  forEach(visit: (node: PathListNode<T> | null, index: number) => void): void {
    let index = 0;
    visit(this.end, index++);
    for (let node = this.end?.next; node; node = node.next) {
      visit(node, index++);
      if (node === this.end) return;
    }
  }

  /** The values; a ring repeats its first one at the end. */
  toJSON(): T[] {
    const values: T[] = [];
    this.forEach(node => node && values.push(node.value));
    return values;
  }

  clone(isClosing?: CloseTest<T>): PathNodeList<T> {
    return PathNodeList.create(this.toJSON(), isClosing);
  }

  close(): void {
    if (!this.head || !this.end) return;
    this.end.prev = this.head;
    this.head.next = this.end;
  }

  disconnect(): void {
    if (!this.isClosed) return;
    this.end!.prev = null;
    this.head!.next = null;
  }

  /** Turns a ring so that it begins with the node. */
  beginWith(node: PathListNode<T>): void {
    if (!this.isClosed) return;
    this.end = node;
    this.head = node.prev;
  }

  destroy(): void {
    for (const node of [...this]) node.prev = node.next = node.list = null;
    this.head = this.end = null;
    this.length = 0;
  }

  /** From the last node back. */
  search(matches: (value: T) => boolean): PathListNode<T> | null {
    for (let node = this.head; node; node = node === this.end ? null : node.prev) if (matches(node.value)) return node;
    return null;
  }

  moveToNext(reference: PathListNode<T>, node: PathListNode<T>): void {
    if (node === reference || node === this.head) return;
    this.delete(node);
    this.insertNext(reference, node);
  }
  moveToPrev(reference: PathListNode<T>, node: PathListNode<T>): void {
    if (node === reference || node === this.end) return;
    this.delete(node);
    this.insertPrev(reference, node);
  }
}
