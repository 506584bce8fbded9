import { dirname, join } from 'node:path';
import packageJson from '../../../../package.json';
import { paths } from '../../paths';

/** What the updaters know of the installed application and of the computer. */
export interface Installation {
  platform: NodeJS.Platform;
  appName: string;
  version: string;
  /** The application's own program, which an update replaces together with its folder. */
  executable?: string;
  /** Tools that came with the application. */
  tools: string;
  /** Packages wait here. */
  userData: string;
  logs: string;
}

/**
 * An installed application names its program through the variable. Started from its source it has none: Node.js runs it,
 * whose folder is nothing to probe, clean or replace.
 */
export const thisInstallation = (): Installation => {
  const executable = process.env.LOOMWORK_EXECUTABLE || undefined;
  const folder = executable ? dirname(executable) : paths.root;
  return {
    platform: process.platform,
    appName: packageJson.productName,
    version: packageJson.version,
    executable,
    tools: process.platform === 'darwin' ? join(folder, '../tools') : join(folder, 'tools'),
    userData: paths.userData,
    logs: paths.logs,
  };
};
