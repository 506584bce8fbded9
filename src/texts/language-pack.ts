import { appDataPath, makeFilePath } from '@/platform/bridge';
import { logger } from '@/platform/logger';

/** Where the installed language pack is; nothing outside the application. */
export const packFolder = () => (appDataPath ? `${appDataPath}/l10n` : '');

/** One of the pack's JSON files; nothing when it isn't there or can't be read. */
export async function readPackFile(relativePath: string): Promise<Record<string, any> | undefined> {
  const folder = packFolder();
  if (!folder) return undefined;
  try {
    const response = await fetch(makeFilePath(`${folder}/${relativePath}`));
    if (response.status === 404) return undefined;
    if (!response.ok) throw new Error(`Status ${response.status}`);
    const content = (await response.json()) as unknown;
    if (typeof content !== 'object' || content === null || Array.isArray(content)) throw new Error('No text tree');
    return content;
  } catch (error) {
    logger.error('=> loadLocaleMessages', relativePath, error);
    return undefined;
  }
}
