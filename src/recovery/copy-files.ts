import { appDataPath, fileHelper } from '@/platform/bridge';
import { isSilence, untilBack } from '@/protocol/silent-drives';

/** Unsaved projects, one folder each, below the application data folder. */
export const COPIES = 'temp_project';
/** How long a network drive may be away, in milliseconds. */
const PATIENCE = 30_000;
/** Written to see whether the drive is there. */
const TRIAL = 'trial';

const toPath = (projectId: string, name = ''): string => {
  const parts = [projectId, ...name.split('/')].filter(part => part !== '');
  if (parts.some(part => part === '..' || /[\\/]/.test(part)))
    throw new Error(`No path of a copy: ${projectId}/${name}`);
  return [COPIES, ...parts].join('/');
};

const attempt = async <Value, Fallback>(
  what: string,
  run: () => Value | Promise<Value>,
  fallback: Fallback,
): Promise<Value | Fallback> => {
  if (!fileHelper) return fallback;
  try {
    return await run();
  } catch (error) {
    console.error(`=> project copy: ${what}`, error);
    return fallback;
  }
};

/** What a drive that is away for a moment holds would neither be offered after a crash nor be safe from a new project. */
const ask = <Value>(question: () => Value): Promise<Value> => untilBack(async () => question(), PATIENCE);

const succeeds = (what: string, write: () => unknown): Promise<boolean> =>
  attempt(what, async () => (await write(), true), false);

export const copyFiles = {
  /** True when the file is safely written. */
  write: (projectId: string, name: string, content: string | ArrayBuffer | ArrayBufferView): Promise<boolean> =>
    succeeds('write', () => fileHelper.exactWriteFile(toPath(projectId, name), content)),

  /** The same for the text of a picture, which may be large. */
  writePicture: (projectId: string, name: string, picture: Blob): Promise<boolean> =>
    succeeds('write picture', () => fileHelper.writePictureText(toPath(projectId, name), picture)),

  /** The files of one project or, without an id, the folders of all. */
  list: (projectId?: string): Promise<string[]> =>
    attempt('list', () => ask(() => fileHelper.getCacheFiles(projectId ? toPath(projectId) : COPIES)), []),

  exists: (projectId: string, name = ''): Promise<boolean> =>
    attempt('exists', () => ask(() => fileHelper.exists(copyFiles.fullPath(projectId, name))), false),

  /**
   * Fails when its drive stays away: a project that came back without it would soon be saved without it. A drive that takes
   * files before and after it is there, and has lost this one alone: all else must come back.
   */
  readText: async (projectId: string, name: string): Promise<string | null> => {
    const read = () => fileHelper.read2Str(copyFiles.fullPath(projectId, name));
    const isThere = () => copyFiles.write(projectId, TRIAL, '');
    try {
      return await untilBack(read, PATIENCE);
    } catch (error) {
      console.error('=> project copy: read', error);
      if (!isSilence(error)) return null;
      try {
        if (await isThere()) return await read();
      } catch (silence) {
        if (!isSilence(silence) || (await isThere())) return null;
      }
      throw error;
    }
  },

  fullPath: (projectId: string, name = ''): string => `${appDataPath}/${toPath(projectId, name)}`,

  rename: (projectId: string, name: string, newName: string): Promise<string | null> =>
    attempt('rename', () => fileHelper.rename(copyFiles.fullPath(projectId, name), newName), null),

  remove: (projectId: string): Promise<void | null> =>
    attempt(
      'remove',
      () => {
        // Without an id this would be the folder of all projects.
        if (toPath(projectId) !== COPIES) fileHelper.removeProjectDirSync(COPIES, projectId);
      },
      null,
    ),
};
