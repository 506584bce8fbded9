import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync, rmSync } from 'node:fs';
import { readdir, rm, rmdir } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { replaceFileSync } from '../files/replace-file';
import { mendDatabases } from './mend-databases';

type Preferences = Record<string, unknown>;

const firstPreferences = {
  credentials_enable_service: false,
  translate: { enabled: false },
};

/** Hold at each start, whatever the profile says. */
const ownPreferences = {
  /** The browser asks where to save instead of filling its own download folder. */
  download: { prompt_for_download: true },
  /** What was saved isn't told over the menu and the tools. */
  download_bubble: { partial_view_enabled: false },
};

const readPreferences = (file: string): Preferences | undefined => {
  try {
    return JSON.parse(readFileSync(file, 'utf8')) as Preferences;
  } catch {
    // There is none yet, or nothing that the browser could read either: it would begin anew with its own preferences.
    return undefined;
  }
};

/** The browser keeps the compiled scripts of each project's page, and finds those of a closed one never again. */
const MOST_SCRIPTS = 5000;

const removeOneByOne = async (folder: string): Promise<void> => {
  for (const name of await readdir(folder)) await rm(join(folder, name), { recursive: true, force: true });
  await rmdir(folder);
};

/** They are out of the way at once; removing a hundred thousand files takes its time. */
const dropOldScripts = (profile: string): void => {
  const scripts = join(profile, 'Default/Code Cache/js');
  const old = `${scripts}.old`;
  try {
    if (!existsSync(old) && existsSync(scripts) && readdirSync(scripts).length > MOST_SCRIPTS) renameSync(scripts, old);
    if (existsSync(old)) removeOneByOne(old).catch(error => console.warn('=> old scripts of the browser', error));
  } catch (error) {
    console.warn('=> old scripts of the browser', error);
  }
};

/** Gives the browser's profile what Loomwork needs there, before the browser starts. */
export const prepareProfile = (profile: string): void => {
  mendDatabases(profile);
  // Browsers have ended at a second "Save as" where they knew downloads of earlier sessions.
  for (const name of ['History', 'History-journal'])
    try {
      rmSync(join(profile, 'Default', name), { force: true });
    } catch (error) {
      console.warn('=> history of the browser', error);
    }
  dropOldScripts(profile);
  const file = join(profile, 'Default/Preferences');
  const kept = readPreferences(file);
  const preferences: Preferences = { ...firstPreferences, ...kept };
  for (const [group, values] of Object.entries(ownPreferences))
    preferences[group] = { ...(preferences[group] as object | undefined), ...values };
  if (JSON.stringify(preferences) === JSON.stringify(kept)) return;
  mkdirSync(dirname(file), { recursive: true });
  replaceFileSync(file, JSON.stringify(preferences));
};
