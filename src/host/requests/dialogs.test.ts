/*
 * Runs the save dialog's handler against a real temporary folder, with the processes for files
 * built once beforehand and only the shell and the download offer replaced. Each case says what
 * the user types, what the page asks for and which name must come back; the folder is then
 * compared with its state before. The cases share that folder, so files of earlier ones are still
 * there.
 */
import { existsSync, mkdtempSync, readFileSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it } from 'vitest';
import type { FileDialogAnswer, FileDialogOptions } from '@/protocol/host-channels';
import type { AppManager } from '../app-manager';
import { setDataFolder } from '../files/data-paths';
import { buildProcesses } from '../devices/testing/build-processes';
import { dialogRequests } from './dialogs';

const folder = mkdtempSync(join(tmpdir(), 'dialogs-'));
let clean: () => void;
beforeAll(async () => {
  setDataFolder(join(folder, 'data'));
  clean = await buildProcesses('files');
}, 60_000);
afterAll(() => {
  clean();
  rmSync(folder, { recursive: true });
});

it.each([
  ['design', { defaultPath: 'untitled.kvx', content: 'new' }, 'design.kvx'],
  // Somebody else's work lies there.
  ['taken', { defaultPath: 'untitled.kvx', content: 'new' }, 'taken (1).kvx'],
  ['v1.2', { defaultPath: 'untitled.kvx', content: 'new' }, 'v1.2.kvx'],
  ['Design.KVX', { defaultPath: 'untitled.kvx', content: 'new' }, 'Design.KVX'],
  ['job', { filters: [{ name: 'G-code', extensions: ['gc'] }] }, 'job.gc'],
  ['log of v1.2', { defaultPath: 'log', filters: [] }, 'log of v1.2'],
] satisfies [string, FileDialogOptions, string][])(
  'gives “%s” the ending that it needs',
  async (typed, options, name) => {
    // Decides what is expected: with content a file stays under the final name, without it only
    // the name is answered.
    const hasContent = 'content' in options;
    writeFileSync(join(folder, 'taken.kvx'), 'old');
    // Listed after `taken.kvx` is written, so that this file never counts as new.
    const before = readdirSync(folder);
    const shell = {
      async saveFile() {
        // Plays the browser's part: the file appears under exactly the typed name, before any
        // ending is added.
        writeFileSync(join(folder, typed), hasContent ? 'new' : '');
        return join(folder, typed);
      },
    };
    const server = { shellPage: { offerDownload: () => ({ url: '', end: () => {} }) } };
    const { OPEN_SAVE_DIALOG } = dialogRequests({ shell, server } as unknown as AppManager);
    const answer = (await OPEN_SAVE_DIALOG!({} as never, options)) as FileDialogAnswer;
    expect(answer).toEqual({ canceled: false, filePath: join(folder, name) });
    if (hasContent) expect(readFileSync(join(folder, name), 'utf8')).toBe('new');
    else expect(existsSync(join(folder, name))).toBe(false);
    // A leftover under the typed name would show here: `taken` must have become `taken (1).kvx`.
    expect(readdirSync(folder).filter(file => !before.includes(file))).toEqual(hasContent ? [name] : []);
    expect(readFileSync(join(folder, 'taken.kvx'), 'utf8')).toBe('old');
  },
);
