/** The ready shapes. The build draws their files after this list. */
export const shapeType = [
  ...['basic', 'border', 'plant', 'animal', 'embossment'],
  ...['festival', 'pattern', 'parts', 'other'],
] as const as readonly ShapeCategory[];

/**
 * Each name must stand in `shapeType`, too. The cast there keeps the compiler from noticing a
 * missing one, and both maps would then lack a category that their type promises.
 */
export type ShapeCategory =
  'basic' | 'border' | 'plant' | 'animal' | 'embossment' | 'festival' | 'pattern' | 'parts' | 'other';

export interface Shape {
  /** Without its ending. */
  name: string;
  /** Below the page's own address. */
  file: string;
  /** Null for those that are named by words. */
  fileIndex: number | null;
  /** 1: it comes in the size in which it is drawn; else 40 mm wide. */
  isOriginSize: 0 | 1;
}

/** Another one for other drawings, so that no old copy is shown. */
const VERSION = '?time=1713508854610';
/**
 * Numbered shapes lead each list, so plant shows plant-1 to plant-8. The category without numbers
 * shows its first eight words, airplane to bow-and-arrow.
 */
const SHOWN_FIRST = 8;

/**
 * Both ends belong to the range. The prefix replaces the category in the shape's name, but not in
 * its folder.
 */
type Numbers = readonly [first: number, last: number, prefix?: string][];
/**
 * Numbers between the ranges have no shape: festival leaves out 16 and 70 to 99, so its ranges
 * give 15 + 53 + 21 = 89 shapes, and its 31 words make that 120. An empty list means that the
 * category has words only.
 */
const NUMBERS: Record<ShapeCategory, Numbers> = {
  basic: [[1, 32]],
  border: [
    [1, 40],
    [501, 559, 'round'],
  ],
  plant: [[1, 73]],
  animal: [[1, 44]],
  embossment: [[1, 38]],
  festival: [
    [1, 15],
    [17, 69],
    [100, 120],
  ],
  pattern: [[1, 40]],
  parts: [[1, 46]],
  other: [],
};

/** Also their names in the set of pictures from which they are made. */
const SHAPE_WORDS: Partial<Record<ShapeCategory, readonly string[]>> = {
  plant: [
    ...['avocado', 'banana', 'beans', 'bell-pepper', 'blossom', 'blueberries', 'bouquet', 'broccoli'],
    ...['brown-mushroom', 'cactus', 'carrot', 'cherries', 'cherry-blossom', 'chestnut', 'coconut', 'cucumber'],
    ...['deciduous-tree', 'ear-of-corn', 'eggplant', 'evergreen-tree', 'fallen-leaf', 'four-leaf-clover', 'garlic'],
    ...['grapes', 'green-apple', 'herb', 'hibiscus', 'hot-pepper', 'hyacinth', 'kiwi-fruit', 'leafy-green', 'lemon'],
    ...['lime', 'lotus', 'mango', 'maple-leaf', 'melon', 'mushroom', 'olive', 'onion', 'pea-pod', 'peach', 'peanuts'],
    ...['pear', 'pineapple', 'potted-plant', 'red-apple', 'rose', 'rosette', 'seedling', 'shamrock', 'sheaf-of-rice'],
    ...['strawberry', 'sunflower', 'tangerine', 'tomato', 'tulip', 'watermelon'],
  ],
  animal: [
    ...['ant', 'baby-chick', 'badger', 'beaver', 'beetle', 'bison', 'black-cat', 'blackbird', 'blowfish', 'boar'],
    ...['camel', 'cat-face', 'chicken', 'chipmunk', 'cow-face', 'crocodile', 'dodo', 'donkey', 'dove', 'dragon-face'],
    ...['ewe', 'goat', 'goose', 'gorilla', 'hamster', 'hatching-chick', 'hippopotamus', 'jellyfish', 'kangaroo'],
    ...['lizard', 'llama', 'lobster', 'moose', 'otter', 'ox', 'paw-prints', 'peacock', 'phoenix-bird', 'pig-face'],
    ...['polar-bear', 'poodle', 'rabbit-face', 'raccoon', 'ram', 'rhinoceros', 'scorpion', 'spiral-shell', 't-rex'],
    ...['tropical-fish', 'zebra'],
  ],
  festival: [
    ...['balloon', 'bell', 'birthday-cake', 'bottle-with-popping-cork', 'candle', 'candy', 'carousel-horse'],
    ...['christmas-tree', 'circus-tent', 'clinking-glasses', 'crown', 'cupcake', 'diya-lamp', 'ferris-wheel'],
    ...['firecracker', 'glowing-star', 'jack-o-lantern', 'kite', 'lollipop', 'magic-wand', 'mirror-ball'],
    ...['nesting-dolls', 'party-popper', 'red-paper-lantern', 'ribbon', 'sled', 'snowman', 'teddy-bear', 'top-hat'],
    ...['wedding', 'wrapped-gift'],
  ],
  other: [
    ...['airplane', 'alarm-clock', 'anchor', 'axe', 'backpack', 'balance-scale', 'bicycle', 'bow-and-arrow', 'camera'],
    ...['castle', 'compass', 'crossed-swords', 'desert-island', 'fire', 'fork-and-knife', 'gem-stone'],
    ...['graduation-cap', 'guitar', 'hammer', 'headphone', 'helicopter', 'high-heeled-shoe', 'hot-beverage'],
    ...['hourglass-done', 'key', 'light-bulb', 'locomotive', 'magnet', 'microphone', 'motorcycle', 'musical-note'],
    ...['musical-notes', 'paintbrush', 'puzzle-piece', 'racing-car', 'rocket', 'sailboat', 'saxophone', 'scissors'],
    ...['ship', 'skateboard', 'soccer-ball', 'sun', 'sunglasses', 'teapot', 'telescope', 'tractor', 'umbrella'],
    ...['violin', 'watch', 'wheel', 'wrench'],
  ],
};

