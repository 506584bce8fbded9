import { expect, it } from 'vitest';
import { findOpenArgument, hasSchemeUrl, isProjectFile, parseE2EArguments, switchValue } from './start-arguments';

it('tells switches from what is to be opened', () => {
  const args = ['--headless', '--open-file=/tmp/a.kvx', '/tmp/b.kvx', '--open-file=/tmp/c.kvx', '--inspect=0'];
  expect(parseE2EArguments(args)).toEqual({
    forceShowPrivacyProtocol: false,
    inspect: true,
    schemeUrl: '',
    filePath: '/tmp/c.kvx',
  });
  expect(findOpenArgument(args)).toBe('/tmp/b.kvx');
  expect(findOpenArgument(args.slice(0, 2))).toBeUndefined();
  expect(switchValue('--open-file', args)).toBe('/tmp/c.kvx');
});

it('knows links in any case and project files in small letters only', () => {
  expect(hasSchemeUrl('kvxapp://open')).toBe(true);
  expect(hasSchemeUrl('kvxapp.kvx')).toBe(false);
  expect(isProjectFile('/a/b.kvx')).toBe(true);
  expect(isProjectFile('/a/b.KVX')).toBe(false);
});
