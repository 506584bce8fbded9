const LEVELS = [255, 165, 127, 76, 38];
const FIRST = [
  '#000000',
  '#ff0000',
  '#ffff00',
  '#00ff00',
  '#00ffff',
  '#0000ff',
  '#ff00ff',
  '#ffffff',
  '#808080',
  '#c0c0c0',
];
const GREYS = [51, 91, 132, 173, 214, 255];

const toHex = (values: readonly number[]) =>
  `#${values.map(value => Math.round(value).toString(16).padStart(2, '0')).join('')}`;

/** The colour of an index: after the plain ones come 24 hues, each in five levels, every other one paler. */
function fromIndex(index: number): string {
  if (index < 10) return FIRST[index] ?? '#000000';
  if (index >= 250) return toHex(Array(3).fill(GREYS[Math.min(index, 255) - 250]));
  const hue = ((Math.floor(index / 10) - 1) * 15) / 60;
  const level = LEVELS[(index % 10) >> 1];
  const low = index % 2 ? level / 2 : 0;
  const channel = (shift: number) => {
    const distance = Math.abs(((hue + shift) % 6) - 3) - 1;
    return low + (level - low) * Math.min(1, Math.max(0, distance));
  };
  return toHex([channel(0), channel(4), channel(2)]);
}

/** Colours below zero are true colours. White stands for whatever is seen on the background: black, on paper. */
export function toRGB(colour: number): string {
  const text = colour < 0 ? `#${(-1 - colour).toString(16).padStart(6, '0')}` : fromIndex(colour);
  return text === '#ffffff' ? '#000000' : text;
}
