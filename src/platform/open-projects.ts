import { fileToOpenFile, type OpenFile } from './files/file-names';
import { openFileDialog } from './files/open-file-dialog';
import { logger } from './logger';

/** Finds projects to open. */
export class OpenProjectsManager {
  private static instance: OpenProjectsManager | undefined;

  static getInstance(): OpenProjectsManager {
    return (OpenProjectsManager.instance ??= new OpenProjectsManager());
  }

  /** Without a file it asks the user. Nothing when the user cancels. */
  async addLocalFile(file?: string | File): Promise<OpenFile | undefined> {
    try {
      return fileToOpenFile(file ?? (await openFileDialog(['kvx'])));
    } catch (error) {
      logger.info('=> add local file', error);
      return undefined;
    }
  }
}
