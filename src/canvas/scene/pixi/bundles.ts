import { Container } from 'pixi.js';

/** So many neighbours are drawn together: when one of them changes, only these are made anew. */
const SIZE = 500;

class Bundle extends Container {
  constructor() {
    super({ isRenderGroup: true });
  }
}

/** What lies in a container, whether in bundles or not. */
export function unbundled(container: Container): Container[] {
  return container.children.flatMap(child => (child instanceof Bundle ? child.children : child));
}

/** Puts views into a container, in this order and behind its first `ownParts` children; thousands go in as bundles. */
export function placeInBundles(container: Container, ownParts: number, views: readonly Container[]): void {
  if (views.length <= SIZE) {
    placeInOrder(container, ownParts, views);
    dropBundles(container, 0);
    return;
  }
  const bundles = container.children.filter(child => child instanceof Bundle);
  const count = Math.ceil(views.length / SIZE);
  for (let i = bundles.length; i < count; i++) bundles.push(container.addChild(new Bundle()));
  for (let i = 0; i < count; i++) placeInOrder(bundles[i], 0, views.slice(i * SIZE, (i + 1) * SIZE));
  dropBundles(container, count);
}

/** Touches only what stands in a wrong place. */
function placeInOrder(container: Container, start: number, views: readonly Container[]): void {
  views.forEach((view, index) => {
    const place = start + index;
    if (container.children[place] === view) return;
    if (view.parent === container) container.setChildIndex(view, place);
    else container.addChildAt(view, Math.min(place, container.children.length));
  });
}

function dropBundles(container: Container, kept: number): void {
  const bundles = container.children.filter(child => child instanceof Bundle);
  for (const bundle of bundles.slice(kept)) bundle.destroy();
}
