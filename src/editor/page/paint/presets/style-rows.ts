/** A style for texts: colours are "#rrggbb", gradients as CSS has them. What isn't named isn't painted. */
export interface StyleRow {
  /**
   * Becomes the end of the preset's id, as in "c-ink" or "g-gold", and drawings refer to that id,
   * so a name in use must not change. It must also be unique over both lists, since the favourites
   * are looked up by name alone.
   */
  name: string;
  /**
   * Needs all six digits: the parser doesn't widen a short form, so "#f00" would be read as
   * 0x000f00, a dark green.
   */
  fill?: string;
  /**
   * Write the angle or the size first, then each stop as a hexadecimal colour, a space and a
   * percentage. A linear gradient without its angle would lose its first stop, because the part
   * before the first comma isn't read as one. If a row has a fill colour too, the gradient decides
   * how it is painted.
   */
  fillGradient?: string;
  /**
   * Shows only together with a width. Without one the stroke is kept in the style but hidden.
   */
  stroke?: string;
  /**
   * Follows the same form as `fillGradient` and needs a width as well. `neon` sets it over a plain
   * fill, `crest` has a gradient for both.
   */
  strokeGradient?: string;
  /** Of the stroke, in points. */
  width?: number;
}

/**
 * Plain fills with a plain outline. Their ids begin with "c-", so moving a row to the other list
 * would change its id. The order here is the order within the group.
 */
export const colors: StyleRow[] = [
  { name: 'ink', fill: '#1a1a1e', stroke: '#ffb703', width: 2 },
  { name: 'chalk', fill: '#ffffff', stroke: '#1a1a1e', width: 2 },
  { name: 'brick', fill: '#c8102e', stroke: '#4d0410', width: 2 },
  { name: 'poppy', fill: '#ff4b3e', stroke: '#7a0c12', width: 2 },
  { name: 'apricot', fill: '#ffb26b', stroke: '#b0470f', width: 2 },
  { name: 'sun', fill: '#ffd23f', stroke: '#1a1a1e', width: 2 },
  { name: 'lemon', fill: '#fff275', stroke: '#e2711d', width: 2 },
  { name: 'lime', fill: '#b8e04a', stroke: '#2d6a1f', width: 2 },
  { name: 'leaf', fill: '#2fa84f', stroke: '#0d3b1a', width: 2 },
  { name: 'pine', fill: '#114b36', stroke: '#ffd9a0', width: 2 },
  { name: 'mint', fill: '#a8f0d4', stroke: '#0f6b5c', width: 2 },
  { name: 'lagoon', fill: '#13b5b1', stroke: '#04363f', width: 2 },
  { name: 'sky', fill: '#7cc8ff', stroke: '#0b3c7a', width: 2 },
  { name: 'cobalt', fill: '#1f5eff', stroke: '#0a1f5c', width: 2 },
  { name: 'navy', fill: '#14213d', stroke: '#fca311', width: 2 },
  { name: 'violet', fill: '#7b4dff', stroke: '#2a0f6b', width: 2 },
  { name: 'plum', fill: '#5a1846', stroke: '#ff9ec7', width: 2 },
  { name: 'blush', fill: '#ffb3c6', stroke: '#a31545', width: 2 },
  { name: 'cocoa', fill: '#b06a3b', stroke: '#3d1f0c', width: 2 },
  { name: 'slate', fill: '#8d99a6', stroke: '#252b33', width: 2 },
];

/**
 * Styles with a gradient in the fill, the stroke or both, whose ids begin with "g-". Two stops
 * close together make a hard edge: `gold` goes from light to dark between 48% and 52%, which looks
 * like a reflection on metal. In radial ones the size comes before "at" and the centre after it:
 * `spot` has its centre at 0.5 and 0.4, and `bubble` gives a single size, so its radius is 0.8 in
 * both directions. `outline-sea` names no fill, so its letters are hollow.
 */
