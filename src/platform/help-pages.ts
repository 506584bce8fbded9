import { getServiceSettings } from './services/service-settings';

/**
 * A page of the maker's documentation, on the deployment's own site; nothing when it names none. Texts carry example
 * addresses: only their path counts.
 */
export function helpPage(pathOrExample: string): string | undefined {
  const site = getServiceSettings().site?.support?.replace(/\/+$/, '');
  if (!site || !/^(\/|https?:)/.test(pathOrExample) || !URL.canParse(pathOrExample, site)) return undefined;
  const { pathname, search, hash } = new URL(pathOrExample, site);
  return site + pathname + search + hash;
}
