import { copyFile, link, readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { MODEL_PACKAGES, type ModelInstallation } from '@/protocol/model-packages';
import { holds } from '../files/data-paths';
import { renameWhenFree } from '../files/rename-when-free';
import { hasDigest } from '../files/verified-download';
import { paths } from '../paths';
import { installFolder, recoverFolder } from './install-folder';

/** What a kill has left half done. */
export const recoverModelFiles = (data = paths.data): Promise<unknown> =>
  Promise.all(Object.values(MODEL_PACKAGES).map(({ parts }) => recoverFolder(join(data, parts))));

/** Models that belong together change together. */
export const installModelFiles = async (request: ModelInstallation, data = paths.data): Promise<void> => {
  const { root, parts, files: names } = MODEL_PACKAGES[request.package];
  const target = join(data, parts);
  const isOwn = ({ name, tempPath }: ModelInstallation['files'][number]) =>
    (names as readonly string[]).includes(name) && holds(join(data, root, 'temp'), tempPath);
  if (!request.files.every(isOwn)) throw new Error('These are no files of the package.');
  await installFolder(target, async folder => {
    const fresh = new Set(request.files.map(({ name }) => name));
    for (const name of await readdir(target).catch(() => [])) {
      if (fresh.has(name)) continue;
      const [from, to] = [join(target, name), join(folder, name)];
      // They are large, and stay as they are.
      await link(from, to).catch(() => copyFile(from, to));
    }
    for (const { name, md5, tempPath } of request.files) {
      await renameWhenFree(tempPath, join(folder, name));
      if (!(await hasDigest(join(folder, name), md5))) throw new Error(`"${name}" is not what was fetched.`);
    }
  });
};
