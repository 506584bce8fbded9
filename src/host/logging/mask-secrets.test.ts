import { expect, it } from 'vitest';
import { maskSecrets } from './mask-secrets';

it.each([
  ['M2001 "home net" "pa55word" sent, pa55word', 'M2001 "home net" "***" sent, ***'],
  ["{ wifiPwd : 'a b', other: 1 }", "{ wifiPwd : '***', other: 1 }"],
  ['{"passwd":"x1y2","ut":"token"}', '{"passwd":"***","ut":"***"}'],
  [String.raw`"{\"uToken\":\"abcd\"}"`, String.raw`"{\"uToken\":\"***\"}"`],
  ["=> open 'KVXApp://open?data=eyJ0b2'", "=> open 'KVXApp://open?data=***'"],
  ['out: "kept", cut: "kept"', 'out: "kept", cut: "kept"'],
])('%s', (line, masked) => expect(maskSecrets(line)).toBe(masked));

it('knows no limit', () => {
  const secrets = Array.from({ length: 9 }, (_, index) => `passwd: "secret-${index}"`);
  expect(maskSecrets(secrets.join())).not.toContain('secret-');
});
