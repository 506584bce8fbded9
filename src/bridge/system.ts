import type { DriverName } from '@/protocol/file-requests';
import { openDialog, saveDialog } from './files/dialogs';
import { fileHelper } from './files/file-helper';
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

/** Takes a log line by line, since one may be far longer than a text; keeps its whole entries that match. */
export const collectEntries = (filter: RegExp) => {
  const entries: string[] = [];
  let lines: string[] = [];
  const end = () => {
    const entry = lines.join('\n');
    if (entry && filter.test(entry)) entries.push(entry);
    return entries;
  };
  const add = (line: string) => {
    if (ENTRY_HEAD.test(line)) {
      end();
      lines = [line];
    } else if (lines.length > 0) lines.push(line);
  };
  return { add, end };
};

export const exportLogByFilter = async (config: FilterConfig): Promise<void> => {
  const filter = compileFilter(config) ?? new RegExp(config.source);
  const filters = [{ name: 'file', extensions: ['log'] }];
  const file = await openDialog({ filters, properties: ['openFile'] });
  const [name] = path.basename(file).split('.');
  const entries = collectEntries(filter);
  await fileHelper.readLineByLine(file, entries.add);
  const defaultPath = path.join(sendSync('GET_DESKTOP_PATH'), `${name}_filtered.log`);
  await host.write(await saveDialog({ defaultPath, filters }), entries.end().join('\n'));
};
