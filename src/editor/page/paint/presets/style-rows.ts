/**
 * Styles for texts. A row without gradients: id, file, fill, stroke. With them: id, file, fill, stroke, width of the
 * stroke in points, gradient of the fill, gradient of the stroke.
 */
export type ColourRow = [id: string, file: string, fill: string, stroke: string];
export type GradientRow = [
  id: string,
  file: string,
  fill: string,
  stroke: string,
  width: string,
  fillGradient: string,
  strokeGradient?: string,
];

export const colors: ColourRow[] = [
  ['c-ink', 'ink', '#1a1a1e', '#ffb703'],
  ['c-chalk', 'chalk', '#ffffff', '#1a1a1e'],
  ['c-brick', 'brick', '#c8102e', '#4d0410'],
  ['c-poppy', 'poppy', '#ff4b3e', '#7a0c12'],
  ['c-apricot', 'apricot', '#ffb26b', '#b0470f'],
  ['c-sun', 'sun', '#ffd23f', '#1a1a1e'],
  ['c-lemon', 'lemon', '#fff275', '#e2711d'],
  ['c-lime', 'lime', '#b8e04a', '#2d6a1f'],
  ['c-leaf', 'leaf', '#2fa84f', '#0d3b1a'],
  ['c-pine', 'pine', '#114b36', '#ffd9a0'],
  ['c-mint', 'mint', '#a8f0d4', '#0f6b5c'],
  ['c-lagoon', 'lagoon', '#13b5b1', '#04363f'],
  ['c-sky', 'sky', '#7cc8ff', '#0b3c7a'],
  ['c-cobalt', 'cobalt', '#1f5eff', '#0a1f5c'],
  ['c-navy', 'navy', '#14213d', '#fca311'],
  ['c-violet', 'violet', '#7b4dff', '#2a0f6b'],
  ['c-plum', 'plum', '#5a1846', '#ff9ec7'],
  ['c-blush', 'blush', '#ffb3c6', '#a31545'],
  ['c-cocoa', 'cocoa', '#b06a3b', '#3d1f0c'],
  ['c-slate', 'slate', '#8d99a6', '#252b33'],
];

export const gradients: GradientRow[] = [
  ['g-sunset', 'sunset', '', '#5b1647', '2', 'linear-gradient(180deg, #ffd166 0%, #ff6b6b 55%, #c9184a 100%)'],
  [
    'g-gold',
    'gold',
    '',
    '#6b4a00',
    '1.5',
    'linear-gradient(180deg, #fff3b0 0%, #e0aa1a 48%, #a66f00 52%, #ffdf6b 100%)',
  ],
  [
    ...(['g-chrome', 'chrome', '', '#2b3440', '1.5'] as const),
    'linear-gradient(180deg, #ffffff 0%, #a9b8c6 46%, #44515f 50%, #dfe8ef 100%)',
  ],
  [
    'g-copper',
    'copper',
    '',
    '#4a1d0a',
    '1.5',
    'linear-gradient(180deg, #ffd7b8 0%, #c9672e 50%, #7d3211 54%, #f0a06c 100%)',
  ],
  ['g-ocean', 'ocean', '', '#032b43', '2', 'linear-gradient(180deg, #90f1ef 0%, #1fa2ff 60%, #0b4f9e 100%)'],
  ['g-aurora', 'aurora', '', '#10223b', '2', 'linear-gradient(90deg, #7bffb2 0%, #35c3ff 50%, #a66bff 100%)'],
  ['g-candy', 'candy', '', '#7a1248', '2', 'linear-gradient(90deg, #ff5fa2 0%, #ffa94d 100%)'],
  ['g-berry', 'berry', '', '#2b0a3d', '2', 'linear-gradient(180deg, #ff8fab 0%, #9d4edd 100%)'],
  ['g-meadow', 'meadow', '', '#123d1e', '2', 'linear-gradient(180deg, #e9ff70 0%, #38b000 100%)'],
  ['g-ember', 'ember', '', '#2b0600', '2', 'linear-gradient(180deg, #fff275 0%, #ff7b00 45%, #d00000 100%)'],
  ['g-frost', 'frost', '', '#1d4e89', '2', 'linear-gradient(180deg, #ffffff 0%, #bfe6ff 100%)'],
  [
    'g-rainbow',
    'rainbow',
    '',
    '#1a1a1e',
    '2',
    'linear-gradient(90deg, #ff3b3b 0%, #ffc300 33%, #2fbf5b 66%, #3a7bff 100%)',
  ],
  [
    'g-pearl',
    'pearl',
    '',
    '#8a7c9c',
    '1',
    'linear-gradient(135deg, #ffffff 0%, #f7d9ff 40%, #d6f0ff 70%, #fff6d9 100%)',
  ],
  ['g-night', 'night', '', '#f6c945', '1.5', 'linear-gradient(180deg, #3a2e7a 0%, #0b1033 100%)'],
  ['g-peach', 'peach', '', '#8c2f39', '2', 'linear-gradient(180deg, #ffe5d9 0%, #ff9a8b 100%)'],
  ['g-spot', 'spot', '', '#1a1a1e', '2', 'radial-gradient(60% 60% at 50% 40%, #fff3b0 0%, #ff9f1c 55%, #c1121f 100%)'],
  ['g-glow', 'glow', '', '#072a2e', '2', 'radial-gradient(70% 50% at 50% 50%, #f1ffe7 0%, #3ddc97 60%, #0a6c74 100%)'],
  ['g-bubble', 'bubble', '', '#101f5c', '2', 'radial-gradient(80% at 30% 30%, #e3f4ff 0%, #5aa9ff 60%, #2749c9 100%)'],
  [
    ...(['g-neon', 'neon', '#12081f', '', '2.5', ''] as const),
    'linear-gradient(90deg, #ff2bd6 0%, #7a5cff 50%, #1fe0ff 100%)',
  ],
  [
    ...(['g-hoop', 'hoop', '#ffffff', '', '3', ''] as const),
    'linear-gradient(90deg, #ff6b35 0%, #f7c948 50%, #2ec4b6 100%)',
  ],
  [
    ...(['g-crest', 'crest', '', '', '2', 'linear-gradient(180deg, #b3001b 0%, #5c000e 100%)'] as const),
    'linear-gradient(180deg, #fff3b0 0%, #c38e16 100%)',
  ],
  ['g-outline-sea', 'outline-sea', '', '', '2', '', 'linear-gradient(90deg, #0b4f9e 0%, #13b5b1 100%)'],
];

/** Those that are shown first, by file. */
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
