import { readdir, rename, rm } from 'node:fs/promises';

/** Some 20 MB, or forty projects. */
const MOST_NOTES = 5000;

/**
 * The browser notes which scripts a page has read, to start them faster next time. A project's address never comes
 * again: its notes would pile up for ever.
 */
export async function dropScriptNotes(profile: string): Promise<void> {
  const notes = `${profile}/Default/Code Cache/js`;
  const files = await readdir(notes).catch(() => []);
  if (files.length < MOST_NOTES) return;
  // Deleting so many takes longer than a start may.
  const outdated = `${profile}/outdated-script-notes`;
  await rename(notes, outdated).catch(() => {});
  void rm(outdated, { recursive: true, force: true }).catch(() => {});
}
