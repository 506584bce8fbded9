import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, afterEach, beforeAll, describe, expect, it, onTestFinished, vi } from 'vitest';
import { App, waitFor } from './app';
import { isRunning } from './helpers/is-running';
import { Maker } from './helpers/maker';

/** A site of somebody else's, until the test ends. Gives its address. */
async function serve(pageAt: (path: string) => string): Promise<string> {
  const site = createServer(({ url = '/' }, response) =>
    response.setHeader('Content-Type', 'text/html').end(pageAt(url)),
  );
  onTestFinished(() => {
    site.closeAllConnections();
    site.close();
  });
  await new Promise<void>(done => site.listen(0, '127.0.0.1', done));
  return `http://127.0.0.1:${(site.address() as AddressInfo).port}`;
}

describe('one running application', () => {
  let app: App;
  /** What would go to the user's own browser. */
  const opened = () => readFileSync(join(programs, 'opened'), 'utf8').split('\n').filter(Boolean);
  let programs: string;
  beforeAll(async () => {
    programs = mkdtempSync(join(tmpdir(), 'loomwork-programs-'));
    writeFileSync(join(programs, 'opened'), '');
    writeFileSync(join(programs, 'xdg-open'), `#!/bin/sh\necho "$1" >> ${programs}/opened`, { mode: 0o755 });
    vi.stubEnv('PATH', `${programs}:${process.env.PATH}`);
    app = await App.start();
    vi.unstubAllEnvs();
    await app.launched();
  });
  afterAll(async () => {
    await app.close();
    rmSync(programs, { recursive: true });
  });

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

  it('shows the window’s own buttons on a full screen, and leaves it by them', async () => {
    const session = await app.page.createCDPSession();
    const { windowId } = await session.send('Browser.getWindowForTarget');
    await session.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'fullscreen' } });
    const bar = await app.view('common');
    await new Maker(app, bar).click('[aria-label=Maximize]');
    const state = async () => (await session.send('Browser.getWindowBounds', { windowId })).bounds.windowState;
    await waitFor(async () => (await state()) === 'maximized', 'the maximized window');
    await waitFor(async () => !(await bar.$('.title-bar')), 'the end of the buttons');
  });

  it('lets a window for signing in lead on, and gives all others to the user’s own browser', async () => {
    const address = await serve(path => {
      const next = path.startsWith('/oauth/') ? '<script>location.href = "/login"</script>' : '';
      return `<title>Account</title>${next}`;
    });
    const home = await app.view('home');
    await home.evaluate(url => void window.open(`${url}/oauth/one/auth`), address);
    const find = async (path: string) =>
      app.browser
        .targets()
        .find(target => target.type() === 'page' && target.url() === address + path)
        ?.page();
    const login = await waitFor(() => find('/login'), 'the page behind the first');
    await waitFor(() => login.title().catch(() => ''), 'its title');
    expect(await login.evaluate(() => [document.title, 'HxApi' in window])).toEqual(['Account', false]);
    await login.evaluate(() => void window.open('/elsewhere'));
    await waitFor(() => opened().length, 'the other address outside');
    await waitFor(async () => !(await find('/elsewhere')), 'the end of its window');
    expect(opened()).toEqual([`${address}/elsewhere`]);
    await login.close();
  });

  it('lets no other user of the computer read what is made here', () => {
    for (const folder of ['kvx', 'qarro-loomwork'])
      expect(statSync(join(app.dataFolder, folder)).mode & 0o777, folder).toBe(0o700);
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

  it('shows a foreign page in a tab, where it gets neither the bridge nor our pages', async () => {
    const page = `<title>Foreign</title><script>
      fetch('http://common.loomwork.localhost/pages/common/').then(() => 'read', () => 'refused')
        .then(ours => { window.found = { ours, bridge: 'HxApi' in window }; });
    </script>`;
    const pageUrl = `${await serve(() => page)}/`;
    const bar = await app.view('common');
    const { id } = await bar.evaluate(
      url => HxApi.postMessageToMain('MAIN_PROCESS:AddNewView', { pageUrl: url }),
      pageUrl,
    );
    expect((await app.view(id)).url()).toContain('/pages/embed-page/');
    // The page moves to a process of its own while it loads: a frame that was found too early goes.
    const find = async () => {
      const frame = await app.frame(one => one.url() === pageUrl, 'the foreign page');
      const found = await frame.evaluate(() => (window as { found?: object }).found).catch(() => undefined);
      return found && { foreign: frame, found };
    };
    const { foreign, found } = await waitFor(find, 'its findings');
    expect(found).toEqual({ ours: 'refused', bridge: false });
    const keepsWindow = () => {
      const reload = new KeyboardEvent('keydown', { key: 'F5', cancelable: true });
      return !dispatchEvent(reload);
    };
    await waitFor(() => foreign.evaluate(keepsWindow), 'a guard against reloading the window');
    const leaveFrame = () => {
      try {
        window.top!.location.href = '/';
      } catch (error) {
        return (error as Error).name;
      }
    };
    expect(await foreign.evaluate(leaveFrame)).toBe('SecurityError');
  });

  it('shares page storage and databases between views', async () => {
    const [home, bar] = [await app.view('home'), await app.view('common')];
    await bar.evaluate(() => {
      // Other pages write, too.
      const hear = ({ key, newValue }: StorageEvent) => key === 'unit' && Object.assign(window, { heard: newValue });
      window.addEventListener('storage', hear);
    });
    await home.evaluate(() => localStorage.setItem('unit', 'inch'));
    const heard = await waitFor(() => bar.evaluate(() => (window as { heard?: string }).heard), 'the storage event');
    expect(heard).toBe('inch');
    expect(await bar.evaluate(() => localStorage.getItem('unit'))).toBe('inch');
  });

  // Pages break from here on; a test driver that was attached to them may hold up pages that open later.
  it('keeps the others alive when one page crashes, and shows the crash page in its place', async () => {
    const project = await app.openProject();
    const id = await project.evaluate(() => HxApi.postMessageToMain('MAIN_PROCESS:GetProjectViewId'));
    const home = await app.view('home');
    await app.crash(id);
    await waitFor(() => app.projects().find(frame => frame.url().includes('/crash-page/')), 'the crash page');
    expect(await home.evaluate(() => HxApi.getOsPlatform())).toBe(process.platform);
  });

  it('frees the window when the tab bar crashes with a dialog over it', async () => {
    const bar = await app.view('common');
    const height = () => app.page.evaluate(() => document.getElementById('common')!.offsetHeight);
    await bar.evaluate(() => HxApi.postMessageToMain('MAIN_PROCESS:ToggleCommonView', { type: 'max' }));
    await waitFor(async () => (await height()) > 40, 'the large tab bar');
    await app.crash('common');
    await waitFor(async () => (await height()) === 40, 'the small tab bar');
  });

  it('asks once when the tab bar hangs at the closing of the window, and brings it back', async () => {
    const bar = await app.view('common');
    await bar.evaluate(() => {
      setTimeout(() => {
        for (;;);
      });
    });
    await app.page.evaluate(() => document.body.click());
    for (let tries = 0; tries < 2; tries++) await app.page.close({ runBeforeUnload: true });
    await app.page.waitForSelector('.question');
    await new Promise(done => setTimeout(done, 500));
    expect(await app.page.$$('.question')).toHaveLength(1);
    await new Maker(app, app.page.mainFrame()).click('.question button:last-child');
    const again = await app.view('common');
    expect(await again.evaluate(() => HxApi.getOsPlatform())).toBe(process.platform);
  });
});