/**
 * Builds the names and paths of a category, the numbered shapes first and then the words. The
 * range `[501, 559, 'round']` of border starts with the name round-501 and the path
 * svg-shapes/2-border/round-501.svg, followed by the version.
 */
function listShapes(category: ShapeCategory): Shape[] {
  const isPart = category === 'parts';
  const ending = category === 'embossment' ? 'png' : 'svg';
  // The folder's number is the place of the category in `shapeType`, counted from 1: embossment is
  // the fifth, so its files lie in 5-embossment. Moving or inserting a category there changes the
  // paths of those behind it.
  const shape = (name: string, fileIndex: number | null): Shape => ({
    name,
    file: `svg-shapes/${shapeType.indexOf(category) + 1}-${category}/${name}.${ending}${VERSION}`,
    fileIndex,
    isOriginSize: isPart ? 1 : 0,
  });
  // `fileIndex` is the number in the name, not the place in the list: 17 to 69 gives 69 - 17 + 1 =
  // 53 shapes, of which the first has index 17 although it is the sixteenth of festival. Only
  // parts get the ending "-original".
  const numbered = NUMBERS[category].flatMap(([first, last, prefix = category]) =>
    Array.from({ length: last - first + 1 }, (_, i) =>
      shape(`${prefix}-${first + i}${isPart ? '-original' : ''}`, first + i),
    ),
  );
  // Words get the category in front, as in plant-avocado; categories without words add nothing.
  return [...numbered, ...(SHAPE_WORDS[category] ?? []).map(word => shape(`${category}-${word}`, null))];
}

/**
 * The cast is needed because `Object.fromEntries` forgets which keys there are. It holds as long
 * as `shapeType` names every category.
 */
const byCategory = (list: (category: ShapeCategory) => Shape[]) =>
  Object.fromEntries(shapeType.map(category => [category, list(category)])) as Record<ShapeCategory, Shape[]>;

/**
 * Built once, when the module is loaded. The short lists below are cut from these and share their
 * shape objects, so a change to one shape would show in both maps.
 */
export const allShapeMap = byCategory(listShapes);
/** What each category shows before it is opened. */
export const defaultShapeMap = byCategory(category => allShapeMap[category].slice(0, SHOWN_FIRST));
