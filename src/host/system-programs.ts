import { join } from 'node:path';

const folder = process.env.SystemRoot ?? 'C:\\Windows';

/**
 * Windows looks for a mere name in the working folder first. That is where a project lies that somebody has
 * double-clicked, beside whatever else a stranger has packed with it.
 */
export const windowsPrograms = {
  explorer: join(folder, 'explorer.exe'),
  powershell: join(folder, 'System32/WindowsPowerShell/v1.0/powershell.exe'),
  rundll32: join(folder, 'System32/rundll32.exe'),
};

/**
 * On Windows, a host that has started itself anew has no console: each program that wants one would open a black window,
 * and whoever closes that ends the program.
 */
export const withoutWindow = { windowsHide: true };

/** Opens files, folders and addresses with the program that the user has for them. */
export const opener = (): [program: string, ...args: string[]] => {
  if (process.platform === 'darwin') return ['open'];
  // Unlike "start" it takes its argument as it stands, without a shell.
  if (process.platform === 'win32') return [windowsPrograms.rundll32, 'url.dll,FileProtocolHandler'];
  return ['xdg-open'];
};
