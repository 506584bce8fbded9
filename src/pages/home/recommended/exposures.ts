import { debounce, groupBy } from 'lodash-es';
import { gtmExposureCase } from '@/platform/analytics/application-events';

interface Exposure {
  id: string | number;
  blockName: string;
}

let seen: Exposure[] = [];

const send = debounce(() => {
  const blocks = Object.entries(groupBy(seen, 'blockName'));
  seen = [];
  gtmExposureCase({
    block_list: blocks.map(([block_name, items]) => ({ block_name, ids: items.map(({ id }) => id) })),
  });
}, 1000);

/** Notes that a design has come into sight. Several go out together. */
export function noteExposure(exposure: Exposure): void {
  seen.push(exposure);
  send();
}