export const gradients: StyleRow[] = [
  {
    name: 'sunset',
    fillGradient: 'linear-gradient(180deg, #ffd166 0%, #ff6b6b 55%, #c9184a 100%)',
    stroke: '#5b1647',
    width: 2,
  },
  {
    name: 'gold',
    fillGradient: 'linear-gradient(180deg, #fff3b0 0%, #e0aa1a 48%, #a66f00 52%, #ffdf6b 100%)',
    stroke: '#6b4a00',
    width: 1.5,
  },
  {
    name: 'chrome',
    fillGradient: 'linear-gradient(180deg, #ffffff 0%, #a9b8c6 46%, #44515f 50%, #dfe8ef 100%)',
    stroke: '#2b3440',
    width: 1.5,
  },
  {
    name: 'copper',
    fillGradient: 'linear-gradient(180deg, #ffd7b8 0%, #c9672e 50%, #7d3211 54%, #f0a06c 100%)',
    stroke: '#4a1d0a',
    width: 1.5,
  },
  {
    name: 'ocean',
    fillGradient: 'linear-gradient(180deg, #90f1ef 0%, #1fa2ff 60%, #0b4f9e 100%)',
    stroke: '#032b43',
    width: 2,
  },
  {
    name: 'aurora',
    fillGradient: 'linear-gradient(90deg, #7bffb2 0%, #35c3ff 50%, #a66bff 100%)',
    stroke: '#10223b',
    width: 2,
  },
  { name: 'candy', fillGradient: 'linear-gradient(90deg, #ff5fa2 0%, #ffa94d 100%)', stroke: '#7a1248', width: 2 },
  { name: 'berry', fillGradient: 'linear-gradient(180deg, #ff8fab 0%, #9d4edd 100%)', stroke: '#2b0a3d', width: 2 },
  { name: 'meadow', fillGradient: 'linear-gradient(180deg, #e9ff70 0%, #38b000 100%)', stroke: '#123d1e', width: 2 },
  {
    name: 'ember',
    fillGradient: 'linear-gradient(180deg, #fff275 0%, #ff7b00 45%, #d00000 100%)',
    stroke: '#2b0600',
    width: 2,
  },
  { name: 'frost', fillGradient: 'linear-gradient(180deg, #ffffff 0%, #bfe6ff 100%)', stroke: '#1d4e89', width: 2 },
  {
    name: 'rainbow',
    fillGradient: 'linear-gradient(90deg, #ff3b3b 0%, #ffc300 33%, #2fbf5b 66%, #3a7bff 100%)',
    stroke: '#1a1a1e',
    width: 2,
  },
  {
    name: 'pearl',
    fillGradient: 'linear-gradient(135deg, #ffffff 0%, #f7d9ff 40%, #d6f0ff 70%, #fff6d9 100%)',
    stroke: '#8a7c9c',
    width: 1,
  },
  { name: 'night', fillGradient: 'linear-gradient(180deg, #3a2e7a 0%, #0b1033 100%)', stroke: '#f6c945', width: 1.5 },
  { name: 'peach', fillGradient: 'linear-gradient(180deg, #ffe5d9 0%, #ff9a8b 100%)', stroke: '#8c2f39', width: 2 },
  {
    name: 'spot',
    fillGradient: 'radial-gradient(60% 60% at 50% 40%, #fff3b0 0%, #ff9f1c 55%, #c1121f 100%)',
    stroke: '#1a1a1e',
    width: 2,
  },
  {
    name: 'glow',
    fillGradient: 'radial-gradient(70% 50% at 50% 50%, #f1ffe7 0%, #3ddc97 60%, #0a6c74 100%)',
    stroke: '#072a2e',
    width: 2,
  },
  {
    name: 'bubble',
    fillGradient: 'radial-gradient(80% at 30% 30%, #e3f4ff 0%, #5aa9ff 60%, #2749c9 100%)',
    stroke: '#101f5c',
    width: 2,
  },
  {
    name: 'neon',
    fill: '#12081f',
    strokeGradient: 'linear-gradient(90deg, #ff2bd6 0%, #7a5cff 50%, #1fe0ff 100%)',
    width: 2.5,
  },
  {
    name: 'hoop',
    fill: '#ffffff',
    strokeGradient: 'linear-gradient(90deg, #ff6b35 0%, #f7c948 50%, #2ec4b6 100%)',
    width: 3,
  },
  {
    name: 'crest',
    fillGradient: 'linear-gradient(180deg, #b3001b 0%, #5c000e 100%)',
    strokeGradient: 'linear-gradient(180deg, #fff3b0 0%, #c38e16 100%)',
    width: 2,
  },
  { name: 'outline-sea', strokeGradient: 'linear-gradient(90deg, #0b4f9e 0%, #13b5b1 100%)', width: 2 },
];

/** Those that are shown first. */
export const tops = [
  'sunset',
  'gold',
  'ink',
  'rainbow',
  'ocean',
  'sun',
  'neon',
  'chrome',
  'poppy',
  'candy',
  'mint',
  'crest',
  'cobalt',
  'night',
  'blush',
];
