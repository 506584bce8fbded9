/*
 * Checks that a command survives the way into a link and back, and that unusable links throw.
 */
import { expect, it } from 'vitest';
import { readWebCommand } from './web-command';

/**
 * Percent-encoding leaves only ASCII, as btoa throws above U+00FF.
 */
const link = (text: string) => `KVXApp://open?data=${btoa(encodeURIComponent(text))}`;

it('reads the command of a link', () => {
  const command = { type: 'webCommandOpenProject', url: 'https://a.example/Möbel.kvx', name: 'Möbel ~>?' };
  expect(readWebCommand(link(JSON.stringify(command)))).toEqual(command);
});

it.each(['KVXApp://open', link('no JSON'), link('null'), 'KVXApp://open?data=***'])('refuses %s', text => {
  expect(() => readWebCommand(text)).toThrow();
});
