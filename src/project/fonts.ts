import { createFontEnvironment, FontService, type FontBridge, type GroupedFontList } from '@/fonts';
import { postMessageToMain } from '@/platform/view-messages';
import { COMMON_VIEW_EVENT } from '@/protocol/view-events';
import { getBridge } from '@/platform/get-bridge';

let service: FontService | undefined;

/** The view's fonts. The tab bar's page has read the files and hands out the list. */
export function fontManager(): FontService {
  if (service) return service;
  const bridge = getBridge() as FontBridge | undefined;
  const askForList = async (isNew: boolean) => {
    // However long it takes: reading all files here as well would only take longer.
    const list = await postMessageToMain(COMMON_VIEW_EVENT.GetFontList, { isNew }, 0);
    if (!list) throw new Error('The tab bar has no list of fonts.');
    return list as GroupedFontList;
  };
  return (service = new FontService(createFontEnvironment(bridge), bridge && askForList).install());
}
