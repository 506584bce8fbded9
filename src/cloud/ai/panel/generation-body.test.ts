/*
 * Checks how a form becomes the body of a commit, and which text is shown when something is
 * missing. Each case changes a few fields of one complete form, so a body differs only by what its
 * case names.
 */
import { expect, it } from 'vitest';
import { buildCommitBody, findMissing, type GenerationForm } from './generation-body';

const form = (changes: Partial<GenerationForm> = {}): GenerationForm => ({
  scene: 'Sorvane',
  style: 'rosette',
  prompt: ' a fox ',
  extraText: '',
  ratio: '3:4',
  count: 1,
  typography: 'round',
  invert: false,
  groupStyle: 'lines',
  image: { url: '', width: 0, height: 0 },
  ...changes,
});
const image = { url: 'https://a/b.png', width: 576, height: 768 };

it('asks for a picture of words as they were typed, in the size of its ratio', () => {
  // The ratio 3:4 times 192 gives 576 by 768. The spaces around the prompt stay: trimming serves
  // the checks, not the body.
  const body = buildCommitBody(form(), false);
  expect(body).toMatchObject({
    width: 576,
    height: 768,
    ratio: '3:4',
    text_prompts: [{ text: ' a fox ' }],
    logo_style: '',
  });
  expect(buildCommitBody(form({ ratio: '1:1' }), true)).toMatchObject({
    width: 1024,
    height: 1024,
    logo_style: 'round',
  });
  // 16 × 192 is 3072 and 9 × 192 is 1728. Several pictures get the seed 0; a single one gets a
  // random seed, so the cases above don't look at it.
  expect(buildCommitBody(form({ ratio: '16:9', count: 2 }), true)).toMatchObject({
    width: 3072,
    height: 1728,
    seed: 0,
  });
  // The extra text has to come second, as its place is all that marks it.
  const mixed = form({ scene: 'ImageTextMix', extraText: 'Ada' });
  expect(buildCommitBody(mixed, false).text_prompts).toEqual([{ text: ' a fox ' }, { text: 'Ada' }]);
});

it('starts from a picture in the picture’s own size', () => {
  // The form says 1:1, but the picture's 576 by 768 wins and comes out as 3:4.
  const face = buildCommitBody(form({ scene: 'FaceSketch', ratio: '1:1', image }), false);
  expect(face).toMatchObject({
    width: 576,
    height: 768,
    ratio: '3:4',
    face_image_path: image.url,
    relief_image_path: '',
  });
  const group = buildCommitBody(form({ scene: 'GroupPortraitToSketch', image }), false);
  expect(group).toMatchObject({ text_prompts: [], sketch_type: 'lines', face_image_path: image.url });
  // A picture of unknown size: each side that is 0 falls back to 1024.
  const relief = form({ scene: 'Relief', invert: true, image: { ...image, width: 0, height: 0 } });
  expect(buildCommitBody(relief, false)).toMatchObject({
    width: 1024,
    height: 1024,
    invert: true,
    face_image_path: '',
  });
});

it.each<[Partial<GenerationForm>, string | undefined]>([
  [{}, undefined],
  [{ prompt: '  ' }, 'generate.valid.no_prompt'],
  [{ scene: 'ImageTextMix', prompt: '' }, 'generate.valid.no_image_prompt'],
  [{ scene: 'ImageTextMix', extraText: ' ' }, 'generate.valid.no_logotext'],
  [{ scene: 'Relief' }, 'generate.valid.no_image'],
  [{ scene: 'FaceSketch', prompt: '', image }, undefined],
])('knows what is missing: %o', (changes, text) => expect(findMissing(form(changes))).toBe(text));
