/*
 * Drives UpdateController from the tab bar's messages to the programs started at quit, with real
 * files in a temporary folder and a simulated service for the packages. install places an old
 * version, publishes a new one and returns the handles a test needs: ask sends a request, hears
 * waits for a status, and quit runs the quit handlers and gives the programs started so far.
 * External programs are faked: those that unpack or copy do so in-process, and detached ones are
 * merely noted. Tests share the service, root and isStaying, which beforeEach resets or replaces.
 */
import { copyFileSync, existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';
import {
  type AutoUpdaterStatus,
  AutoUpdaterStatusType as Type,
  UpdaterErrorCode as Code,
  type UpdateRequest,
} from '@/protocol/application-update';
import type { FaultName } from '../../../../simulator/services/faults';
import { ServiceSimulator } from '../../../../simulator/services/server';
import { buildProcesses } from '../../devices/testing/build-processes';
import { decompress, zip } from '../../files/archives';
import { RequestServer } from '../../request-server';
import type { Installation } from './installation';
import type { Programs } from './programs';
import { UpdateController, updaterFor } from './update-controller';

const services = new ServiceSimulator();
let removeWorker: () => void;
let root: string;
/**
 * Read when closeMainWindow is called, so a test can still change it after install.
 */
let isStaying = false;

beforeAll(async () => {
  for (const level of ['log', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue();
  removeWorker = await buildProcesses('file.worker');
  await services.listen();
});
afterAll(async () => {
  removeWorker();
  await services.close();
});
beforeEach(() => {
  services.faults.clear();
  isStaying = false;
  // A new folder for each test keeps packages, task records and unpacked versions of one test out
  // of the next.
  root = mkdtempSync(join(tmpdir(), 'loomwork-update-'));
});

/**
 * Takes a path relative to root, makes its parent folders and gives the whole path, which
 * placeOldVersion uses as the executable.
 */
const write = (path: string, text = '') => {
  mkdirSync(join(root, path, '..'), { recursive: true });
  writeFileSync(join(root, path), text);
  return join(root, path);
};

/**
 * Paths are relative to root, except that `content` is relative to the package. On darwin,
 * Loom.app/Contents/MacOS/Loom from the package ends up below user/update; on win32, Loom.exe ends
 * up in app/update.
 */
const SYSTEMS = {
  darwin: {
    executable: 'Loom.app/Contents/MacOS/Loom',
    tools: 'Loom.app/Contents/tools',
    tool: 'mac-updater',
    content: 'Loom.app/Contents/MacOS/Loom',
    unpacked: 'user/update/Loom.app/Contents/MacOS/Loom',
    package: 'Loom-1.2.0.zip',
    installer: 'Loom-1.2.0.dmg',
  },
  win32: {
    executable: 'app/Loom.exe',
    tools: 'app/tools',
    tool: 'win-updater.exe',
    content: 'Loom.exe',
    unpacked: 'app/update/Loom.exe',
    package: 'Loom-1.2.0.7z',
    installer: 'Loom-1.2.0.exe',
  },
};
type System = keyof typeof SYSTEMS;

type Contents = UpdateRequest['contents'];

/** The application of the old version, with what has gathered beside it. */
function placeOldVersion(system: System): Installation {
  const { executable, tools, tool } = SYSTEMS[system];
  write(`${tools}/${tool}`, 'tool');
  // The first test expects this package to be gone after the update and the config.json beside it
  // to stay.
  write('user/Loom-0.9.0.zip', 'old package');
  write('user/config.json', '{}');
  return {
    platform: system,
    appName: 'Loom',
    version: '1.0.0',
    logs: join(root, 'logs'),
    userData: join(root, 'user'),
    executable: write(executable, 'old'),
    tools: join(root, tools),
  };
}

/** Gives what the service tells of the new version, whose package holds one file. */
async function publishNewVersion(
  system: System,
  content: string,
): Promise<Pick<UpdateRequest, 'contents' | 'version'>> {
  write(`new/${content}`, 'new');
  // The empty name puts the content at the top of the archive, where the updater looks for it
  // after unpacking.
  await zip([{ path: join(root, 'new'), name: '' }], join(root, 'made.zip'), 1);
  // The order matters: the case of a version without a package keeps the first entry alone, which
  // is the installer.
  services.packages.set('kvx', {
    version: '1.2.0',
    files: [
      { name: SYSTEMS[system].installer, content: 'installer' },
      { name: SYSTEMS[system].package, content: readFileSync(join(root, 'made.zip')) },
    ],
  });
  // Asking the service, instead of building the contents by hand, gives names and checksums that
  // fit the published files.
  const answer = await fetch(`${services.address}/efficacy/v1/package/version/latest`, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: '{"contentId":"kvx","contentVersion":"1.0.0"}',
  });
  return ((await answer.json()) as { data: Pick<UpdateRequest, 'contents' | 'version'> }).data;
}

/** Unpacks and copies as the system's programs do. What would go on without the application is only noted. */
const fakePrograms = (started: string[][]): Programs => ({
  // Keeps the program's base name but its arguments whole, so tests can compare the paths handed
  // to the tool.
  async spawnDetached(command, args) {
    started.push([basename(command), ...args]);
    return true;
  },
  async openPath(path) {
    started.push(['open', basename(path)]);
    return '';
  },
  async spawnAndWait(command, args, onOutput) {
    // Follows the argument order of MacUpdater: '-xk', package, folder for unpacking; source and
    // target for copying the tool.
    if (command.endsWith('ditto') && args[0] === '-xk') return decompress(args[1], args[2]);
    if (command.endsWith('ditto')) return copyFileSync(args[0], args[1]);
    // Any other program, such as xattr, counts as having succeeded without doing anything.
    if (!command.endsWith('7za.exe')) return;
    onOutput?.(' 40%');
    // The folder follows a two-character switch in the same argument, which slice(2) cuts off.
    await decompress(args[1], args[2].slice(2));
  },
});

/** An installed application that can be updated, and the host around it. */
async function install(system: System, { content = SYSTEMS[system].content } = {}) {
  const installation = placeOldVersion(system);
  const version = await publishNewVersion(system, content);
  const started: string[][] = [];
  const told: AutoUpdaterStatus[] = [];
  const quitTasks = new Set<() => unknown>();
  const ipc = new RequestServer();
  const commonView = { tell: (_: string, status: AutoUpdaterStatus) => told.push(status) };
  // Holds just the members that UpdateController picks from the application; the cast below stands
  // in for the rest.
  const app = {
    ipc,
    disposeBeforeQuitHandlers: quitTasks,
    winManager: { viewManager: { commonView } },
    closeMainWindow: async () => !isStaying,
  };
  new UpdateController(app as never, updaterFor(installation, fakePrograms(started)));

  // Speaks as the tab bar unless another viewId is given; the controller refuses orders from other
  // views.
  const say = (channel: string, text?: string, viewId = 'common') =>
    ipc.handleMessage({ viewId } as never, channel, [text]);
  const ask = (change: Partial<UpdateRequest> = {}, viewId?: string) => {
    const way = { isHotMode: true, isAutoDownload: true, updateMethod: 'recommend' };
    // `change` is spread last, so a test can override the version's own contents as well as the
    // way of updating.
    return say('check-for-update', JSON.stringify({ ...version, ...way, ...change }), viewId);
  };
  const hears = (type: AutoUpdaterStatus['type']) =>
    vi.waitFor(() => told.find(status => status.type === type) ?? expect.fail(`${type} in ${JSON.stringify(told)}`), {
      timeout: 15_000,
    });
  /** Gives the programs that go on without the application. */
  const quit = async () => {
    // Runs the handlers without ending anything, so a test may quit repeatedly. The list it
    // returns is the same one each time and keeps growing.
    for (const task of quitTasks) await task();
    return started;
  };
  return { about: SYSTEMS[system], told, contents: version.contents, say, ask, hears, quit };
}

describe.each(['darwin', 'win32'] as const)('on %s', system => {
  it('fetches a version, unpacks it beside the old one and starts the tool that changes them at the end', async () => {
    const { about, ask, hears, say, quit, told } = await install(system);
    await ask();
    expect((await hears(Type.InstallationReady)).data).toMatchObject({ version: '1.2.0', isHotMode: true });
    expect(readFileSync(join(root, about.unpacked), 'utf8')).toBe('new');
    expect(told.map(({ type }) => type)).toEqual(expect.arrayContaining([Type.DownloadProgress, Type.UnzipProgress]));
    expect([existsSync(join(root, 'user/Loom-0.9.0.zip')), existsSync(join(root, 'user/config.json'))]).toEqual([
      false,
      true,
    ]);

    // The update is ready but not silent, and nobody has asked for it yet, so a plain quit starts
    // nothing.
    expect(await quit()).toEqual([]);
    await say('quit-and-install');
    // The default makes an empty list fail at the expectations below instead of in the
    // destructuring.
    const [[tool, first, ...rest] = []] = await quit();
    expect(tool).toBe(about.tool);
    // The macOS tool is given the bundle to replace, the Windows one the program's path.
    expect(first).toBe(system === 'darwin' ? join(root, 'Loom.app') : join(root, about.executable));
    expect(rest).toContain(system === 'darwin' ? '--restart' : 'true');
  });

  it('leaves the package to an installer where it can’t replace anything', async () => {
    const { about, ask, hears, say, quit } = await install(system);
    await ask({ isHotMode: false });
    expect((await hears(Type.InstallationReady)).data).toMatchObject({ isHotMode: false });
    await say('quit-and-install');
    const [command = []] = await quit();
    expect(command).toEqual(system === 'darwin' ? ['open', about.installer] : [about.installer, '--updated']);
  });

  // No order is sent here: the quit alone starts the tool, and without the argument that asks for
  // a restart.
  it('installs a silent update at any quit, and no other one that the user hasn’t asked for', async () => {
    const { ask, hears, quit, about } = await install(system);
    await ask({ updateMethod: 'silent' });
    await hears(Type.InstallationReady);
    const [[tool, ...args] = []] = await quit();
    expect(tool).toBe(about.tool);
    expect(args).not.toContain(system === 'darwin' ? '--restart' : 'true');
  });
});

// closeMainWindow answers false, so the controller withdraws the request and the later quit finds
// none.
it('forgets the request of a user who stays', async () => {
  const { ask, hears, say, quit } = await install('win32');
  await ask();
  await hears(Type.InstallationReady);
  isStaying = true;
  await say('quit-and-install');
  expect(await quit()).toEqual([]);
});

interface Offer {
  /** The file in the package. */
  content?: string;
  /**
   * Alters the service's contents before they are asked for; left out, they go through unchanged.
   */
  change?(contents: Contents): Contents;
  fault?: FaultName;
}
it.each<[string, Code, Offer]>([
  ['another application', Code.FAIL_APP_NOT_MATCH, { content: 'Other.exe' }],
  ['a damaged package', Code.FAIL_DOWNLOAD, { fault: 'damaged' }],
  ['a version without a package', Code.FAIL_DOWNLOAD, { change: contents => contents.slice(0, 1) }],
  [
    'a package without a checksum',
    Code.FAIL_DOWNLOAD,
    { change: contents => contents.map(file => ({ ...file, md5: '' })) },
  ],
  [
    'a package whose name leads elsewhere',
    Code.FAIL_DOWNLOAD,
    { change: contents => contents.map(file => ({ ...file, name: '../x.7z' })) },
  ],
])('doesn’t install %s, and tells why', async (_, code, { content, change = contents => contents, fault }) => {
  if (fault) services.faults.add({ family: 'downloads', name: fault });
  const { ask, hears, contents, quit } = await install('win32', { content });
  // A silent update would be installed at any quit, so the empty list below shows that nothing
  // became ready.
  await ask({ contents: change(contents), updateMethod: 'silent' });
  expect((await hears(Type.Error)).data.code).toBe(code);
  expect(await quit()).toEqual([]);
});

it('ends a download that the user cancels, and takes orders from the tab bar alone', async () => {
  // A stalled download stays open long enough to be cancelled.
  services.faults.add({ family: 'downloads', name: 'stalled' });
  const { ask, hears, quit, say, told } = await install('win32');
  await ask({}, 'p-1');
  await say('quit-and-install', undefined, 'p-1');
  // Neither order from p-1 had an effect: no status was told and no program started.
  expect([told, await quit()]).toEqual([[], []]);
  await ask();
  await hears(Type.DownloadProgress);
  await say('cancel-download');
  expect((await hears(Type.Error)).data.code).toBe(Code.FAIL_CANCEL_DOWNLOAD);
});

it('tells of an installation that has lost its tool', async () => {
  const { about, ask, hears } = await install('darwin');
  // The tool goes after the old version is placed and before the request, so unpacking works and
  // findTool then fails with ENOENT.
  rmSync(join(root, about.tools, about.tool));
  await ask();
  expect((await hears(Type.Error)).data.code).toBe(Code.FAIL_UPDATER_ENOENT);
});
