/*
 * Builds the catalogue of garments and bags that can be shown. Each entry joins an id and colours
 * to a function that returns its lines in millimetres when called, so the list itself holds no
 * drawings. Small builders decide which views an entry has and whether a view has a relief, and
 * they take their cuts from shared fits that are spread together with sleeves, necks and pockets.
 * The page and the worker both import this list and refer to a garment by its modelId.
 */
import { drawBag, type BagCut } from './bag-drawing';
import type { GarmentDrawing } from './garment-drawing';
import type { Colour, GarmentColours } from './render-garment';
import { drawTop, type TopCut } from './top-drawing';

export type GarmentSide = 'Front' | 'Back';

/** A product of the catalogue; those that come in sizes or are seen from two sides have several views. */
export interface Garment {
  /** Two digits for its category, three for itself. */
  modelId: string;
  colours: GarmentColours;
  /**
   * Sides and sizes multiply: two sides and six sizes make twelve views. Without either, a garment
   * still has one view.
   */
  sides?: readonly GarmentSide[];
  sizes?: readonly string[];
  /**
   * Has to be spelled as in sizes, because a row is marked as the default by comparing the two.
   */
  defaultSize?: string;
  /**
   * Must give the same lines for the same arguments: the measures are taken from one call and the
   * pictures are rendered from another.
   */
  draw(side: GarmentSide | undefined, size: string | undefined): GarmentDrawing;
  /** Real millimetres for one of the drawing: what children wear is drawn like the others. */
  scale?(size: string | undefined): number;
  /** Of which views the relief is a picture of its own. */
  hasRelief?(side: GarmentSide | undefined): boolean;
}

/**
 * Takes six hex digits without a leading sign: 'f4f1ea' gives 244, 241, 234. Text that is no
 * number at all ends as black, since the shifts turn NaN into 0.
 */
const hex = (text: string): Colour => {
  const value = Number.parseInt(text, 16);
  return [value >> 16, (value >> 8) & 255, value & 255];
};
const colours = (cloth: string, ground: string, panel?: string): GarmentColours => ({
  cloth: hex(cloth),
  ground: hex(ground),
  ...(panel && { panel: hex(panel) }),
});

/**
 * The measures that change with the size. flatLay leaves them out of the cut it accepts, so that
 * an entry cannot fix them for all sizes.
 */
type Fit = Pick<TopCut, 'chest' | 'length' | 'shoulder'>;
/** Half the chest, the length and the shoulders in millimetres. */
const fit = (chest: number, length: number, shoulder: number): Fit => ({ chest, length, shoulder });
const SIZES: Record<string, Fit> = {
  XS: fit(228, 660, 400),
  S: fit(244, 690, 424),
  M: fit(262, 715, 448),
  L: fit(280, 740, 470),
  XL: fit(300, 764, 496),
  XXL: fit(320, 786, 520),
};
/**
 * The keys keep the order in which they are written above, so the views run from XS to XXL.
 */
const LETTERS = Object.keys(SIZES);
/**
 * M is also what flatLay draws for a size that is not in SIZES.
 */
const { M, L } = SIZES as { M: Fit; L: Fit };

/**
 * These are cuts without measures, to be spread after a fit. What is written behind them wins, so
 * a tee followed by sleeve: 'long' gets long sleeves.
 */
const tee = { sleeve: 'short', neck: 'crew' } as const;
const sweater = { sleeve: 'long', neck: 'crew', isRibbed: true } as const;
const hoodie = { sleeve: 'long', neck: 'hood', isRibbed: true, pocket: 'pouch' } as const;
/** Shorter and narrower than those of adults of the same height. */
const CHILD = fit(262, 660, 440);
const WIDE = fit(300, 690, 500);

/** Laid flat, from both sides and in all sizes. */
const flatLay = (modelId: string, cut: Omit<TopCut, keyof Fit>, look: GarmentColours, hasRelief = false): Garment => ({
  modelId,
  colours: look,
  sides: ['Front', 'Back'],
  sizes: LETTERS,
  defaultSize: 'M',
  // All sizes are seen from the same distance.
  draw: (side, size) =>
    drawTop({
      ...cut,
      ...(SIZES[size ?? ''] ?? M),
      isBack: side === 'Back',
      side: cut.sleeve === 'long' ? 1090 : 1000,
    }),
  // A relief is made for the front alone, and only where the entry asks for it.
  hasRelief: side => hasRelief && side === 'Front',
});
/**
 * Both sizes have the same lines; they differ in the real length of a drawn millimetre, which is
 * 0.62 for the small 01005 and 0.74 for the standard one.
 */
const twoSizes = (
  modelId: string,
  cut: TopCut,
  look: GarmentColours,
  [small, standard]: [number, number],
): Garment => ({
  modelId,
  colours: look,
  sizes: ['Small', 'Standard'],
  defaultSize: 'Standard',
  draw: () => drawTop(cut),
  scale: size => (size === 'Small' ? small : standard),
});
/**
 * One view, without side or size. No scale is set here, so a drawn millimetre counts as a real one
 * unless the entry adds its own, as the two cut from CHILD do with 0.7.
 */
const top = (modelId: string, cut: TopCut, look: GarmentColours, hasRelief = false): Garment => ({
  modelId,
  colours: look,
  draw: () => drawTop(cut),
  hasRelief: () => hasRelief,
});
/**
 * Bags have no relief, and their drawing brings no measures, so their rows carry an empty
 * dimension.
 */
