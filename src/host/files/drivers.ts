/*
 * Finds out whether USB and serial drivers are installed, lists serial devices and runs driver
 * installers. On Windows it looks into the driver store and asks PowerShell for the devices; on
 * macOS the serial questions go to a module of their own. Each installer must pass
 * `allowedInstaller` before `runInstaller` starts it. What the platform doesn't need counts as
 * present or installed, except for `ch340`, which fails on platforms other than these two.
 */
import { execFile, spawn } from 'node:child_process';
import { readdir } from 'node:fs/promises';
import { arch, release } from 'node:os';
import { join, resolve } from 'node:path';
import { promisify } from 'node:util';
import type { DriverName } from '@/protocol/file-requests';
import { windowsPrograms, withoutWindow } from '../system-programs';
import { holds } from './data-paths';
import { hasMacDriver, listMacDevices } from './mac-serial-driver';

const isWindows = process.platform === 'win32';
const isMac = process.platform === 'darwin';
const driverStore = () => join(process.env.SystemRoot ?? 'C:\\Windows', 'System32/DriverStore/FileRepository');

/**
 * Looks for one store folder whose name starts with `prefix` and which holds at least `atLeast`
 * entries; entries of several folders aren't added up. The prefix must be lower-case, because
 * names are lowered before they are compared. A store that can't be read counts as no driver.
 */
const hasDriver = async (prefix: string, atLeast: number): Promise<boolean> => {
  try {
    const store = driverStore();
    const folders = (await readdir(store)).filter(name => name.toLowerCase().startsWith(prefix));
    const sizes = await Promise.all(folders.map(async name => (await readdir(join(store, name))).length));
    return sizes.some(size => size >= atLeast);
  } catch {
    return false;
  }
};

interface PlugAndPlayDevice {
  Name: string;
  Manufacturer: string | null;
  /**
   * Windows gives 0 for a device that works.
   */
  ConfigManagerErrorCode: number;
}

const serialDevices = async (): Promise<PlugAndPlayDevice[]> => {
  const query =
    'Get-CimInstance Win32_PnPEntity | Select-Object Name,Manufacturer,ConfigManagerErrorCode | ConvertTo-Json';
  const args = ['-NoProfile', '-NonInteractive', '-Command', query];
  // The answer covers every device Windows knows, so the buffer may grow to 64 MiB instead of the
  // much smaller default.
  const { stdout } = await promisify(execFile)(windowsPrograms.powershell, args, {
    ...withoutWindow,
    maxBuffer: 64 << 20,
  });
  // PowerShell writes a bare object instead of a list when there is just one device, and nothing
  // when there is none. `flat` below makes a list of either.
  const devices = JSON.parse(stdout || '[]') as PlugAndPlayDevice | PlugAndPlayDevice[];
  return [devices].flat();
};

/**
 * Fails when Windows reports no devices at all; when there are some, but none of this
 * manufacturer, the list is empty.
 */
export const listSerialDevices = async () => {
  if (isMac) return listMacDevices();
  if (!isWindows) throw new Error('adapter is empty');
  const devices = await serialDevices();
  if (devices.length === 0) throw new Error('DEVICE IS NOT FOUND.');
  return devices
    .filter(device => device.Manufacturer?.includes('wch.cn'))
    .map(device => ({ name: device.Name, errCode: device.ConfigManagerErrorCode }));
};

const checkSerialDriver = async () => {
  if (isMac) return hasMacDriver();
  if (!isWindows) throw new Error('adapter is empty');
  // The quick look into the store comes first and spares the PowerShell query when there is no
  // driver.
  if (!(await hasDriver('ch341ser.', 1))) return false;
  const failing = (await serialDevices()).filter(
    device => device.Manufacturer === 'wch.cn' && device.ConfigManagerErrorCode !== 0,
  );
  // The driver is there but a device doesn't work with it. Callers get an error here, so that they
  // can tell it from a missing driver.
  if (failing.length > 0) throw new Error('driver is uncompatible.');
  return true;
};

export const checkDriver = async (driver: DriverName): Promise<boolean> => {
  if (driver === 'ch340') return checkSerialDriver();
  if (!isWindows) return true;
  if (driver === 'rndis') return hasDriver('rndis.inf_', 2);
  // Version 6.1 is Windows 7. Later ones count as having this driver without a look.
  return release().startsWith('6.1') ? hasDriver('gdusb2ser.inf_', 2) : true;
};

const installers = {
  gd32: { x64: 'gd32/GD32-x64.exe', other: 'gd32/GD32-x86.exe' },
  rndis: { x64: 'rndis/usb-driver-installer-x64.exe', other: 'rndis/usb-driver-installer-x86.exe' },
};

/** Runs a program without a shell; answers what it wrote to its error output. */
const run = (file: string, args: string[] = [], variables?: NodeJS.ProcessEnv): Promise<string> =>
  new Promise((resolve, reject) => {
    let errors = '';
    const child = spawn(file, args, { stdio: ['ignore', 'ignore', 'pipe'], env: { ...process.env, ...variables } });
    child.stderr.on('data', chunk => (errors += String(chunk)));
    // Fails only when the program can't be started. Its exit code is ignored, so callers can judge
    // by the error output alone.
    child.on('error', reject).on('close', () => resolve(errors));
  });

const runInstaller = async (file: string): Promise<string> => {
  // `-W` makes `open` wait until the opened application has ended.
  if (isMac) return run('open', ['-W', file]);
  try {
    return await run(file);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EACCES') throw error;
    // Windows starts a program that needs an administrator only after it has asked the user.
    const command = 'Start-Process -FilePath $env:LOOMWORK_INSTALLER -Verb RunAs -Wait';
    // The path travels in a variable and not in the command text, where quotes or `$` in it would
    // be read as PowerShell.
    return run(windowsPrograms.powershell, ['-NoProfile', '-Command', command], { LOOMWORK_INSTALLER: file });
  }
};

/** Only installers that came with the application or were downloaded to its driver folder may run. */
export const allowedInstaller = (path: string, folders: string[]): string => {
  // Resolved first, so that `driver/../a.exe` is judged by where it really leads.
  const file = resolve(path);
  if (folders.some(folder => holds(resolve(folder), file))) return file;
  throw new Error(`"${path}" is no driver installer of this application.`);
};

/**
 * For `ch340`, `argument` is the installer itself; for the others on Windows it is the folder that
 * contains the paths in `installers`.
 */
export const installDriver = async (driver: DriverName, argument: string, folders: string[]): Promise<boolean> => {
  if (driver === 'ch340') {
    if (!isWindows && !isMac) throw new Error('adapter is empty');
    console.log(`install ${isMac ? 'mac' : 'win'} driver`, argument);
    // The path may come in quotes, which would otherwise become part of the file name. Whatever
    // the installer writes to its error output is not considered here.
    await runInstaller(allowedInstaller(argument.replace(/^"(.*)"$/, '$1'), folders));
    return true;
  }
  // Nothing is run on these platforms, and the answer is still true.
  if (!isWindows) {
    const isMacSerial = isMac && driver === 'gd32';
    console.log(isMacSerial ? 'install mac driver' : `install ${driver} driver`, ...(isMacSerial ? [argument] : []));
    return true;
  }
  const installer = installers[driver][arch() === 'x64' ? 'x64' : 'other'];
  const file = allowedInstaller(join(argument, installer), folders);
  console.log('install win driver', file);
  // Any error output counts as a failed installation.
  return (await runInstaller(file)) === '';
};
