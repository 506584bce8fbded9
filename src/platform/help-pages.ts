import { getServiceSettings } from './services/service-settings';

/**
 * A page of the documentation on the deployment's own site; nothing when it names none. Texts carry example addresses:
 * only their path counts.
 */
export function helpPage(pathOrExample: string): string | undefined {
  const site = getServiceSettings().site?.documentation;
  if (!site || !URL.canParse(site)) return undefined;
  const { pathname, search, hash } = new URL(pathOrExample, site);
  return site.replace(/\/+$/, '') + pathname + search + hash;
}
