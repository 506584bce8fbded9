import { randomUUID } from 'node:crypto';
import type { createPageStorage } from '../page-storage';

const KEY = 'macAddress';

/** Made before the first view loads, or several of them would each make one of their own. */
export const ensureInstallationId = (storage: ReturnType<typeof createPageStorage>): void => {
  if (!storage.snapshot()[KEY]) storage.apply({ key: KEY, value: randomUUID() });
};
