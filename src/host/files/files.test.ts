import { createServer, type Server } from 'node:http';
import {
  chmodSync,
  existsSync,
  lstatSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  readdirSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import type { AddressInfo } from 'node:net';
import { homedir, tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';
import { CHANGED_MEANWHILE } from '@/protocol/file-requests';
import { canMount, LyingDrive } from '../../../tests/helpers/lying-drive';
import { unzip, zip } from './archives';
import { readJSON, writeJSON } from './data-json';
import { dataPath, deletable, setDataFolder } from './data-paths';
import { download } from './download';
import { copy, emptyFolder } from './folders';
import { combineFiles, countLinesInFile, wrapFile } from './gcode-files';
import { request, upload } from './http-client';
import { packageLogs } from './log-package';
import { operationsFor } from './operations';
import { allowedInstaller } from './drivers';
import { cancellable, cancelTransfer } from './transfers';
import { write } from './write-file';

for (const level of ['log', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue();

let folder: string;
const file = (name: string, content?: string) => {
  const path = join(folder, name);
  if (content !== undefined) {
    mkdirSync(dirname(path), { recursive: true });
    writeFileSync(path, content);
  }
  return path;
};
const text = (path: string) => readFileSync(path, 'utf8');

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'loomwork-files-'));
  setDataFolder(join(folder, 'kvx'));
});

describe('the data folder', () => {
  it('is never left and never deleted as a whole', async () => {
    expect(dataPath('task/a.txt')).toBe(join(folder, 'kvx/task/a.txt'));
    expect(() => dataPath('../other')).toThrow('leaves its folder');
    for (const path of ['', '/', homedir(), dirname(homedir()), dataPath(''), folder]) {
      expect(() => deletable(path)).toThrow("can't be deleted");
    }
    await expect(emptyFolder(dataPath(''))).rejects.toThrow("can't be deleted");
    expect(deletable(dataPath('task'))).toBe(join(folder, 'kvx/task'));
  });
});

describe('writing', () => {
  it('makes the folder, replaces as a whole, and adds where asked', async () => {
    const path = file('new/folder/a.txt');
    await write(path, 'one');
    await write(path, new TextEncoder().encode('two'));
    await write(path, ' three', { flag: 'a' });
    expect(text(path)).toBe('two three');
    expect(readdirSync(dirname(path))).toEqual(['a.txt']);
  });

  it.runIf(canMount)('waits for whoever keeps a file for a moment', async () => {
    const drive = await LyingDrive.plugIn();
    const path = join(drive.folder, 'a.txt');
    await drive.put({ 'a.txt': 'old' });
    await drive.feel('locked');
    const writing = write(path, 'new');
    await new Promise(done => setTimeout(done, 200));
    expect(text(path)).toBe('old');
    await drive.feel('well');
    await writing;
    expect(text(path)).toBe('new');
    await drive.pull();
  });

  it('copies over the file that a link names, which stays as private as it was', async () => {
    const [from, own, link] = [file('new', 'new'), file('own', 'old'), file('link')];
    chmodSync(own, 0o600);
    symlinkSync(own, link);
    await copy(from, link);
    expect([text(own), lstatSync(link).isSymbolicLink(), statSync(own).mode & 0o777]).toEqual(['new', true, 0o600]);
  });

  it('tells a page that somebody else has written where its large file goes', async () => {
    const page = { viewId: '', viewName: '', send: () => {}, onGone: () => {} };
    const [from, to] = [file('new', 'x'.repeat(30_000_000)), file('shared', 'old')];
    const copying = operationsFor(page).copy(from, to, { keepsNewer: true });
    while (readdirSync(folder).length < 3) await new Promise(setImmediate);
    writeFileSync(to, 'theirs');
    await expect(copying).rejects.toMatchObject({ code: CHANGED_MEANWHILE });
    expect(text(to)).toBe('theirs');
  });

  it('reads JSON, or an empty record where there is none', () => {
    writeJSON('a/b.json', { x: 1 });
    file('kvx/bad.json', '{');
    expect(['a/b.json', 'bad.json', 'a', 'missing.json'].map(readJSON)).toEqual([{ x: 1 }, {}, {}, {}]);
  });
});

