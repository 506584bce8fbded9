/*
 * Leaves two recovery folders behind as a crash would, starts the application on them and presses
 * one of the two answers to its question. startAfterCrash returns a function that asks for the ids
 * of the open tabs, with which the tests check that both projects open or that none does.
 */
import { existsSync, mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, expect, it } from 'vitest';
import { App, waitFor } from './app';

const PATIENCE = 120_000;

const dataFolder = mkdtempSync(join(tmpdir(), 'loomwork-test-'));
const recovery = join(dataFolder, 'kvx/temp_project');
let app: App | undefined;
afterEach(async () => {
  await app?.close();
  // The tests share one path, so the folder goes after each of them and mkdirSync builds it again.
  // The retries cover files that are still being let go.
  rmSync(dataFolder, { recursive: true, force: true, maxRetries: 5, retryDelay: 100 });
});

/** Starts with what two projects left behind, one of them without large pictures, and answers the question about it. */
const startAfterCrash = async (answer: string) => {
  mkdirSync(join(recovery, 'project-1'), { recursive: true });
  mkdirSync(join(recovery, 'project-2'), { recursive: true });
  writeFileSync(join(recovery, 'project-1/picture.akvx'), '""');
  app = await App.start({ dataFolder });
  await app.launched();
  const bar = await app.view('common');
  await waitFor(
    () => bar.evaluate(() => Boolean(document.querySelector('.n-dialog__action'))),
    'the question',
    PATIENCE,
  );
  await bar.evaluate(label => {
    const buttons = [...document.querySelectorAll<HTMLElement>('.n-dialog__action button')];
    buttons.find(({ innerText }) => innerText.trim() === label)!.click();
  }, answer);
  return () => bar.evaluate(() => HxApi.postMessageToMain('COMMON_VIEW:GetAllTabId', undefined, 60_000));
};

it('takes back the projects of a crash under their own names', { timeout: PATIENCE }, async () => {
  const openIds = await startAfterCrash('Recover');
  await waitFor(async () => ((await openIds()) as string[]).length === 2, 'the projects', PATIENCE);
  // The ids must equal the names of the folders.
  expect(await openIds()).toEqual(['project-1', 'project-2']);
});

it('removes them when nobody wants them', { timeout: PATIENCE }, async () => {
  const openIds = await startAfterCrash('Discard');
  // A folder that is gone counts as much as an empty one.
  await waitFor(() => !existsSync(recovery) || readdirSync(recovery).length === 0, 'the empty folder', PATIENCE);
  expect(await openIds()).toEqual([]);
});
