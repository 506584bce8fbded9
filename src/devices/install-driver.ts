import { appDataPath, fileHelper, isMac, path } from '@/platform/bridge';
import { helpPage } from '@/platform/help-pages';
import { getServiceSettings } from '@/platform/services/service-settings';
import { useNetwork } from '@/platform/use-network';
import { Driver, DriverInstallLink, type DriverType } from './usb-driver';

const PATIENCE = 12_000;

const downloadOf = (kind: DriverType) => {
  const download = getServiceSettings().drivers?.[kind]?.[isMac ? 'mac' : 'windows'];
  return download?.url && download.md5 ? download : undefined;
};

/** Whether anybody tells where the driver is. */
export const isDriverOffered = (kind: DriverType): boolean =>
  Boolean(downloadOf(kind) ?? helpPage(DriverInstallLink[kind]));

/**
 * Fetches a driver and starts its installer. True when the driver is there afterwards. One whose digest nobody tells isn't
 * run: its help page says how to get it.
 */
export async function installDriver(kind: DriverType): Promise<boolean> {
  if (!useNetwork().isOnline.value) throw new Error('There is no network.');
  const download = downloadOf(kind);
  if (!download) {
    const help = helpPage(DriverInstallLink[kind]);
    if (!help) throw new Error(`Nobody tells where the driver ${kind} is.`);
    window.open(help);
    return false;
  }
  const { url, md5 } = download;
  const folder = path.join(appDataPath, 'driver');
  const file = path.join(folder, path.basename(new URL(url).pathname));
  const fetched = await fileHelper.downloadVerified({ url, md5, path: file }, { timeout: PATIENCE });
  const installer = fetched.endsWith('.zip') ? await fileHelper.unzipFile(fetched, folder) : fetched;
  return (await Driver.install(kind, installer)) ?? false;
}