// The system itself gives this file in small pieces.
it.runIf(process.platform === 'linux')('reads as much as was asked for from what gives less at once', async () => {
  const page = { viewId: '', viewName: '', send: () => {}, onGone: () => {} };
  const part = await operationsFor(page).readPart('/proc/kallsyms', 0, 50_000);
  expect(Buffer.compare(part, readFileSync('/proc/kallsyms').subarray(0, 50_000))).toBe(0);
});

describe('G-code files', () => {
  it('keeps a tool change only in the last file, and other codes everywhere', async () => {
    const files = [file('1', 'M6 T1\nM62 P1\nG1 X1'), file('2', 'M6 T2\n')];
    await combineFiles(files, file('out'));
    expect(text(file('out'))).toBe(' T1\nM62 P1\nG1 X1\nM6 T2\n');
  });

  it('wraps a file and counts its lines', async () => {
    const path = file('a', 'G1 X1\n');
    await wrapFile('head\n', path, 'tail');
    expect(text(path)).toBe('head\nG1 X1\ntail');
    expect(await countLinesInFile(path)).toBe(2);
  });

  it('leaves the old output alone when an input is missing', async () => {
    const output = file('out', 'old');
    await expect(combineFiles([file('1', 'G1'), file('missing')], output)).rejects.toThrow('ENOENT');
    expect(text(output)).toBe('old');
    expect(readdirSync(folder).sort()).toEqual(['1', 'out']);
  });
});

describe('archives', () => {
  it('unpacks into an emptied folder named after the archive', async () => {
    file('in/a.txt', 'a');
    file('in/sub/b.txt', 'b');
    file('data/old.txt', 'old');
    await zip([{ path: file('in') }], file('Data.ZIP'), 4);
    expect(await unzip(file('Data.ZIP'))).toBe(file('data'));
    expect(readdirSync(file('data')).sort()).toEqual(['a.txt', 'sub']);
    expect(text(file('data/sub/b.txt'))).toBe('b');
  });

  it('refuses an archive with an entry that leaves the folder, and keeps no part of it', async () => {
    const path = file('a.txt', 'a');
    await zip([{ path }, { path, name: 'xx/evil.txt' }], file('bad.zip'), 0);
    const bytes = readFileSync(file('bad.zip'));
    for (let at = bytes.indexOf('xx/'); at >= 0; at = bytes.indexOf('xx/')) bytes.write('../', at);
    writeFileSync(file('bad.zip'), bytes);
    await expect(unzip(file('bad.zip'), file('target'))).rejects.toThrow('Failed to decompress');
    expect(readdirSync(file('target'))).toEqual([]);
  });
});

describe('the log package', () => {
  it('replaces an earlier package but nobody else’s folder', async () => {
    file('logs/main.log', 'line');
    const target = file('package');
    for (const data of ['one', 'two']) await packageLogs(target, file('logs'), 'kvx_device_log.txt', data);
    expect(readdirSync(target).sort()).toEqual(['kvx_device_log.txt', 'main.log']);
    expect(text(join(target, 'kvx_device_log.txt'))).toBe('two');

    file('photos/a.jpg', 'a');
    await expect(packageLogs(file('photos'), file('logs'), 'x', '')).rejects.toThrow('other files');
    expect(existsSync(file('photos/a.jpg'))).toBe(true);
  });
});

it('runs only its own driver installers', () => {
  expect(allowedInstaller(file('driver/a.exe'), [file('driver')])).toBe(file('driver/a.exe'));
  for (const path of ['driver/../a.exe', 'driver2/a.exe', 'a.exe']) {
    expect(() => allowedInstaller(join(folder, path), [file('driver')])).toThrow('no driver installer');
  }
});

