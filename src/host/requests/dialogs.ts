import { basename, extname } from 'node:path';
import type { DialogFilter } from '@/protocol/host-channels';
import type { AppManager } from '../app-manager';
import { askOthers } from '../files/user-files';
import { toBytes } from '../files/write-file';
import type { ChannelHandlers, RequestHandlers } from '../request-server';

const images: DialogFilter[] = [{ name: 'Images', extensions: ['jpg', 'png', 'gif'] }];

/** The dialog proposes this name; its ending tells the kind of file. */
const nameFor = (path = 'untitled', [filter]: DialogFilter[]) => {
  const name = basename(path) || 'untitled';
  const extension = filter?.extensions[0];
  return extname(name) || !extension || extension === '*' ? name : `${name}.${extension}`;
};

/**
 * Some systems let the user type a name without its ending, and such a file couldn't be opened again. Gives the name that it
 * has in the end: never another file's, since nobody has agreed to replace that one.
 */
const addEnding = async (path: string, ending: string, isWritten: boolean): Promise<string> => {
  if (!ending || extname(path).toLowerCase() === ending.toLowerCase()) return path;
  try {
    let whole = path + ending;
    for (let count = 1; await askOthers('exists', whole); count++) whole = `${path} (${count})${ending}`;
    if (isWritten) await askOthers('rename', path, whole);
    return whole;
  } catch (error) {
    console.warn('=> a file stays without its ending', error);
    return path;
  }
};

const accepted = (filters: DialogFilter[] = []) => {
  const extensions = filters.flatMap(filter => filter.extensions);
  return extensions.includes('*') ? '' : extensions.map(extension => `.${extension}`).join(',');
};

export const fileHandlers = ({ shell }: AppManager): RequestHandlers => ({
  PATH_OF_FILE: ({ viewId }, name) => shell.pathOfFile(viewId, String(name)),
});

export const dialogRequests = ({ shell, server }: AppManager): ChannelHandlers => ({
  async OPEN_FILE_DIALOG(_, { filters, properties = [] } = {}) {
    const filePaths = await shell.pickFiles({
      accept: accepted(filters),
      multiple: properties.includes('multiSelections'),
      folder: properties.includes('openDirectory') && !properties.includes('openFile'),
    });
    // What the user has chosen, pages may show.
    await Promise.all(filePaths.map(path => server.places.addChosen(path)));
    return { canceled: filePaths.length === 0, filePaths };
  },
  async OPEN_SAVE_DIALOG(_, { defaultPath, filters = images, contentFile, content, encoding } = {}) {
    const name = nameFor(defaultPath, filters);
    const offer = server.shellPage.offerDownload({
      name,
      file: contentFile,
      content: content === undefined ? undefined : toBytes(content, encoding),
    });
    try {
      const chosen = await shell.saveFile(offer.url, name);
      if (!chosen) return { canceled: true };
      const isWritten = Boolean(contentFile) || content !== undefined;
      // Without content of its own the dialog has left an empty file.
      if (!isWritten) await askOthers('unlink', chosen).catch(error => console.warn('=> an empty file stays', error));
      return { canceled: false, filePath: await addEnding(chosen, extname(name), isWritten) };
    } finally {
      offer.end();
    }
  },
});
