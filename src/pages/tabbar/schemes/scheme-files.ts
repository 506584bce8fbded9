import { ListFile } from '@/platform/files/list-file';
import { saveFile } from '@/platform/files/save-file';
import { logger } from '@/platform/logger';
import type { ParamScheme } from '@/protocol/param-scheme';

const copy = new ListFile<ParamScheme>('process_param.json', 'MY_PROCESSING_TYPE_DATA');

/** Schemes of earlier versions, or a copy of all local ones. */
export const readSchemeFile = (): Promise<ParamScheme[]> => copy.read();

/** The database is the truth: a copy that can't be written now is written with the next change. */
export async function writeSchemeFile(list: ParamScheme[]): Promise<void> {
  await copy.write(list).catch((error: unknown) => logger.error('=> copy of the schemes', error));
}

/** It has no folder, so the user is asked. */
function proposeName(now = new Date()): string {
  const parts = [now.getMonth() + 1, now.getDate(), now.getHours(), now.getMinutes(), now.getSeconds()];
  return `${[now.getFullYear(), ...parts.map(part => String(part).padStart(2, '0'))].join('-')}.json`;
}

/** Hands schemes to the user as a file of their own. */
export async function exportSchemeFile(list: ParamScheme[]): Promise<void> {
  const filters = [{ name: 'processParam', extensions: ['json'] }];
  await saveFile(proposeName(), JSON.stringify(list), false, { filters });
}
