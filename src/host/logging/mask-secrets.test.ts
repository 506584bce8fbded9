/*
 * Feeds lines to `maskSecrets` and compares the whole result, so a rule that masks too much fails
 * as well as one that masks too little.
 */
import { expect, it } from 'vitest';
import { maskSecrets } from './mask-secrets';

// In the first row the password is quoted once and bare once, and both must go. Where a password
// is empty, the texts after it must stay: an empty one may not make the rule take its neighbour.
// The last row has `ut` as the end of longer words, which is no field.
it.each([
  ['M2001 "home net" "pa55word" sent, pa55word', 'M2001 "home net" "***" sent, ***'],
  ["{ wifiPwd : 'a b', other: 1 }", "{ wifiPwd : '***', other: 1 }"],
  ['{"passwd":"x1y2","ut":"token"}', '{"passwd":"***","ut":"***"}'],
  [String.raw`"{\"uToken\":\"abcd\"}"`, String.raw`"{\"uToken\":\"***\"}"`],
  [`M2001 "Ada's phone" "it's me"`, `M2001 "Ada's phone" "***"`],
  [String.raw`{"cmd":"M2001 \"net\" \"pa\\\"ss\""}`, String.raw`{"cmd":"M2001 \"net\" \"***\""}`],
  ['M2001 "open net" "" "kept", "kept"', 'M2001 "open net" "" "kept", "kept"'],
  ['{"user_passwd":"one","passwd":"","next":"kept"}', '{"user_passwd":"***","passwd":"","next":"kept"}'],
  ["passwd: 'abc... 100 more characters", "passwd: '***"],
  ["=> open 'KVXApp://open?data=eyJ0b2'", "=> open 'KVXApp://open?data=***'"],
  [
    "=> nothing opens 'https://a.example/authcb?l=en&ut=4f6&r=x'",
    "=> nothing opens 'https://a.example/authcb?l=en&ut=***&r=x'",
  ],
  [
    '=> did-finish-load /embed-page/?u=https%3A%2F%2Fa.example%2F%3Fut%3D4f6%26uid%3D7',
    '=> did-finish-load /embed-page/?u=https%3A%2F%2Fa.example%2F%3Fut%3D***%26uid%3D7',
  ],
  ['out: "kept", cut: "kept"', 'out: "kept", cut: "kept"'],
])('%s', (line, masked) => expect(maskSecrets(line)).toBe(masked));

it('knows no limit', () => {
  const secrets = Array.from({ length: 9 }, (_, index) => `passwd: "secret-${index}"`);
  expect(maskSecrets(secrets.join())).not.toContain('secret-');
});
