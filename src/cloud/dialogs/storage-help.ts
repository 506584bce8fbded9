import { getServiceSettings } from '@/platform/services/service-settings';

/** The maker's page about more room online, where there is one. */
export function getStorageHelpPage(): string | undefined {
  const { support } = getServiceSettings().site ?? {};
  return support && new URL('/doc/cloud-storage-moreinfo-tips', support).href;
}
