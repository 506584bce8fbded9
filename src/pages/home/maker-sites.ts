import { getDomain } from '@/platform/services/environment';
import { getServiceSettings } from '@/platform/services/service-settings';
import { addParamsToUrl } from '@/platform/url';

/** By these the maker's sites know which control led a visitor to them. */
const ENTRY_POINTS = {
  button: 'k7Qm2vRx',
  moreClick: 'T4wbN9ce',
  case: 'p3XzL8hd',
  pointClick: 'Ju6sF1ya',
} as const;

const trimEnd = (address = '') => address.replace(/\/+$/, '');

/** Adds where the visitor comes from. */
export const trackedAddress = (address: string, medium: keyof typeof ENTRY_POINTS): string =>
  addParamsToUrl(address, {
    utm_source: 'kvx',
    utm_medium: medium,
    _channel_track_key: ENTRY_POINTS[medium],
  });

/** A place below the maker's short links; empty where the deployment names none. */
export const shortLink = (path: string): string => {
  const base = trimEnd(getServiceSettings().site?.shortLinks);
  return base && base + path;
};

/** Where designs are shared; empty where there is no such site. */
export const communitySite = (): string => trimEnd(getDomain().domain.projects);

const inProduction = (path: string) => (getDomain().isProdEnv ? shortLink(path) : '');

/** The pages to which the sider's entries lead. An entry without an address isn't offered. */
export const siderSites = {
  qarroProjects: () =>
    inProduction('/community/general') || (communitySite() && trackedAddress(communitySite(), 'button')),
  supportCenter: () => getDomain().domain.supportCenter ?? '',
  materialRiduVod: () => inProduction('/material-lab') || (getDomain().domain.material ?? ''),
  Academy: () => shortLink('/kvx/academy'),
  craftlet: () => getDomain().domain.craftlet ?? '',
};
export type SiderSite = keyof typeof siderSites;
