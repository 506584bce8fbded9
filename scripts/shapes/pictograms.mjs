// Animals, fruits and things of every day, from an open set of pictures.
import { createRequire } from 'node:module';
import { path, union } from './region.mjs';

const SET = '@iconify-json/fluent-emoji-high-contrast';
/**
 * An ES module has no require of its own; this one reads the JSON files of the set while the
 * module loads, so a missing package fails at import.
 */
const require = createRequire(import.meta.url);
const { icons } = require(`${SET}/icons.json`);
const { name, author, license } = require(`${SET}/info.json`);

export const pictogram = id => {
  // Paths inside these elements clip or define and would otherwise be taken for drawn shapes. The
  // \1 ties the closing tag to the opening one. An id that is not in the set throws here.
  const drawn = icons[id].body.replace(/<(clipPath|mask|defs)[^]*?<\/\1>/g, '');
  // Reads path elements alone; circles and other shapes are passed over. The space before d keeps
  // id="..." from matching, and a path without d throws. The fill rule decides whether inner
  // outlines become holes.
  return union(
    [...drawn.matchAll(/<path([^>]*)>/g)].map(([, attributes]) =>
      path(/ d="([^"]+)"/.exec(attributes)[1], /evenodd/.test(attributes) ? 'EvenOdd' : 'NonZero'),
    ),
  );
};

/** Those that are known by numbers. */
export const ANIMALS = [
  'cat',
  'dog',
  'horse',
  'butterfly',
  'rabbit',
  'deer',
  'bear',
  'elephant',
  'fox',
  'bird',
  'turtle',
  'penguin',
  'dolphin',
  'honeybee',
  'snail',
  'dragon',
  'unicorn',
  'giraffe',
  'koala',
  'panda',
  'octopus',
  'swan',
  'eagle',
  'whale',
  'hedgehog',
  'lady-beetle',
  'wolf',
  'frog',
  'mouse',
  'pig',
  'cow',
  'rooster',
  'duck',
  'flamingo',
  'parrot',
  'seal',
  'shark',
  'spider',
  'snake',
  'tiger',
  'monkey',
  'fish',
  'crab',
  'horse-face',
];

/**
 * Title and author come from the set, but the terms are written out here, so a set under another
 * licence needs another text.
 */
export const notice = `Some of these shapes are made from "${name}" by ${author.name}, ${author.url}

${license.title} License

Copyright (c) ${author.name}

Permission is hereby granted, free of charge, to any person obtaining a copy of this software and associated documentation files (the "Software"), to deal in the Software without restriction, including without limitation the rights to use, copy, modify, merge, publish, distribute, sublicense, and/or sell copies of the Software, and to permit persons to whom the Software is furnished to do so, subject to the following conditions:

The above copyright notice and this permission notice shall be included in all copies or substantial portions of the Software.

THE SOFTWARE IS PROVIDED "AS IS", WITHOUT WARRANTY OF ANY KIND, EXPRESS OR IMPLIED, INCLUDING BUT NOT LIMITED TO THE WARRANTIES OF MERCHANTABILITY, FITNESS FOR A PARTICULAR PURPOSE AND NONINFRINGEMENT. IN NO EVENT SHALL THE AUTHORS OR COPYRIGHT HOLDERS BE LIABLE FOR ANY CLAIM, DAMAGES OR OTHER LIABILITY, WHETHER IN AN ACTION OF CONTRACT, TORT OR OTHERWISE, ARISING FROM, OUT OF OR IN CONNECTION WITH THE SOFTWARE OR THE USE OR OTHER DEALINGS IN THE SOFTWARE.
`;
