/*
 * Runs one part of the host, picked by name on the command line, in a process of its own and
 * leaves the result as JSON in the answer file. Every run gets a fresh temporary data folder, so
 * no part meets files of an earlier run. A part returns a plain object; if it rejects, the answer
 * holds the error's text instead, which then shows up in the test's comparison.
 */
import { spawn } from 'node:child_process';
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { Server } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { HeardViews } from '@/host/devices/testing/heard-views';
import { SerialDeviceManager } from '@/host/devices/serial/serial-device-manager';
import { setDataFolder } from '@/host/files/data-paths';
import { replaceFile } from '@/host/files/replace-file';
import { requestInstanceLock } from '@/host/instance-lock';
import { LangUpdater } from '@/host/updates/lang-updater';

/** Runs in Node.js for Windows: parts of the host that know what that system does otherwise. */
const [answerFile, name] = process.argv.slice(2);
const folder = mkdtempSync(join(tmpdir(), 'loomwork-'));
setDataFolder(folder);

const parts = {
  async 'a second start'() {
    const heard: string[][] = [];
    const start = async (name: string) =>
      Boolean(await requestInstanceLock({ argv: [name], workingFolder: folder }, ({ argv }) => heard.push(argv) > 0));
    // The first start comes before listen is replaced, or it too would be told that the address is
    // in use.
    const isFirst = await start('first.kvx');
    // Windows lets nobody else listen there; wine does.
    Server.prototype.listen = function () {
      // The error waits for a microtask: an 'error' event that nobody listens for yet would be
      // thrown, and the caller may add its listener only after listen returns.
      queueMicrotask(() => this.emit('error', Object.assign(new Error('In use'), { code: 'EADDRINUSE' })));
      return this;
    };
    return { isFirst, isSecond: await start('second.kvx'), heard };
  },

  async 'files that are open elsewhere'() {
    const file = join(folder, 'design.kvx');
    await replaceFile(file, 'first');
    await replaceFile(file, 'second');
    const written = readFileSync(file, 'utf8');
    // This program holds what it reads from until its own input ends.
    const other = spawn('cmd', ['/d', '/c', `set /p line= >> "${file}"`], { windowsVerbatimArguments: true });
    await pause(1000);
    const failure = await replaceFile(file, 'third').catch((error: NodeJS.ErrnoException) => error.code);
    other.stdin.end('\r\n');
    await new Promise(done => other.once('exit', done));
    // Once cmd has exited, the same write must succeed, and no .part file may be left from the
    // failed one.
    await replaceFile(file, 'third');
    return {
      written,
      failure,
      later: readFileSync(file, 'utf8'),
      left: readdirSync(folder).filter(name => name.endsWith('.part')),
    };
  },

  async 'language packs'() {
    const at = (name: string) => join(folder, 'languages', name);
    for (const name of ['built-in', 'user/temp']) mkdirSync(at(name), { recursive: true });
    writeFileSync(at('built-in.json'), '{"version":"1.0.0"}');
    writeFileSync(at('user/package.json'), '{"version":"1.0.0"}');
    writeFileSync(at('user/temp/de.json'), '{}');
    const updater = new LangUpdater({
      builtInDir: at('built-in'),
      builtInConfigFile: at('built-in.json'),
      userDir: at('user'),
      userConfigFile: at('user/package.json'),
      dlDir: at('user/temp'),
    });
    await updater.update();
    return { isInstalled: existsSync(at('user/de.json')), isWaiting: existsSync(at('user/temp')) };
  },

  async 'a machine at COM12'() {
    const manager = new SerialDeviceManager(new HeardViews().views);
    // If this gives no machine, the fields below are undefined and JSON drops them, so the
    // comparison fails.
    const machine = await manager.getInfoByPort('COM12');
    await manager.dispose();
    return { path: machine?.connectIdentity, extId: machine?.extId, name: machine?.name };
  },
};

const answer = await parts[name as keyof typeof parts]().catch((error: unknown) => ({ error: String(error) }));
writeFileSync(answerFile, JSON.stringify(answer));
// Whatever still keeps Node.js running, such as a listening server, must not hold up the test; the
// answer was written synchronously and is complete.
process.exit();
