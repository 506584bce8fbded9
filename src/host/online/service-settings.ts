import { existsSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { memoize } from 'lodash-es';
import type { ServiceSettings } from '@/protocol/services';

/** Where the online services are. Without this file the application works offline, and says so once. */
export const readServiceSettings = memoize((dataFolder: string): ServiceSettings => {
  const file = process.env.LOOMWORK_SERVICES ?? path.join(dataFolder, 'services.json');
  if (!existsSync(file)) {
    console.info('=> No online services are set up: Loomwork works offline.');
    return {};
  }
  try {
    return JSON.parse(readFileSync(file, 'utf8')) as ServiceSettings;
  } catch (error) {
    console.error('=> services.json can’t be read: Loomwork works offline.', error);
    return {};
  }
});
