import type { DriverName } from '@/protocol/file-requests';
import { openDialog, saveDialog } from './files/dialogs';
import { host } from './host-operations';
import { compileFilter } from './logger';
import { path } from './paths';
import { sendSync } from './transport';
import type { FilterConfig, HxApi } from './types';

const context = (kind: 'webgl' | 'experimental-webgl', options?: WebGLContextAttributes) =>
  document.createElement('canvas').getContext(kind, options) as WebGLRenderingContext | null;

// Browsers keep only a few contexts alive: one that stays would cost a canvas its own.
const release = (gl: WebGLRenderingContext) => gl.getExtension('WEBGL_lose_context')?.loseContext();

const isWebGLSupported = (): boolean => {
  try {
    if (!window.WebGLRenderingContext) return false;
    const gl = context('webgl', { stencil: true }) ?? context('experimental-webgl', { stencil: true });
    const hasStencil = Boolean(gl?.getContextAttributes()?.stencil);
    if (gl) release(gl);
    return hasStencil;
  } catch {
    return false;
  }
};

const maxTextureSize = (): number | undefined => {
  const gl = context('webgl');
  if (!gl) return undefined;
  const size = gl.getParameter(gl.MAX_TEXTURE_SIZE) as number;
  release(gl);
  return size;
};

export const getOsInfo: HxApi['getOsInfo'] = async () => ({
  ...(await host.systemInfo()),
  maxTextureSize: maxTextureSize(),
  isWebGLSupported: isWebGLSupported(),
});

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
