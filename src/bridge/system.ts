import type { DriverName } from '@/protocol/file-requests';
import { openDialog, saveDialog } from './files/dialogs';
import { readGraphics } from './graphics';
import { host } from './host-operations';
import { compileFilter } from './logger';
import { path } from './paths';
import { sendSync } from './transport';
import type { FilterConfig, HxApi } from './types';

export const getOsInfo: HxApi['getOsInfo'] = async () => {
  const [system, graphics] = await Promise.all([host.systemInfo(), readGraphics()]);
  return { ...system, ...graphics };
};

const driverOf = (name: DriverName) => ({
  check: () => host.checkDriver(name),
  install: (argument: string) => host.installDriver(name, argument),
});

export const driver: HxApi['driver'] = {
  ch340: { ...driverOf('ch340'), list: () => host.listSerialDevices() },
  gd32: driverOf('gd32'),
  rndis: driverOf('rndis'),
};

const ENTRY_HEAD = /^\[\d{4}-\d{2}-\d{2}\s+\d{2}:\d{2}:\d{2}\.\d+\]/;

/** Whole entries of a log, of any number of lines, that match. */
export const filterEntries = (text: string, filter: RegExp): string[] => {
  const entries: string[][] = [];
  for (const line of text.split('\n')) {
    if (ENTRY_HEAD.test(line)) entries.push([line]);
    else entries.at(-1)?.push(line);
  }
  return entries.map(lines => lines.join('\n')).filter(entry => filter.test(entry));
};

export const exportLogByFilter = async (config: FilterConfig): Promise<void> => {
  const filter = compileFilter(config) ?? new RegExp(config.source);
  const filters = [{ name: 'file', extensions: ['log'] }];
  const file = await openDialog({ filters, properties: ['openFile'] });
  const [name] = path.basename(file).split('.');
  const entries = filterEntries(await host.readText(file), filter);
  const defaultPath = path.join(sendSync<string>('GET_DESKTOP_PATH'), `${name}_filtered.log`);
  await host.write(await saveDialog({ defaultPath, filters }), entries.join('\n'));
};
