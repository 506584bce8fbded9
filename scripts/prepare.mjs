// Installs what a fresh machine lacks: packages, and a browser where that may be done.
import { spawnSync } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { dist, root } from './folders.mjs';

const fail = message => {
  console.error(message);
  process.exit(1);
};

/** `begins` is called before anything is installed. */
export const ensurePackages = (begins = () => {}) => {
  const { dependencies, devDependencies } = JSON.parse(readFileSync(join(root, 'package.json'), 'utf8'));
  const names = Object.keys({ ...dependencies, ...devDependencies });
  if (names.every(name => existsSync(join(root, 'node_modules', name, 'package.json')))) return;
  begins();
  console.log('Installing packages…');
  const { status } = spawnSync('npm', ['install', '--no-audit', '--no-fund'], {
    cwd: root,
    stdio: 'inherit',
    shell: process.platform === 'win32',
  });
  if (status !== 0) fail('The packages could not be installed. Try: npm install');
};

const installers = [
  ['apt-get', 'apt-get install -y chromium'],
  ['dnf', 'dnf install -y chromium'],
  ['pacman', 'pacman -S --noconfirm chromium'],
  ['apk', 'apk add chromium'],
  ['brew', 'brew install --cask google-chrome'],
  ['winget', 'winget install Google.Chrome'],
];

const hasCommand = name => spawnSync(process.platform === 'win32' ? 'where' : 'which', [name]).status === 0;

/** For the tests that need a window which others can lie before. Where it isn't there, they are left out. */
export const ensureDesktop = () => {
  if (['Xvfb', 'openbox', 'xdotool', 'xmessage'].every(hasCommand)) return;
  if (!hasCommand('apt-get') || process.getuid?.() !== 0)
    return console.log('Tests at a desk are left out. On Debian they need: xvfb openbox xdotool x11-utils');
  console.log('Installing a desk for tests…');
  spawnSync('apt-get', ['update'], { stdio: 'inherit' });
  const packages = ['xvfb', 'openbox', 'xdotool', 'x11-utils'];
  spawnSync('apt-get', ['install', '-y', '--no-install-recommends', ...packages], { stdio: 'inherit' });
};

/** Needs a finished build. */
export const ensureBrowser = async () => {
  const { findBrowser } = await import(pathToFileURL(join(dist, 'host/find-browser.js')).href);
  if (findBrowser()) return;
  const [name, command] = installers.find(([name]) => hasCommand(name)) ?? [];
  if (!command) fail('Loomwork needs a browser of the Chromium family. Install Google Chrome and start again.');
  // These refuse an administrator, or ask for one themselves.
  const start = ['brew', 'winget'].includes(name) ? command : `sudo ${command}`;
  if (process.getuid?.() !== 0) fail(`Loomwork needs a browser of the Chromium family. Try: ${start}`);
  console.log('Installing Chromium…');
  if (command.startsWith('apt-get')) spawnSync('apt-get', ['update'], { stdio: 'inherit' });
  const [program, ...args] = command.split(' ');
  spawnSync(program, args, { stdio: 'inherit' });
  if (!findBrowser()) fail(`Chromium could not be installed. Try: ${command}`);
};