describe('start and end', () => {
  let folder: string;
  const started: App[] = [];
  /** Whatever becomes of a test, the next one finds the folder free. */
  const start = async (args: string[] = []) => {
    const app = await App.start({ dataFolder: folder, args });
    started.push(app);
    return app;
  };
  afterEach(() => Promise.all(started.splice(0).map(app => app.close())));
  beforeAll(() => {
    folder = mkdtempSync(join(tmpdir(), 'loomwork-life-'));
  });
  afterAll(() => rmSync(folder, { recursive: true, force: true }));

  it('asks for the agreement once, and ends when it is refused', async () => {
    let app = await start(['--force-privacy-protocol']);
    // The window may be gone before it could answer the press.
    await new Maker(app, await app.view('agreement')).click('#cancel').catch(() => undefined);
    expect(await app.exited()).toBe(0);

    app = await start(['--force-privacy-protocol']);
    const newcomer = new Maker(app, await app.view('agreement'));
    await newcomer.click('input');
    await newcomer.click('#confirm');
    await app.launched();
    await (
      await app.view('home')
    ).evaluate(() => {
      localStorage.setItem('kept', 'yes');
      // Answered when the host has the entry.
      return HxApi.postMessageToMain('MAIN_PROCESS:GetProjectViewId');
    });
  });

  it('quits when asked, keeps the page storage, and leaves nothing running', async () => {
    mkdirSync(join(folder, 'files'), { recursive: true });
    const file = join(folder, 'files', 'start.kvx');
    writeFileSync(file, '{}');
    const app = await start([file]);
    await app.launched();
    expect(app.output).toContain(file);
    const home = await app.view('home');
    expect(await home.evaluate(() => localStorage.getItem('kept'))).toBe('yes');
    const pids = await app.processes();
    expect(pids.length).toBeGreaterThan(3);
    await home.evaluate(() => void HxApi.postMessageToMain('MAIN_PROCESS:QuitApp'));
    expect(await app.exited()).toBe(0);
    await waitFor(() => !pids.some(isRunning), 'the end of all processes');
    const logs = readdirSync(join(folder, 'kvx/logs')).filter(name => name.endsWith('.log'));
    expect(readFileSync(join(folder, 'kvx/logs', logs[0]), 'utf8')).toContain('=> app will quit');
  });

  it('says so and ends when the browser ends at once', async () => {
    vi.stubEnv('LOOMWORK_BROWSER', '/bin/false');
    const host = App.spawn(folder, ['--headless']);
    vi.unstubAllEnvs();
    onTestFinished(() => void host.kill('SIGKILL'));
    expect(await new Promise(done => host.once('exit', done))).toBe(1);
  });

  it('takes the browser along when the host is killed', async () => {
    const app = await start();
    await app.launched();
    const pids = await app.processes();
    app.host.kill('SIGKILL');
    await waitFor(() => !pids.some(isRunning), 'the end of all processes');
  });

  it('starts with a folder that was copied from another computer after a crash', async () => {
    const profile = join(folder, 'qarro-loomwork/browser');
    rmSync(join(profile, 'in-use'));
    rmSync(join(profile, 'SingletonLock'), { force: true });
    symlinkSync('another-computer-4711', join(profile, 'SingletonLock'));
    const app = await start();
    await app.launched();
  });

  it('ends quietly when nobody reads its output any more', async () => {
    const app = await start();
    await app.launched();
    app.host.stdout?.destroy();
    app.host.stderr?.destroy();
    await (await app.view('home')).evaluate(() => HxApi.logger.emit('info', 'into the void'));
    app.host.kill('SIGTERM');
    expect(await app.exited()).toBe(0);
  });

  it('ends the host when the browser is killed', async () => {
    const app = await start();
    await app.launched();
    const [browser] = await app.processes();
    process.kill(browser, 'SIGKILL');
    expect(await app.exited()).toBe(0);
  });
});
