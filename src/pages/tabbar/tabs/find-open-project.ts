import { postMessageToMain } from '@/platform/view-messages';
import { PROJECT_VIEW_EVENT } from '@/protocol/view-events';
import { findAliases } from './find-aliases';
import { isSameProject } from './same-project';
import type { SerializedProject, TabRecord } from './tab-record';

/** Milliseconds. Nobody waits for a page that is busy. */
const ANSWER_LIMIT = 1000;

/**
 * Thirty sticks may each have a "keyring.kvx", one after the other at the same place: whoever opens the next one wants
 * to see that. A page that only begins reads what is there now.
 */
async function hasOtherFile({ id, status }: TabRecord): Promise<boolean> {
  if (status !== 'loaded' && status !== 'isProcessing') return false;
  const answer = postMessageToMain(PROJECT_VIEW_EVENT.HasOtherContent, { projectId: id }, ANSWER_LIMIT);
  return (await answer.catch(() => false)) === true;
}

/** The tab that shows a project already. A file may also be wanted in a tab of its own. */
export async function findOpenProject(
  tabs: () => readonly TabRecord[],
  { path, cloudProjectId }: SerializedProject,
  wantsOwnTab = false,
): Promise<TabRecord | undefined> {
  const isWebAddress = /^https?:\/\//i.test(path ?? '');
  if (wantsOwnTab && !isWebAddress) return undefined;
  const outdated = new Set<string>();
  const find = (aliases: (string | undefined)[] = []) =>
    tabs().find(
      ({ id, url }) => !outdated.has(id) && (isSameProject(url, path ?? cloudProjectId) || aliases.includes(url)),
    );
  if (!path || isWebAddress) return find();
  const urls = tabs().map(({ url }) => url);
  const aliases = find() ? [] : await findAliases(path, urls);
  for (;;) {
    const known = find(aliases);
    if (!known || !(await hasOtherFile(known))) return known;
    outdated.add(known.id);
  }
}
