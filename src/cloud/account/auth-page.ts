import { getDomain, getLocalUToken } from '@/platform/services/environment';
import { getServiceSettings } from '@/platform/services/service-settings';
import { getPassport } from '.';

/** Signs the user in at a page of the maker's. Any other page gets no token. */
export function getAuthCbPage(url: string): string {
  const { domain } = getDomain();
  const { site = {}, accountSites = {} } = getServiceSettings();
  const own = [domain.url, domain.projects, ...Object.values(site), ...(accountSites.prod ?? [])];
  const isOwn = own.some(one => one && URL.canParse(url) && new URL(one).origin === new URL(url).origin);
  const passport = getPassport();
  const token = getLocalUToken();
  if (!token || !isOwn || !passport) return url;
  return `${passport.getUrl('authcb')}&ut=${encodeURIComponent(token)}&r=${encodeURIComponent(url)}`;
}
