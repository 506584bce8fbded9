/*
 * Checks that a page gets the same script hash with Windows line ends as with plain line feeds.
 */
import { expect, it } from 'vitest';
import { contentPolicy } from './content-policy';

it('lets the scripts of a page run whose lines end as on Windows', () => {
  const page = '<script>\n  const language = 1;\n</script>';
  expect(contentPolicy('view', page)).toContain("'sha256-");
  expect(contentPolicy('view', page.replaceAll('\n', '\r\n'))).toBe(contentPolicy('view', page));
});
