import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { App, waitFor } from './app';

const isRunning = (pid: number) => {
  try {
    process.kill(pid, 0);
    return true;
  } catch {
    return false;
  }
};

describe('one running application', () => {
  let app: App;
  beforeAll(async () => {
    app = await App.start();
    await app.launched();
  });
  afterAll(() => app.close());

  it('hands the file of a second start to the first', async () => {
    const bar = await app.view('common');
    await bar.evaluate(() => {
      HxApi.getOpenAppArgs();
      $rpcClient.on('OPEN_FILE', (_, path: string) => Object.assign(window, { openedFile: path }));
    });
    const second = App.spawn(app.dataFolder, ['--headless', '/tmp/some project.kvx']);
    const code = await new Promise(done => second.once('exit', done));
    expect(code).toBe(0);
    const opened = await waitFor(() => bar.evaluate(() => (window as { openedFile?: string }).openedFile), 'the file');
    expect(opened).toBe('/tmp/some project.kvx');
  });

  it('keeps the others alive when one page crashes, and shows the crash page in its place', async () => {
    const project = await app.openProject();
    const id = await project.evaluate(() => HxApi.postMessageToMain('MAIN_PROCESS:GetProjectViewId'));
    const home = await app.view('home');
    await app.crash(id);
    await waitFor(() => app.projects().find(frame => frame.url().includes('/crash-page/')), 'the crash page');
    expect(await home.evaluate(() => HxApi.getOsPlatform())).toBe(process.platform);
  });

  it('refuses whoever has no key or no secret', async () => {
    const home = await app.view('home');
    expect(await app.request('/pages/home/', { Host: 'home.loomwork.localhost' })).toBe(403);
    const refused = await home.evaluate(async () => {
      const { status } = await fetch('/~/sync?secret=guess', { method: 'POST', body: 'x' });
      const socket = new WebSocket(`ws://${location.host}/~/socket?secret=guess`);
      const opened = await new Promise(done => {
        socket.onopen = () => done(true);
        socket.onerror = () => done(false);
      });
      return { status, opened };
    });
    expect(refused).toEqual({ status: 403, opened: false });
  });

  it('gives a foreign page neither the bridge nor our pages', async () => {
    const project = await app.openProject();
    const answer = await project.evaluate(
      () =>
        new Promise(done => {
          const frame = document.createElement('iframe');
          // An opaque origin, as strange as any other to ours.
          frame.sandbox.add('allow-scripts');
          frame.srcdoc = `<script>
            fetch('http://common.loomwork.localhost/pages/common/').then(() => 'read', () => 'refused')
              .then(page => parent.postMessage({ page, bridge: 'HxApi' in window }, '*'));
          </script>`;
          window.addEventListener('message', ({ data, source }) => source === frame.contentWindow && done(data));
          document.body.append(frame);
          setTimeout(() => done('silent'), 1000);
        }),
    );
    // The page's own policy may keep such a script from running at all.
    expect([{ page: 'refused', bridge: false }, 'silent']).toContainEqual(answer);
  });

  it('shares page storage and databases between views', async () => {
    const [home, bar] = [await app.view('home'), await app.view('common')];
    await bar.evaluate(() => {
      window.addEventListener('storage', ({ key, newValue }) => Object.assign(window, { heard: [key, newValue] }));
    });
    await home.evaluate(() => localStorage.setItem('unit', 'inch'));
    const heard = await waitFor(() => bar.evaluate(() => (window as { heard?: string[] }).heard), 'the storage event');
    expect(heard).toEqual(['unit', 'inch']);
    expect(await bar.evaluate(() => localStorage.getItem('unit'))).toBe('inch');
  });
});

describe('start and end', () => {
  let folder: string;
  beforeAll(() => {
    folder = mkdtempSync(join(tmpdir(), 'loomwork-life-'));
  });
  afterAll(() => rmSync(folder, { recursive: true, force: true, maxRetries: 5, retryDelay: 100 }));

  it('asks for the agreement once, and ends when it is refused', async () => {
    let app = await App.start({ dataFolder: folder, args: ['--force-privacy-protocol'] });
    let agreement = await app.view('agreement');
    await agreement.click('#cancel');
    expect(await app.exited()).toBe(0);
    await app.close();

    app = await App.start({ dataFolder: folder, args: ['--force-privacy-protocol'] });
    agreement = await app.view('agreement');
    await agreement.click('input');
    await agreement.click('#confirm');
    await app.launched();
    await (await app.view('home')).evaluate(() => localStorage.setItem('kept', 'yes'));
    await app.close();
  });

  it('quits when asked, keeps the page storage, and leaves nothing running', async () => {
    mkdirSync(join(folder, 'files'), { recursive: true });
    const file = join(folder, 'files', 'start.kvx');
    writeFileSync(file, '{}');
    const app = await App.start({ dataFolder: folder, args: [file] });
    await app.launched();
    expect(app.output).toContain(file);
    const home = await app.view('home');
    expect(await home.evaluate(() => localStorage.getItem('kept'))).toBe('yes');
    const pids = await app.processes();
    expect(pids.length).toBeGreaterThan(3);
    await home.evaluate(() => void HxApi.postMessageToMain('MAIN_PROCESS:QuitApp'));
    expect(await app.exited()).toBe(0);
    await waitFor(() => !pids.some(isRunning), 'the end of all processes');
    await app.close();
  });

  it('takes the browser along when the host is killed', async () => {
    const app = await App.start({ dataFolder: folder });
    await app.launched();
    const pids = await app.processes();
    app.host.kill('SIGKILL');
    await waitFor(() => !pids.some(isRunning), 'the end of all processes');
    await app.close();
  });

  it('ends quietly when nobody reads its output any more', async () => {
    const app = await App.start({ dataFolder: folder });
    await app.launched();
    app.host.stdout?.destroy();
    app.host.stderr?.destroy();
    await (await app.view('home')).evaluate(() => HxApi.logger.emit('info', 'into the void'));
    app.host.kill('SIGTERM');
    expect(await app.exited()).toBe(0);
    await app.close();
  });

  it('ends the host when the browser is killed', async () => {
    const app = await App.start({ dataFolder: folder });
    await app.launched();
    const [browser] = await app.processes();
    process.kill(browser!, 'SIGKILL');
    expect(await app.exited()).toBe(0);
    await app.close();
  });
});
