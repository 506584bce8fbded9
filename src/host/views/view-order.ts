import type { Bounds } from '@/protocol/shell-page';

/** From the back to the front. */
const LAYERS = [
  /** Home, projects and embedded web pages. */
  'page',
  /** Windows that float over them, such as a machine's camera. */
  'floating',
  /** The tab bar's strip. */
  'strip',
  'messages',
  /** The tab bar with its questions, settings and guides, over the whole window. */
  'dialogs',
  /** Launch screen, agreement, process manager. */
  'screen',
] as const;
export type Layer = (typeof LAYERS)[number];
const LAYER_HEIGHT = 1_000_000;

export interface PlacedView {
  layer: Layer;
  /** Within a layer, the view that was raised last lies in front. */
  raised: number;
  bounds: Bounds;
  isVisible: boolean;
}

export interface Place {
  level: number;
  /** Nobody sees it, so it gets no keys, no focus and no clicks. */
  isCovered: boolean;
}

const covers = (front: Bounds, { x, y, width, height }: Bounds) =>
  front.x <= x && front.y <= y && front.x + front.width >= x + width && front.y + front.height >= y + height;

/** Decides, alone, which view lies in front of which, and which ones others cover. */
export function orderViews<View extends PlacedView>(views: Iterable<View>): Map<View, Place> {
  const levelOf = ({ layer, raised }: View) => LAYERS.indexOf(layer) * LAYER_HEIGHT + raised;
  const isSeen = ({ isVisible, bounds }: View) => isVisible && bounds.width > 0 && bounds.height > 0;
  const fromFront = [...views].sort((one, other) => levelOf(other) - levelOf(one));
  return new Map(
    fromFront.map((view, index) => {
      const isCovered = fromFront.slice(0, index).some(front => isSeen(front) && covers(front.bounds, view.bounds));
      return [view, { level: levelOf(view), isCovered: isCovered || !isSeen(view) }];
    }),
  );
}

/** They leave the keyboard to the others, unless they have the whole window for themselves. */
const ASIDE: readonly Layer[] = ['strip', 'messages'];

/** Of all views that can be reached, the one that has come last has the keyboard. */
export function findFront<View extends PlacedView>(places: ReadonlyMap<View, Place>): View | undefined {
  const reached = [...places].flatMap(([view, { isCovered }]) => (isCovered ? [] : view));
  const asking = reached.filter(({ layer }) => !ASIDE.includes(layer));
  return (asking.length ? asking : reached).sort((one, other) => other.raised - one.raised)[0];
}
