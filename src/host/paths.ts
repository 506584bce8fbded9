import { homedir, tmpdir } from 'node:os';
import { dirname, join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { switchValue } from './start-arguments';

const platformAppData = () => {
  if (process.platform === 'win32') return process.env.APPDATA ?? join(homedir(), 'AppData/Roaming');
  if (process.platform === 'darwin') return join(homedir(), 'Library/Application Support');
  return process.env.XDG_CONFIG_HOME || join(homedir(), '.config');
};

// Child processes find the same folders through the variable.
const appData = resolve(switchValue('--user-data-dir') || process.env.LOOMWORK_USER_DATA || platformAppData());
process.env.LOOMWORK_USER_DATA = appData;

/** The host is bundled to `dist/host/main.js`, two folders below the installation's root. */
const root = resolve(process.env.LOOMWORK_ROOT ?? join(dirname(fileURLToPath(import.meta.url)), '../..'));
const dist = process.env.LOOMWORK_DIST ? resolve(process.env.LOOMWORK_DIST) : join(root, 'dist');
const data = join(appData, 'kvx');
const userData = join(appData, 'qarro-loomwork');
const unpacked = join(dist, 'resources');
const nativeModule = join(unpacked, '@qarro/kvx_cpp_module');

export const paths = {
  appData,
  /** Everything of the user's that the application keeps: tasks, extensions, language packs, logs. */
  data,
  logs: join(data, 'logs'),
  /** Settings, page storage and the browser's profile. */
  userData,
  temp: tmpdir(),
  home: homedir(),
  desktop: join(homedir(), 'Desktop'),
  documents: join(homedir(), 'Documents'),
  downloads: join(homedir(), 'Downloads'),
  root,
  dist,
  pages: join(dist, 'pages'),
  /** What the build has drawn for the pages. */
  drawings: join(dist, 'drawings'),
  buildResources: join(root, 'buildResources'),
  unpacked,
  smartFill: join(data, 'smart_fill'),
  /** The packages of machines: nothing else in the data folder runs as a script. */
  userExtensions: join(data, 'exts'),
  userExtensionsConfig: join(data, 'exts/ext.json'),
  extensionDownloads: join(data, 'exts/temp'),
  userLanguages: join(data, 'l10n'),
  userLanguagesConfig: join(data, 'l10n/package.json'),
  languageDownloads: join(data, 'l10n/temp'),
  builtInExtensions: join(unpacked, '@qarro/extension/dist'),
  builtInExtensionsConfig: join(unpacked, '@qarro/extension/ext.json'),
  builtInLanguages: join(unpacked, '@tenvik/kvx-l10n/dist'),
  builtInLanguagesConfig: join(unpacked, '@tenvik/kvx-l10n/package.json'),
  nativeModule,
  nativeModuleFile: join(nativeModule, 'kvx_cpp_module.js'),
};
