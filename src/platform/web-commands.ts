import type { TabRequest } from '@/protocol/tabs';
import { COMMON_VIEW_EVENT, FileType } from '@/protocol/view-events';
import { GTM_SOURCE } from './analytics/sources';
import { getDesignRequests, isWebAddress } from './design-requests';
import { postMessageToMain } from './view-messages';

/** What a web page asks of the application: by a link, or from a frame in which a view shows it. */
export interface WebCommand {
  type: string;
  /** The login of the page's user. */
  token?: string;
  url?: string;
  name?: string;
  makingId?: string | number;
  payload?: Record<string, unknown>;
  certType?: string;
  [field: string]: unknown;
}

/** By what a message is known. `name` comes last: in a command to open a design it is the design's. */
export const getMessageName = (message: any): string =>
  message?.action || message?.eventName || message?.type || message?.name || '';

/** A picture may come from the web or stand in the command, never from this computer. */
export const isPictureFromOutside = (picture: unknown): picture is { url: string } => {
  const { url } = (picture ?? {}) as { url?: unknown };
  return isWebAddress(url) || (typeof url === 'string' && /^data:image\//i.test(url));
};

const fromWeb = { source: GTM_SOURCE.START_BY_URL_SCHEME, type: FileType.OSS };

/** The project tabs that a command asks for, in order; none for an unknown one. */
export async function getTabRequests(command: WebCommand, openTabs: number): Promise<TabRequest[]> {
  const { type, payload, certType } = command;
  switch (type) {
    case 'webCommandOpenProject':
      return getDesignRequests(command, openTabs);
    case 'webCommandOpenUrl':
      return [{ ...fromWeb, payload: { openVivra: true } }];
    case 'webCommandOpenImage':
      return isPictureFromOutside(payload) ? [{ ...fromWeb, payload: { importImage: payload } }] : [];
    case 'webCommandSelectMaterial':
      return [{ ...fromWeb, payload: { selectMaterial: { ...payload } } }];
    case 'webCommandOpenProjectAndImport':
      return [{ source: 'import', type: FileType.OSS, payload: { importPDF: true, certType } }];
    default:
      return [];
  }
}

/** Does what a framed web page asks for, always in tabs of its own. */
export async function runWebCommand(command: WebCommand): Promise<void> {
  const openTabs = (await postMessageToMain(COMMON_VIEW_EVENT.GetProjectTabLength)) ?? 0;
  for (const request of await getTabRequests(command, openTabs))
    await postMessageToMain(COMMON_VIEW_EVENT.PrepareAddNewTab, request);
}
