import { getServiceSettings } from '@/platform/services/service-settings';

/** A page of the maker's documentation; nothing where the deployment names no site. */
export function helpPage(path: string): string | undefined {
  const site = getServiceSettings().site?.support?.replace(/\/+$/, '');
  return site && site + path;
}
