import { readdir, readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { paths } from '../paths';
import type { ErrorService } from './error-client';

/** Sends the dumps that earlier crashes left in the log folder; each is deleted once it has arrived. */
export const uploadCrashDumps = async ({ address, publicKey = '', project = '2' }: ErrorService): Promise<void> => {
  const url = new URL(`/api/${project}/minidump/`, address);
  url.searchParams.set('sentry_key', publicKey);
  const names = await readdir(paths.logs, { recursive: true });
  for (const name of names.filter(file => file.endsWith('.dmp'))) {
    const file = join(paths.logs, name);
    const form = new FormData();
    form.set('upload_file_minidump', new Blob([await readFile(file)]), 'crash.dmp');
    const { ok } = await fetch(url, { method: 'POST', body: form });
    if (!ok) continue;
    for (const part of [file, file.replace(/dmp$/, 'meta')]) await rm(part, { force: true });
  }
};
