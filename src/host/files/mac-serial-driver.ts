import { existsSync } from 'node:fs';
import { readdir } from 'node:fs/promises';

/** Newer systems bring a driver for the serial chip; older ones have its maker's, which changed its place twice. */
const DRIVERS = [
  '/System/Library/DriverExtensions/com.apple.DriverKit-AppleUSBCHCOM.dext',
  '/Applications/CH34xVCPDriver.app',
  '/Library/Extensions/CH34xVCPDriver.kext',
  '/Library/Extensions/usbserial.kext',
];

export const hasMacDriver = (): boolean => DRIVERS.some(existsSync);

/** The ports of machines with that chip. One without a driver has no port, so none of them fails. */
export const listMacDevices = async (folder = '/dev') => {
  const ports = (await readdir(folder)).filter(name => /^cu\.(wch)?usbserial/i.test(name));
  if (ports.length === 0) throw new Error('DEVICE IS NOT FOUND.');
  return ports.map(name => ({ name, errCode: 0 }));
};