const bag = (modelId: string, cut: BagCut, look: GarmentColours): Garment => ({
  modelId,
  colours: look,
  draw: () => drawBag(cut),
});

/**
 * The order matters. The first entry is the one drawn ahead of any request, and the worker takes
 * an entry's position as the seed of its folds, so inserting one changes the seeds of those behind
 * it. Ids must be unique, because the worker takes the first match.
 */
export const garments: readonly Garment[] = [
  flatLay('01001', tee, colours('f4f1ea', 'dfe4dd')),
  flatLay('01002', tee, colours('33475f', 'e2e6ea')),
  flatLay('01003', { ...sweater, isRibbed: false }, colours('ddd8c9', 'e6e4dc'), true),
  flatLay('01004', tee, colours('33343a', 'e4e5e7')),
  twoSizes('01005', { ...CHILD, ...tee }, colours('f0c9c6', 'f3ebe6'), [0.62, 0.74]),
  twoSizes('01006', { ...L, sleeve: 'none', neck: 'scoop' }, colours('eef0f0', 'd9e2e6'), [0.86, 1]),

  top('02001', { ...L, ...tee }, colours('cb5440', 'f0e4d8')),
  top('02002', { ...L, ...tee }, colours('e8b84a', 'dfe8ec')),
  top('02003', { ...L, ...tee }, colours('7f9f85', 'ecebdd')),
  top('02004', { ...L, ...tee }, colours('f6f6f4', 'c6d0cb')),
  top('02005', { ...L, ...tee, isRaglan: true }, colours('f2f2ef', 'dce4ea', '2f4a78')),
  top('02006', { ...L, ...tee, neck: 'v' }, colours('8a4a58', 'eee4e4')),
  top('02007', { ...M, ...tee, isFitted: true, neck: 'scoop' }, colours('e9dcd0', 'dde3dc')),
  top('02008', { ...L, ...tee, pocket: 'chest' }, colours('b9bec4', 'edeae2')),
  top('02009', { ...fit(318, 736, 560), ...tee }, colours('3d4a44', 'dde2da')),
  top('02010', { ...L, ...tee, sleeve: 'long' }, colours('f1eee6', 'd8dfe6')),
  top('02011', { ...L, sleeve: 'none', neck: 'scoop' }, colours('5d7fa3', 'ece7dd')),
  top('02012', { ...L, ...tee, isRaglan: true, sleeve: 'long' }, colours('ecebe6', 'e4dfd6', 'a33f3a')),
  { ...top('02013', { ...CHILD, ...tee }, colours('f2d06b', 'e2e9e4')), scale: () => 0.7 },

  top('03001', { ...WIDE, ...hoodie }, colours('5a6674', 'e4e6ea'), true),
  top('03002', { ...WIDE, ...hoodie }, colours('aebb9c', 'eceade'), true),
  top('03003', { ...WIDE, ...hoodie }, colours('f0eee8', 'd3dad8'), true),
  top('03004', { ...WIDE, ...hoodie }, colours('2f3034', 'e1e2e4'), true),
  top('03005', { ...WIDE, ...hoodie, zip: 'whole' }, colours('8c929b', 'e9e5dc')),
  top('03006', { ...WIDE, ...hoodie }, colours('c9a1a0', 'efe8e4'), true),
  top('03007', { ...WIDE, ...sweater }, colours('d9d3c3', 'dfe4e2'), true),
  top('03008', { ...WIDE, ...sweater }, colours('2e4467', 'e5e8ec'), true),
  top('03009', { ...WIDE, ...sweater, isRaglan: true }, colours('e9e7e1', 'dcdfd8', '76553f')),
  top('03010', { ...WIDE, ...sweater }, colours('7d2f3b', 'eee6e2'), true),
  top('03011', { ...WIDE, ...sweater, neck: 'collar', zip: 'half' }, colours('4d6a5c', 'e7e8df')),
  { ...top('03012', { ...CHILD, ...hoodie }, colours('e3b45a', 'e3e8ec')), scale: () => 0.7 },

  bag('04001', { width: 380, height: 420, handle: 'long' }, colours('e8dfca', 'dfe3dc')),
  bag('04002', { width: 380, height: 420, handle: 'short' }, colours('35363a', 'e6e6e4')),
  bag('04003', { width: 480, height: 360, handle: 'long', radius: 40 }, colours('efece4', 'd3dcd8')),
  bag('04004', { width: 320, height: 360, handle: 'short' }, colours('9fb0a0', 'eeebe1')),
  bag('04005', { width: 360, height: 460, handle: 'cord', radius: 30 }, colours('ddd0b4', 'e2e6e8')),
  bag('04006', { width: 280, height: 200, handle: 'none', radius: 14 }, colours('f0ede6', 'dbd9d2')),
  bag('04007', { width: 360, height: 280, handle: 'long', flap: true, radius: 26 }, colours('6d7f93', 'ebe7df')),
  bag('04008', { width: 440, height: 460, handle: 'long' }, colours('c4694f', 'f0e6dc')),
  bag('04009', { width: 200, height: 130, handle: 'none', radius: 10 }, colours('d8b9b4', 'ebe9e4')),
];
