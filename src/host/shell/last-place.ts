import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { SHELL_ORIGIN } from '@/protocol/shell-page';

/** Where our window stood when the browser ended: it notes that for each page it shows so, but doesn't go by it. */
export const lastPlace = (profile: string): { x: number; y: number } | undefined => {
  try {
    const { browser } = JSON.parse(readFileSync(join(profile, 'Default/Preferences'), 'utf8'));
    // Dots in the page's name make levels.
    const name = `${new URL(SHELL_ORIGIN).hostname}_/`.split('.');
    const { left, top } = name.reduce((level, key) => level[key], browser.app_window_placement);
    return Number.isInteger(left) && Number.isInteger(top) ? { x: left, y: top } : undefined;
  } catch {
    return undefined;
  }
};
