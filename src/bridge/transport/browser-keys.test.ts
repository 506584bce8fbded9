import { expect, it } from 'vitest';
import { isBrowserKey } from './browser-keys';

const press = (keys: string, isMac = false) => {
  const [key, ...held] = keys.split(' ').reverse() as [string, ...string[]];
  const [altKey, ctrlKey, metaKey, shiftKey] = ['Alt', 'Control', 'Meta', 'Shift'].map(name => held.includes(name));
  return isBrowserKey({ key, code: '', altKey, ctrlKey, metaKey, shiftKey }, isMac);
};

it.each([
  'F5',
  'Control F5',
  'Shift F5',
  'Control F4',
  'Control w',
  'Control Shift W',
  'Control Shift Delete',
  'Control Shift C',
  'Shift Escape',
  'Alt ArrowLeft',
  'Meta r',
])('keeps %s from the browser', keys => expect(press(keys)).toBe(true));

it.each([
  'Control c',
  'Control v',
  'Control a',
  'Control Shift Z',
  'Control Shift V',
  'Escape',
  'Delete',
  'Control Delete',
  'Alt F4',
  'F11',
  'F2',
  'w',
  'Shift ArrowLeft',
])('leaves %s alone', keys => expect(press(keys)).toBe(false));

it.each([
  ['Russian', 'ц', 'KeyW', true],
  ['Hebrew', 'ר', 'KeyR', true],
  ['Russian', 'с', 'KeyC', false],
  ['French', 'z', 'KeyW', false],
  ['French', 'w', 'KeyZ', true],
])('knows what a %s keyboard means by %s', (_layout, key, code, isKept) =>
  expect(isBrowserKey({ key, code, altKey: false, ctrlKey: true, metaKey: false, shiftKey: false })).toBe(isKept),
);

it.each([
  ['Alt ArrowLeft', false],
  ['Alt Shift ArrowRight', false],
  ['Control e', false],
  ['Meta r', true],
  ['Meta Shift W', true],
])('leaves the keys for texts alone on a Mac: %s', (keys, isKept) => expect(press(keys, true)).toBe(isKept));