describe('over the network', () => {
  let server: Server;
  let base: string;
  let requests = 0;
  const received: { headers: NodeJS.Dict<string | string[]>; body: string }[] = [];

  beforeAll(async () => {
    server = createServer(async (request, response) => {
      requests++;
      const chunks: Buffer[] = [];
      for await (const chunk of request) chunks.push(chunk as Buffer);
      received.push({ headers: request.headers, body: Buffer.concat(chunks).toString() });
      if (request.url === '/file') return void response.end('x'.repeat(100_000));
      if (request.url === '/moved') return void response.writeHead(302, { location: '/file' }).end();
      if (request.url === '/short') {
        response.writeHead(200, { 'content-length': 100 }).write('only this');
        return void setTimeout(() => response.destroy(), 20);
      }
      if (request.url === '/slow') return void response.writeHead(200, { 'content-length': 100 }).write('a');
      response.writeHead(request.url === '/fail' ? 500 : 200).end('{"code":0,"data":"ok"}');
    });
    await new Promise<void>(done => server.listen(0, '127.0.0.1', done));
    base = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  });
  afterAll(() => {
    server.closeAllConnections();
    server.close();
  });

  it('fetches a file once for two who ask, and not at all when it is there', async () => {
    const before = requests;
    const progress: number[] = [];
    const target = file('d/file');
    const results = await Promise.all([
      download(`${base}/file`, target, { onProgress: fraction => progress.push(fraction) }),
      download(`${base}/file`, target),
    ]);
    await download(`${base}/file`, target);
    expect(results).toEqual([target, target]);
    expect(requests - before).toBe(1);
    expect(text(target)).toHaveLength(100_000);
  });

  it.each([
    ['/short', undefined, /./],
    ['/moved', undefined, /Found/],
    ['/fail', undefined, /Internal Server Error/],
    ['/slow', 50, /^Download timeout /],
  ])('leaves nothing behind when %s fails', async (url, timeout, message) => {
    const target = file('d/part');
    await expect(download(base + url, target, { timeout })).rejects.toThrow(message);
    expect(readdirSync(file('d'))).toEqual([]);
  });

  it('ends a download that is cancelled', async () => {
    const onProgress = () => cancelTransfer('mine');
    const running = cancellable('mine', signal => download(`${base}/slow`, file('d/slow'), { signal, onProgress }));
    await expect(running).rejects.toThrow(/^Download cancelled /);
    expect(readdirSync(file('d'))).toEqual([]);
  });

  it('begins anew for whoever asks while a cancelled download is still being cleared away', async () => {
    const target = file('d/again');
    const again = new Promise<string>((resolve, reject) => {
      const onProgress = () => {
        cancelTransfer('mine');
        setImmediate(() => download(`${base}/file`, target).then(resolve, reject));
      };
      cancellable('mine', signal => download(`${base}/file`, target, { signal, onProgress })).catch(() => {});
    });
    expect(text(await again)).toHaveLength(100_000);
  });

  it('announces the true length of what it sends', async () => {
    const path = file('job.gcode', 'G1 X1 ;é\n');
    const progress: [number, number][] = [];
    const options = { url: `${base}/up`, path, headCode: 'ü', tailCode: 'end' };
    for (const mode of ['text', 'stream', 'formData'] as const) {
      const answer = await upload({ ...options, mode }, (...step) => progress.push(step));
      expect(answer.data).toEqual({ code: 0, data: 'ok' });
      const { headers, body } = received.at(-1)!;
      expect(Number(headers['content-length'])).toBe(Buffer.byteLength(body));
      expect(progress.at(-1)).toEqual([Buffer.byteLength(body), Buffer.byteLength(body)]);
      expect(body).toContain('G1 X1 ;é');
    }
    expect(received.at(-1)!.body).toContain('\r\n\r\nüG1 X1 ;é\nend\r\n--');
  });

  it('ends what a page has begun when the page goes', async () => {
    let leave = () => {};
    const page = { viewId: '', viewName: '', send: () => {}, onGone: (listener: () => void) => (leave = listener) };
    const { upload, download } = operationsFor(page);
    const sending = upload({ url: `${base}/slow`, path: file('a', 'G1'), mode: 'stream', ticket: 'up' });
    leave();
    await expect(sending).rejects.toThrow('aborted');
    const fetching = download(`${base}/slow`, file('b'), { ticket: 'down' });
    leave();
    await expect(fetching).rejects.toThrow('Download cancelled');
  });

  it('sends a machine no more of a file once the computer has slept', async () => {
    const sent = upload({ url: `${base}/slow`, path: file('a', 'G1'), mode: 'stream' }, () => {});
    const clock = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 600_000);
    await expect(sent).rejects.toThrow('slept');
    clock.mockRestore();
  });

  it('tells a failure with its answer', async () => {
    await expect(request({ url: `${base}/fail` })).rejects.toMatchObject({ response: { status: 500 } });
  });
});
