import { SHELL_ORIGIN } from '@/protocol/shell-page';
import { FileType, MAX_TAB_LENGTH } from '@/protocol/view-events';
import { GTM_SOURCE } from './analytics/sources';
import { logger } from './logger';
import { getMakingFiles } from './services/community';

/** What a web page asks for: one project file, or the files of a published design. */
export interface DesignCommand {
  url?: string;
  name?: string;
  makingId?: string | number;
}

/** Pages outside may only name files of the web, never of this computer: our own pages' addresses lead there, too. */
export const isWebAddress = (url: unknown): url is string => {
  if (typeof url !== 'string' || !URL.canParse(url)) return false;
  const { protocol, hostname } = new URL(url);
  return /^https?:$/.test(protocol) && !`.${hostname}`.endsWith(`.${new URL(SHELL_ORIGIN).hostname}`);
};

/** The project tabs to ask for, one after the other. */
export async function getDesignRequests({ url, name, makingId }: DesignCommand, openTabs: number) {
  const files = makingId ? await getMakingFiles(makingId).catch(noFiles) : [];
  // One more than fits: it lets the tab bar say that there is no room.
  const wanted = files.length > 0 ? files.slice(0, MAX_TAB_LENGTH - openTabs + 1) : [{ url, name }];
  return wanted.map(file => {
    if (!isWebAddress(file.url)) throw new Error('The command names no file of the web.');
    return {
      serializedUrl: JSON.stringify({ name: file.name, file: file.url, path: file.url }),
      source: GTM_SOURCE.START_BY_URL_SCHEME,
      type: FileType.OSS,
    };
  });
}

const noFiles = (error: unknown) => {
  logger.error('getMakingFiles error', error);
  return [];
};
