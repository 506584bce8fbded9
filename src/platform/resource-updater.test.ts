// @vitest-environment happy-dom
import path from 'node:path';
import { expect, it, vi } from 'vitest';

it('deletes a package that is not what the service announced', async () => {
  const remove = vi.fn();
  const fileHelper = {
    download: (_: string, file: string) => Promise.resolve(file),
    calculateMd5: (file: string) => Promise.resolve(file.includes('good') ? 'ABC' : 'fff'),
    remove,
  };
  Object.assign(window, { HxApi: { fileHelper, path: path.posix, logger: { emit: () => {} } } });
  const { ResourceUpdater } = await import('./resource-updater');
  const updater = new ResourceUpdater('kvx-l10n', () => '/data/temp');
  const fetched = async (name: string) => {
    const contents = [{ url: `https://x.example/${name}`, name, md5: 'abc' }];
    updater.result = { contents, md5List: ['abc'] } as never;
    return (await updater.download())!;
  };

  expect(await updater.findMismatch(await fetched('good.zip'))).toBeUndefined();
  expect(remove).not.toHaveBeenCalled();
  expect(await updater.findMismatch(await fetched('../bad.zip'))).toEqual({ expected: 'abc', computed: 'fff' });
  expect(remove).toHaveBeenCalledWith('/data/temp/bad.zip');
});
