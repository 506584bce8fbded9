/*
 * Looks for USB drivers and installs them through the platform's driver bridge. `install` runs the
 * installer and then relies on `check` to tell whether the driver is there, once for most kinds
 * and repeatedly for CH340.
 */
import { delay } from '@/platform/async';
import { driver } from '@/platform/bridge';
import { logger } from '@/platform/logger';

export const DriverType = { CH340: 'CH340', GD32: 'gd32', RNDIS: 'RNDIS' } as const;
export type DriverType = (typeof DriverType)[keyof typeof DriverType];

/** Below the maker's documentation site. */
export const DriverInstallLink: Record<DriverType, string> = {
  CH340: '/doc/drive/CH340',
  gd32: '/doc/drive/GD32',
  RNDIS: '/doc/drive/RNDIS',
};

const find = (kind: string) =>
  ({ [DriverType.CH340]: driver?.ch340, [DriverType.GD32]: driver?.gd32, [DriverType.RNDIS]: driver?.rndis })[kind];

const CHECKS = 30;

/** USB drivers that some machines need. */
export const Driver = {
  async check(kind: string): Promise<boolean> {
    // A kind without an entry in the bridge, or a host without the bridge, counts as having its
    // driver.
    return (await find(kind)?.check()) ?? true;
  },

  /** Nothing when the driver still isn't there half a minute after its installer has ended. */
  async install(kind: DriverType, path: string): Promise<boolean | undefined> {
    logger.info('install driver ', kind);
    try {
      const isInstalled = await find(kind)?.install(path);
      // Other kinds are checked once, whatever their installer answered. For CH340 a falsy answer
      // ends the matter without any waiting.
      if (kind !== DriverType.CH340) return await Driver.check(kind);
      if (!isInstalled) return undefined;
    } catch (error) {
      logger.error('install driver error ', kind, error);
      throw error;
    }
    // Waits before each check: a driver that appears for the third one gives true after about 3 s,
    // and 30 failures end after 30 s plus the time of the checks.
    for (let attempt = 0; attempt < CHECKS; attempt++) {
      await delay(1000);
      if (await Driver.check(kind)) return true;
    }
    return undefined;
  },
};
