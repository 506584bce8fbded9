import type { PathElement } from '../path-element';

/** The nodes that draw a text's letters, by letter: typing builds only what is new. */
export class LetterNodes {
  readonly #nodes = new Map<string, PathElement[]>();

  add(letter: string, node: PathElement): void {
    const others = this.#nodes.get(letter);
    if (others) others.push(node);
    else this.#nodes.set(letter, [node]);
  }

  /** The first that is left: a letter that stays keeps its node, and its place in the drawing. */
  take(letter: string): PathElement | undefined {
    return this.#nodes.get(letter)?.shift();
  }

  destroy(): void {
    for (const nodes of this.#nodes.values()) for (const node of nodes) node.destroy();
    this.#nodes.clear();
  }
}
