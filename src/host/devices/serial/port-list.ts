/*
 * Lists the serial ports and picks those with a machine's vendor and product ids; when a folder is
 * named in the environment, its entries take the place of the real ports.
 */
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import type { SerialPort } from 'serialport';

export type PortInfo = Awaited<ReturnType<typeof SerialPort.list>>[number];

const VENDORS = ['1a86', '28e9'];
const PRODUCTS = ['7523', '018a'];

/** For development and tests: a folder whose entries are the only serial ports, each with a machine behind it. */
export const portFolder = (): string | undefined => process.env.LOOMWORK_SERIAL_PORTS;

/**
 * Each entry gets the first vendor and product id, so that it passes isMachinePort; a folder that
 * can't be read gives no ports.
 */
const listFolder = async (folder: string): Promise<PortInfo[]> => {
  const names = await readdir(folder).catch(() => []);
  return names.map(name => ({
    path: join(folder, name),
    vendorId: VENDORS[0],
    productId: PRODUCTS[0],
    manufacturer: undefined,
    serialNumber: undefined,
    pnpId: undefined,
    locationId: undefined,
  }));
};

/** Every serial port of this computer. */
export const listPorts = async (): Promise<PortInfo[]> => {
  const folder = portFolder();
  if (folder) return listFolder(folder);
  const { SerialPort } = await import('serialport');
  return SerialPort.list();
};

/**
 * The two ids are looked up separately and in lower case, so 1A86 with 018a matches too; a port
 * without ids never does.
 */
const isMachinePort = ({ vendorId = '', productId = '' }: PortInfo): boolean =>
  VENDORS.includes(vendorId.toLowerCase()) && PRODUCTS.includes(productId.toLowerCase());

export const listMachinePorts = async (): Promise<string[]> =>
  (await listPorts()).filter(isMachinePort).map(({ path }) => path);
