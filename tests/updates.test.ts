/*
 * Runs one application against simulated services that offer newer versions of what it fetches:
 * itself, a machine's package, firmware, models and a language pack. The setup fills the services
 * and the data folder before the first start, and later tests add packages to the same table when
 * they need them. They share the application, its tab bar and the machine, and need their order:
 * the package test begins the project in which the firmware, model and job tests work, and the
 * last test restarts the application on the same data folder.
 */
import { chmodSync, cpSync, existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import type { Frame } from 'puppeteer-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import packageJson from '../package.json';
import { SerialSide, SimulatedMachine } from '../simulator/machine';
import { startServices } from '../simulator/services';
import { zip } from '../src/host/files/archives';
import { App, waitFor } from './app';
import { Maker } from './helpers/maker';

const PATIENCE = 60_000;
const folder = mkdtempSync(join(tmpdir(), 'loomwork-updates-'));
const machine = new SimulatedMachine({ speed: 200, power: 20, name: 'Workshop' });
const cable = new SerialSide(machine);
const builtIn = resolve(process.env.LOOMWORK_DIST ?? 'dist', 'resources/@qarro/extension');
/**
 * Kept from before the setup changes it, so that afterAll can put it back.
 */
const { PATH } = process.env;
let services: Awaited<ReturnType<typeof startServices>>;
let app: App;
let bar: Frame;
let maker: Maker;

const write = (path: string, content: string | object) => {
  // The two dots take the last part off the path: for bin/xdg-open this makes the folder bin.
  mkdirSync(join(folder, path, '..'), { recursive: true });
  writeFileSync(join(folder, path), typeof content === 'string' ? content : JSON.stringify(content));
};
const installed = (path: string) => existsSync(join(folder, 'data/kvx', path));

/** An archive of a folder of the test. */
const pack = async (name: string) => {
  await zip([{ path: join(folder, name), name: '' }], join(folder, `${name}.zip`), 1);
  return readFileSync(join(folder, `${name}.zip`));
};

/** Version 9 of Marlo's package, which the computer lacks, and others that must not come in. */
const offerExtensions = async () => {
  // Works on a copy, so the built package stays as it is for other tests.
  cpSync(join(builtIn, 'dist/Marlo'), join(folder, 'Marlo'), { recursive: true });
  const script = readFileSync(join(folder, 'Marlo/index.js'), 'utf8');
  // The script carries the application's version as a quoted string. It becomes 9.9.9, which the
  // machine's settings have to show later.
  write('Marlo/index.js', script.replaceAll(`"${packageJson.version}"`, '"9.9.9"'));
  const content = await pack('Marlo');
  const offer = (id: string, file: string, md5?: string, bytes: Buffer = content) =>
    services.simulator.packages.set(`kvx-${id}-ext`, {
      version: '9.9.9',
      files: [{ name: `${file}-V9.9.9.ext`, content: bytes, md5 }],
    });
  // The first name is as long as the one that leads out of the folder.
  const outside = Buffer.from(content.toString('latin1').replaceAll('index.js', '../ab.js'), 'latin1');
  // The first three must stay out, each for a reason that the output names later; Marlo's is the
  // one to be installed.
  offer('halde', 'Halde', '0'.repeat(32));
  offer('olvan', 'Olvan', '');
  offer('quorl', 'Quorl', undefined, outside);
  offer('marlo', 'Marlo');

  const { version } = JSON.parse(readFileSync(join(builtIn, 'package.json'), 'utf8')) as { version: string };
  const list = JSON.parse(readFileSync(join(builtIn, 'ext.json'), 'utf8')) as { extId: string }[];
  // Keeps the list to the four packages on offer.
  const wanted = list.filter(({ extId }) => ['Marlo', 'Halde', 'Olvan', 'Quorl'].includes(extId));
  const record = { appVersion: packageJson.version, builtIn: version, version: '1.0.0', list: wanted };
  write('data/kvx/exts/ext.json', record);
};

const offerGerman = async () => {
  const supportLangs = [{ lang: 'de', label: 'Deutsch', fileName: 'de.json', platForm: ['pc'] }];
  write('german/package.json', { version: '1.9.0', supportLangs });
  // The last test looks for this very title on the home page.
  write('german/langs/de.json', { home: { recent: { title: 'Zuletzt im neuen Paket' } } });
  services.simulator.packages.set('kvx-l10n', { version: '1.9.0', name: 'german.l10n', content: await pack('german') });
};

const start = async () => {
  app = await App.start({ dataFolder: join(folder, 'data'), services: services.simulator.settings });
  await app.resize(1440, 900);
  await app.launched();
  bar = await app.view('common');
};

beforeAll(async () => {
  services = await startServices(join(folder, 'services'));
  await offerExtensions();
  await offerGerman();
  const description = { en: 'Parts lie closer together.' };
  services.simulator.packages.set('kvx_linux', {
    version: '2.0.0',
    content: 'package',
    name: 'a.AppImage',
    description,
  });
  // The system's browser.
  write('bin/xdg-open', `#!/bin/sh\necho "$1" >> '${folder}/opened'\n`);
  // Without the right to execute it, the script would be passed over in the search for the
  // command. It adds the address it is given to a file, where the test reads it.
  chmodSync(join(folder, 'bin/xdg-open'), 0o755);
  // The test's folder comes first, so its xdg-open wins over the system's. This and the serial
  // folder must be set before the start, because a process gets its environment when it is
  // created.
  process.env.PATH = `${folder}/bin:${PATH}`;
  await cable.plug();
  process.env.LOOMWORK_SERIAL_PORTS = cable.folder;
  await start();
}, 180_000);
afterAll(async () => {
  Object.assign(process.env, { PATH });
  await app?.close();
  await services.simulator.close();
  await cable.dispose();
  machine.dispose();
  rmSync(folder, { recursive: true, force: true });
});

/**
 * Builds a Maker for each press, and text reads its default anew too, because start puts another
 * frame into bar.
 */
const press = (label: string) => new Maker(app, bar).press(label);
const text = (frame = bar) => frame.evaluate(() => document.body.innerText);
const sees = (wanted: string) => waitFor(async () => (await text()).includes(wanted), `“${wanted}”`, PATIENCE);
const leaves = (gone: string) => waitFor(async () => !(await text()).includes(gone), `the end of “${gone}”`, PATIENCE);
const OFFER = 'New version v2.0.0';
/** The tab bar has taken in what the service answered. */
const isChecked = () =>
  bar.evaluate(() => {
    const { __vue_app__: page } = document.querySelector('#app') as any;
    const { checkingUpdate, softUpdateData } = page.config.globalProperties.$pinia._s.get('settingsStore');
    return !checkingUpdate && Boolean(softUpdateData);
  });

it('offers a newer version, lets it wait, finds it again by hand and opens its download page', async () => {
  await sees(OFFER);
  await sees('Parts lie closer together.');
  await press('Remind me later');
  await leaves(OFFER);
  // As the application's menu does.
  await bar.evaluate(() => HxApi.postMessageToMain('COMMON_VIEW:CheckSoftwareUpdate', { from: 'manualCheck' }));
  await sees(OFFER);
  await press('Update now');
  // Gives false without the file and an empty string without content; both keep waitFor going
  // until the address is there.
  const opened = () => existsSync(join(folder, 'opened')) && readFileSync(join(folder, 'opened'), 'utf8').trim();
  await leaves(OFFER);
  expect(await waitFor(opened, 'the download page')).toBe(
    `${services.simulator.address}/packages/kvx_linux/a.AppImage`,
  );
}, 120_000);

const openMachineSettings = () => maker.click('#btn-device-setting');

it('installs the package that a machine lacks, and none that is not what was announced', async () => {
  await waitFor(() => installed('exts/Marlo/index.js'), 'the package', PATIENCE);
  maker = await Maker.begin(app);
  await maker.connect('Workshop');
  await openMachineSettings();
  await maker.sees('9.9.9');
  await maker.closeDialogs();
  // The last two names are where ../ab.js would land, seen from the folder exts and from a
  // package's folder inside it.
  expect(['Halde', 'Olvan', 'Quorl', '../ab.js', 'ab.js'].filter(name => installed(`exts/${name}`))).toEqual([]);
  // The absent folders alone could mean that nothing was tried yet; the reasons in the output show
  // that the packages were refused.
  for (const reason of ['downloadExtMd5Error', 'Nobody says what', 'invalid relative path'])
    expect(app.output).toContain(reason);
}, 240_000);

it('brings a machine the firmware that the service has for it', async () => {
  const image = Buffer.alloc(3000, 7);
  // The version starts at byte 2057, after five letters and four zero bytes from 2048 on. The
  // fourth is written \x00 because \0 before the digit 4 would be an octal escape, which modules
  // forbid.
  image.write('QARRO\0\0\0\x0040.51.021\0', 2048, 'latin1');
  const description = { en: 'Quieter fans.' };
  services.simulator.packages.set('kvx-marlo-firmware', { version: '40.51.021', content: image, description });
  await openMachineSettings();
  await maker.press('Update');
  await maker.sees('Quieter fans.');
  await maker.press('Update');
  // The machine reports its version with a V in front, unlike the service's entry.
  await waitFor(() => machine.facts.version === 'V40.51.021', 'the new version', PATIENCE);
  await maker.sees('restart');
  await maker.closeDialogs();
  const isConnected = () => pinia._s.get('connector').ext.connected as boolean;
  // The update interrupts the connection, and the job test further down needs it again.
  await waitFor(() => maker.project.evaluate(isConnected), 'the machine again', PATIENCE);
}, 180_000);

it('tells how the writing of a board has ended', async () => {
  // Plain text in place of firmware makes the writing fail, and the test is about that failure
  // being shown.
  const content = 'No board of ours takes this.';
  services.simulator.packages.set('kvx-tarsk-firmware', { version: '7.7.7', content });
  await bar.evaluate(() => HxApi.postMessageToMain('COMMON_VIEW:ToggleSetting', { status: true }));
  await press('Start');
  await sees('v7.7.7');
  await maker.click('.board-updater__port .n-base-selection', bar);
  await maker.click('.n-base-select-option', bar);
  await press('Update');
  await press('OK');
  await sees('Update failed');
  await maker.closeDialogs(bar);
}, 120_000);

it('fetches models with the user’s leave, and leaves them alone when they are not what was announced', async () => {
  const names = ['edge_sam_3x_decoder_box', 'edge_sam_3x_encoder', 'yolow-s-export-640'];
  // Gives a checksum to the third file alone, so the outcome for the whole set hangs on one file.
  const offer = (md5?: string) => {
    const files = names.map((name, index) => ({
      name: `${name}.onnx`,
      content: name,
      md5: index === 2 ? md5 : undefined,
    }));
    services.simulator.packages.set('kvx-models', { version: '2.0.0', files });
  };
  const use = () =>
    maker.project.evaluate(() => {
      const projectId = pinia._s.get('projectStore').projectID as string;
      return HxApi.postMessageToMain('COMMON_VIEW:ModelsShouldUpdate', { projectId });
    });
  offer('0'.repeat(32));
  expect(await use()).toBe(true);
  await press('Download');
  await sees('Download failed');
  await press('Got it');
  await leaves('Download failed');
  // One refused file must keep out the other two as well, so the folder may not even exist.
  expect(installed('models/parts')).toBe(false);

  offer();
  // Has the service asked again, now that it offers other files.
  await bar.evaluate(() => HxApi.postMessageToMain('COMMON_VIEW:CheckModelUpdate'));
  expect(await use()).toBe(true);
  await press('Download');
  await sees('Update done');
  // The content of a file is its own name, so this comparison finds swapped files as well as
  // damaged ones.
  expect(names.map(name => readFileSync(join(folder, `data/kvx/models/parts/${name}.onnx`), 'utf8'))).toEqual(names);
  await leaves('Update done');
  // The tool that had to wait for them opens.
  const openTool = () => maker.project.evaluate(() => pinia._s.get('extraAppStore').activePanel);
  await waitFor(async () => (await openTool()) === 'smartFillNetApp', 'batch fill');
  // The open panel would otherwise still be there in the next test.
  await maker.project.evaluate(() => pinia._s.get('extraAppStore').closePanel());
  expect(await use()).toBe(false);
}, 120_000);

it('covers no running job with an offer, and asks before it quits for an update', async () => {
  // Slow enough that the job is still running while the check and the question about quitting take
  // place.
  machine.head.speed = 0.1;
  await maker.draw('M50 50H110V110H50Z');
  await maker.press('Material: Unknown material');
  await maker.press('Plywood 3 mm');
  await maker.press('Confirm');
  await maker.dismiss();
  await maker.select(true);
  await maker.start();
  await waitFor(() => machine.work.isAt('START_PROCESS' as never), 'the job', PATIENCE);

  const asked = () => services.simulator.requests.filter(({ body }) => body.contentId === 'kvx_linux').length;
  // The start has already asked once, so only a higher count proves a new check.
  const before = asked();
  await bar.evaluate(() => {
    // Removes the note of the earlier delay, so that the running job is what holds the offer back.
    localStorage.removeItem('SoftwareRemind');
    void HxApi.postMessageToMain('MAIN_PROCESS:CheckUpdate');
  });
  await waitFor(() => asked() > before, 'the check', PATIENCE);
  // An offer that is missing means something only after the answer has come in.
  await waitFor(isChecked, 'the answer', PATIENCE);
  expect(await text()).not.toContain(OFFER);

  await bar.evaluate(() => HxApi.autoUpdater.quitAndInstall());
  await sees('Please wait for the processing to complete');
  await press('Confirm');
  // Lets the job end quickly. The offer that was held back has to appear then.
  machine.head.speed = 200;
  await maker.sees('Processing complete');
  await sees(OFFER);
  // Puts the offer off once more, which the next test relies on when it expects silence after the
  // restart.
  await press('Remind me later');
  await maker.press('OK');
}, 240_000);

it('speaks from a newer language pack after the next start, and keeps quiet about what was put off', async () => {
  // The pack has to lie in the data folder before the application closes, since the next start
  // takes it from there.
  await waitFor(() => installed('l10n/temp/german.l10n'), 'the pack', PATIENCE);
  await bar.evaluate(() => localStorage.setItem('LANG_KEY', 'de'));
  await app.close();
  // Forgets the earlier requests, so that isAsked can be met only by one that follows.
  services.simulator.requests.length = 0;
  await start();
  const home = await app.view('home');
  await waitFor(async () => (await text(home)).includes('Zuletzt im neuen Paket'), 'the new text', PATIENCE);
  const isAsked = () => services.simulator.requests.some(({ body }) => body.contentId === 'kvx_linux');
  await waitFor(isAsked, 'the check', PATIENCE);
  await waitFor(isChecked, 'the answer', PATIENCE);
  // Looks for the bare number, so the version may not be mentioned in other words either.
  expect(await text()).not.toContain('2.0.0');
}, 180_000);
