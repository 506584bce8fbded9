import { spawn } from 'node:child_process';
import { opener } from './system-programs';

const allowed = ['http:', 'https:', 'mailto:'];

const open = (target: string) => {
  const [program, ...args] = opener();
  const child = spawn(program, [...args, target], { detached: true, stdio: 'ignore' });
  child.on('error', error => console.warn('=> nothing opens', target, error.message));
  child.unref();
};

/** Opens a folder of ours in the system's file manager. */
export const openExternally = (folder: string): void => open(folder);

/** Opens an address in the user's own browser or mail program; any other kind of address is refused. */
export const openLink = (address: string): boolean => {
  const url = URL.canParse(address) ? new URL(address) : undefined;
  if (!url || !allowed.includes(url.protocol)) {
    console.warn('=> address refused', address);
    return false;
  }
  open(url.href);
  return true;
};
